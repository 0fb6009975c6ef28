-- Saves the tasks of a shift as a page shows them. Several people tick one list, so of a list that is there already only
-- the tasks at the places in `_changed` are written, the first of them at 0.
create function save_checklist(
  _branch_id uuid, _shift_type text, _checklist_date date, _items jsonb, _changed integer[]
) returns shift_checklists
language plpgsql security definer set search_path = public as $$
declare
  _list shift_checklists;
begin
  if not access.serves(_branch_id) then
    raise exception 'permission denied for the checklists of this branch' using errcode = '42501';
  end if;
  insert into shift_checklists as list (tenant_id, branch_id, shift_type, checklist_date, items)
  select customer_id, id, _shift_type, _checklist_date, _items from branches where id = _branch_id
  on conflict (branch_id, shift_type, checklist_date) do update set items = (
    select coalesce(jsonb_agg(case
      -- Another release may begin the same shift with other tasks.
      when place - 1 = any (_changed) and internal.task_of(task) = internal.task_of(_items -> (place - 1)::integer)
        then _items -> (place - 1)::integer
      else task
    end order by place), '[]')
    from jsonb_array_elements(list.items) with ordinality as stored(task, place))
  returning * into _list;
  update shift_checklists
  set status = case
    when exists (select from jsonb_array_elements(items) as task where task -> 'done' is distinct from 'true') then 'in_progress'
    else 'completed'
  end
  where id = _list.id
  returning * into _list;
  return _list;
end $$;

-- A task may be stored as its bare words.
create function internal.task_of(_item jsonb) returns text language sql immutable as $$
  select coalesce(_item ->> 'text', _item #>> '{}')
$$;
