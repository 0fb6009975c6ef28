-- How many products a branch sells of each department. Those that stand in none are counted together, under null.
create function sold_by_department(_branch_id uuid) returns table (department_id uuid, products integer)
language sql stable set search_path = public as $$
  select p.department_group_id, count(*)::integer
  from branch_products l join products p on p.id = l.product_id
  where l.branch_id = _branch_id and l.is_available and p.is_active
  group by 1
$$;
revoke execute on function sold_by_department from public, anon;

-- Puts tiles of a branch's tills in other places: all of them, or none and false. Each says where it was for the person who
-- moves it, so that nobody undoes what another has arranged meanwhile.
create function arrange_tiles(_branch_id uuid, _tiles jsonb) returns boolean
language plpgsql set search_path = public as $$
declare
  _unmoved integer;
begin
  if not access.is_server() and not coalesce(_branch_id = any (access.branches('manager', '{manage_products}')), false) then
    raise exception 'You have no right to arrange the tiles of this branch' using errcode = '42501';
  end if;
  -- In the order of their ids, or two people could wait for each other.
  perform from branch_products
  where branch_id = _branch_id and id in (select id from jsonb_to_recordset(_tiles) tile (id uuid))
  order by id for update;
  select count(*) into _unmoved
  from jsonb_to_recordset(_tiles) tile (id uuid, was integer)
  where not exists (
    select from branch_products l
    where l.id = tile.id and l.branch_id = _branch_id and l.button_position is not distinct from tile.was);
  if _unmoved > 0 then
    return false;
  end if;
  update branch_products l set button_position = tile.place
  from jsonb_to_recordset(_tiles) tile (id uuid, place integer)
  where l.id = tile.id and l.branch_id = _branch_id;
  return true;
end $$;
revoke execute on function arrange_tiles from public, anon;
