-- What administrators do is noted where it happens, so that no page and no function can forget it. What the system does by
-- itself is nobody's act.
create function internal.note_admin(
  _action text, _table text, _record uuid, _customer_id uuid, _branch_id uuid, _details jsonb
) returns void language sql set search_path = public as $$
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
  select _action, _table, _record, _customer_id, _branch_id,
    access.author(), jsonb_strip_nulls(_details)
  where auth.uid() is not null
$$;

-- Where somebody works. A newcomer's profile is there before his first branch, and a leaver's after his last.
create function internal.company_of(_user_id uuid) returns uuid
language sql stable set search_path = public as $$
  select coalesce(
    (select customer_id from profiles where id = _user_id),
    (select customer_id from user_assignments where user_id = _user_id limit 1))
$$;

create function note_role() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _user_id constant uuid := coalesce(new.user_id, old.user_id);
begin
  -- Whoever signs up by himself invites nobody.
  if _user_id is distinct from auth.uid() or tg_op <> 'INSERT' then
    perform internal.note_admin(
      case tg_op
        when 'INSERT' then 'admin_user_invited'
        when 'UPDATE' then 'admin_user_role_changed'
        else 'admin_user_deleted'
      end,
      'user_roles', _user_id, internal.company_of(_user_id), (select branch_id from profiles where id = _user_id),
      jsonb_build_object(
        'name', (select coalesce(full_name, email) from profiles where id = _user_id), 'was', old.role, 'role', new.role));
  end if;
  return null;
end $$;
create trigger note_role after insert or delete on user_roles for each row execute function note_role();
create trigger note_changed_role after update on user_roles
  for each row when (old.role is distinct from new.role) execute function note_role();

-- One entry for all that somebody was given or lost in one go: a manager of sixty stores would else fill the page.
create function note_rights() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _are_places constant boolean := tg_table_name = 'user_assignments';
  _change record;
begin
  for _change in
    select changed.row ->> 'user_id' as user_id, changed.row ->> 'customer_id' as customer_id,
      case when count(distinct coalesce(changed.row ->> 'branch_id', '')) = 1 then min(changed.row ->> 'branch_id') end
        as branch_id,
      jsonb_agg(distinct case
        when not _are_places then changed.row ->> 'permission'
        when changed.row ->> 'branch_id' is null then 'all branches'
        else coalesce(branches.name, 'a deleted branch')
      end) as names
    from (select to_jsonb(rights) as row from rights) changed
    left join branches on branches.id = (changed.row ->> 'branch_id')::uuid
    group by 1, 2
  loop
    -- With a company or a person that is deleted, all of this goes too, and their own entry says so.
    if exists (select from profiles where id = _change.user_id::uuid)
      and (_change.customer_id is null or exists (select from customers where id = _change.customer_id::uuid)) then
      perform internal.note_admin(
        case when _are_places then 'admin_user_branch_access_changed' else 'admin_user_permissions_changed' end,
        tg_table_name, _change.user_id::uuid, _change.customer_id::uuid,
        (select id from branches where id = _change.branch_id::uuid),
        jsonb_build_object(
          'name', (select coalesce(full_name, email) from profiles where id = _change.user_id::uuid),
          case tg_op when 'INSERT' then 'given' else 'taken' end, _change.names));
    end if;
  end loop;
  return null;
end $$;
create trigger note_given after insert on user_assignments
  referencing new table as rights for each statement execute function note_rights();
create trigger note_taken after delete on user_assignments
  referencing old table as rights for each statement execute function note_rights();
create trigger note_given after insert on user_permissions
  referencing new table as rights for each statement execute function note_rights();
create trigger note_taken after delete on user_permissions
  referencing old table as rights for each statement execute function note_rights();

create function note_place() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _row constant jsonb := to_jsonb(coalesce(new, old));
  _is_company constant boolean := tg_table_name = 'customers';
  _customer_id constant uuid := (_row ->> case when _is_company then 'id' else 'customer_id' end)::uuid;
begin
  perform internal.note_admin(
    format('admin_%s_%s', case when _is_company then 'customer' else 'branch' end,
      case tg_op when 'INSERT' then 'created' else 'deleted' end),
    tg_table_name, (_row ->> 'id')::uuid,
    -- What is gone can't be pointed at any more.
    (select id from customers where id = _customer_id),
    case when tg_op = 'INSERT' and not _is_company then (_row ->> 'id')::uuid end,
    jsonb_build_object('name', _row ->> 'name', 'code', _row ->> 'code'));
  return null;
end $$;
create trigger note_place after insert or delete on customers for each row execute function note_place();
create trigger note_place after insert or delete on branches for each row execute function note_place();

create function note_terminal() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _is_reset constant boolean := tg_table_name = 'terminal_credentials';
  _id constant uuid := (to_jsonb(new) ->> case when _is_reset then 'terminal_id' else 'id' end)::uuid;
begin
  perform internal.note_admin(
    case when _is_reset then 'admin_terminal_password_reset' else 'admin_terminal_created' end,
    'terminals', _id, branches.customer_id, branches.id, jsonb_build_object('name', terminals.terminal_code))
  from terminals join branches on branches.id = terminals.branch_id
  where terminals.id = _id;
  return null;
end $$;
create trigger note_terminal after insert on terminals for each row execute function note_terminal();
create trigger note_reset after update on internal.terminal_credentials for each row execute function note_terminal();

create function note_backup() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.note_admin(
    case tg_op when 'INSERT' then 'admin_backup_created' else 'admin_backup_restored' end,
    'system_backups', new.id, new.customer_id, new.branch_id, jsonb_build_object('name', new.backup_name));
  return null;
end $$;
create trigger note_backup after insert on system_backups for each row execute function note_backup();
create trigger note_restored_backup after update on system_backups
  for each row when (new.restored_at is distinct from old.restored_at) execute function note_backup();

-- From then on branches can, or can't, change what they sell and what it costs.
create function note_menu_control() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into audit_logs (action_type, table_name, record_id, customer_id, user_id, old_data, new_data)
  select 'menu_control_changed', 'customers', new.id, new.id, id,
    jsonb_build_object('menu_control_level', coalesce(old.menu_control_level, 'branch')),
    jsonb_build_object('menu_control_level', coalesce(new.menu_control_level, 'branch'))
  from profiles where id = auth.uid();
  return null;
end $$;
create trigger note_menu_control after update on customers for each row
  when (coalesce(old.menu_control_level, 'branch') <> coalesce(new.menu_control_level, 'branch'))
  execute function note_menu_control();
