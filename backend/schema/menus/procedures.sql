-- Products that were ticked one by one, by department with all that stands under it, or by category.
create function internal.ticked_products(
  _tenant_id uuid, _category_ids uuid[], _department_group_ids uuid[], _product_ids uuid[]
) returns setof uuid language sql stable set search_path = public, pg_temp as $$
  with recursive department (id) as (
    select id from department_groups where id = any (_department_group_ids)
    union
    select minor.id from department join department_groups minor on minor.parent_id = department.id
  )
  select id from products
  where customer_id = _tenant_id
    and (id = any (_product_ids) or category_id = any (_category_ids)
      or department_group_id in (select id from department))
$$;

-- From how many products a group would be taken if it were replaced there.
create function count_replaced_modifier_links(
  _modifier_group_id uuid, _category_ids uuid[] default '{}', _department_group_ids uuid[] default '{}',
  _product_ids uuid[] default '{}'
) returns integer language sql stable security definer set search_path = public, pg_temp as $$
  select count(*)::integer
  from modifier_groups g
  join product_modifier_groups link on link.modifier_group_id = g.id
  where g.id = _modifier_group_id
    and access.serves_company(g.tenant_id)
    and link.product_id not in (
      select internal.ticked_products(g.tenant_id, _category_ids, _department_group_ids, _product_ids))
$$;
revoke execute on function count_replaced_modifier_links from public, anon;

-- Has tills ask a group's question about all these products, and with _replace about no others. Gives how many ask it anew.
create function assign_modifier_group_bulk(
  _modifier_group_id uuid, _category_ids uuid[] default '{}', _department_group_ids uuid[] default '{}',
  _product_ids uuid[] default '{}', _replace boolean default false
) returns integer language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _tenant_id uuid;
  _products uuid[];
  _count integer;
begin
  select tenant_id into _tenant_id from modifier_groups where id = _modifier_group_id for key share;
  if not access.is_server() and not coalesce(_tenant_id = any (access.tenants('office', '{manage_products}')), false) then
    raise exception 'You have no right to change the modifiers of this company' using errcode = '42501';
  end if;
  _products := array(
    select internal.ticked_products(_tenant_id, _category_ids, _department_group_ids, _product_ids));
  if _replace then
    delete from product_modifier_groups where modifier_group_id = _modifier_group_id and product_id <> all (_products);
  end if;
  insert into product_modifier_groups (product_id, modifier_group_id)
  select id, _modifier_group_id from unnest(_products) id
  on conflict do nothing;
  get diagnostics _count = row_count;
  return _count;
end $$;
revoke execute on function assign_modifier_group_bulk from public, anon;

-- Whether a branch has the goods for a combo: in each of its groups as many as have to be chosen. What no branch lists is
-- sold by combos alone, such as a burger with its sides.
create function internal.offers_combo(_branch_id uuid, _combo_id uuid) returns boolean
language sql stable set search_path = public, pg_temp as $$
  select not exists (
    select from combo_groups g
    where g.combo_id = _combo_id and g.min_select > (
      select count(*)
      from combo_group_items choice join products p on p.id = choice.product_id
      where choice.group_id = g.id and p.is_active and (
        exists (
          select from branch_products l where l.product_id = p.id and l.branch_id = _branch_id and l.is_available)
        or not exists (select from branch_products l where l.product_id = p.id))))
$$;

-- The open stores that don't offer a combo, by the rule above for all combos at once: asked one by one, sixty stores take
-- seconds. Combos that all stores offer are left out.
create function stores_without_combos(_tenant_id uuid) returns table (combo_id uuid, stores text[])
language sql stable security definer set search_path = public, pg_temp as $$
  with choice as materialized (
    select g.id, g.combo_id, g.min_select, i.product_id,
      exists (select from branch_products l where l.product_id = i.product_id) as is_listed
    from combos c join combo_groups g on g.combo_id = c.id
    left join (combo_group_items i join products p on p.id = i.product_id and p.is_active) on i.group_id = g.id
    where c.tenant_id = _tenant_id and (select access.serves_company(_tenant_id))
  ), step as materialized (
    select combo_id, min_select - count(product_id) filter (where not is_listed) as needed,
      array_agg(product_id) filter (where is_listed) as listed
    from choice group by id, combo_id, min_select
  )
  select step.combo_id, array_agg(distinct b.name order by b.name)
  from step join branches b on b.customer_id = _tenant_id and b.is_active
  where step.needed > (
    -- Most stores have enough at the first look.
    select count(*) from (
      select from branch_products l
      where l.branch_id = b.id and l.product_id = any (step.listed) and l.is_available
      limit greatest(step.needed, 0)) enough)
  group by step.combo_id
$$;
revoke execute on function stores_without_combos from public, anon;

-- Two rows of a list that people put in order change places, both or neither. The caller needs the right to change them. Imports
-- leave many in one place, where no two could change it: then all of `_listed`, the list as it is shown, get their own first.
create function exchange_places(_table text, _one uuid, _other uuid, _listed uuid[] default '{}') returns void
language plpgsql set search_path = public, pg_temp as $$
declare
  _count integer;
begin
  execute format(
    'update %1$I row set display_order = place - 1
     from unnest($3) with ordinality listed (id, place)
     where row.id = listed.id and 1 = (select count(distinct coalesce(display_order, 0)) from %1$I where id in ($1, $2))',
    _table) using _one, _other, _listed;
  execute format(
    'update %1$I row set display_order = coalesce(neighbour.display_order, 0) from %1$I neighbour
     where (row.id, neighbour.id) in (($1, $2), ($2, $1))', _table) using _one, _other;
  get diagnostics _count = row_count;
  if _count <> 2 then
    raise exception 'Nothing was moved: you may not change this list, or one of the two is gone' using errcode = '42501';
  end if;
end $$;
revoke execute on function exchange_places from public, anon;
