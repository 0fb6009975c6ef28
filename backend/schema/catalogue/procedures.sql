-- Makes a department, or a part of one where a parent is named. It runs with the caller's own rights: the row rules say
-- whose company it may be for. A caller who names the id may ask again when the answer was lost.
create function create_department_group(
  _tenant_id uuid,
  _name text,
  _parent_id uuid default null,
  _description text default null,
  _sort_order integer default 0,
  _button_color text default null,
  _button_icon text default null,
  _show_on_pos boolean default true,
  _id uuid default null
) returns uuid
language sql set search_path = public as $$
  insert into department_groups (
    id, tenant_id, name, parent_id, description, sort_order, button_color, button_icon, show_on_pos
  ) values (
    coalesce(_id, gen_random_uuid()),
    _tenant_id, _name, _parent_id, _description, _sort_order, _button_color, _button_icon, coalesce(_show_on_pos, true)
  )
  -- What was corrected before the second try counts.
  on conflict (id) do update set
    name = excluded.name, parent_id = excluded.parent_id, description = excluded.description
  returning id
$$;
revoke execute on function create_department_group from public, anon;
