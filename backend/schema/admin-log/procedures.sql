-- Whether a table has row rules, and all that it reads too where it is a view. A view must ask in its reader's name.
create function access.has_row_rules(_table regclass) returns boolean
language sql stable set search_path = public as $$
  select case
    when c.relkind <> 'v' then c.relrowsecurity
    else coalesce(c.reloptions, '{}') && '{security_invoker=true,security_invoker=on}'
      and not exists (
        select from pg_rewrite r
        join pg_depend d on d.classid = 'pg_rewrite'::regclass and d.objid = r.oid and d.refclassid = 'pg_class'::regclass
        where r.ev_class = c.oid and d.refobjid <> c.oid and not access.has_row_rules(d.refobjid))
  end
  from pg_class c where c.oid = _table
$$;

-- What the row rules let the caller do with rows that are none of his business. They are tried on a row that belongs to
-- nobody, so nothing is written, and an empty table tells as much as a full one.
create function access.open_actions(_table regclass) returns text[]
language plpgsql stable set search_path = public as $$
declare
  _row jsonb;
  _rule record;
  _is_open boolean;
  _open text[] := '{}';
begin
  select jsonb_object_agg(attname, '00000000-0000-0000-0000-000000000000') into _row
  from pg_attribute where attrelid = _table and attnum > 0 and not attisdropped and atttypid = 'uuid'::regtype;
  for _rule in
    select polcmd as command,
      coalesce(pg_get_expr(case when polcmd = 'a' then polwithcheck else polqual end, polrelid), 'true') as condition
    from pg_policy
    where polrelid = _table and polpermissive and polroles && array[0::oid, 'authenticated'::regrole]
  loop
    execute format(
      'select (%s) from jsonb_populate_record(null::%s, $1) as %I', _rule.condition, _table,
      (select relname from pg_class where oid = _table))
    into _is_open using _row;
    if _is_open then
      _open := _open || case _rule.command
        when 'r' then '{select}'::text[]
        when 'a' then '{insert}'
        when 'w' then '{update}'
        when 'd' then '{delete}'
        else '{select,insert,update,delete}'
      end;
    end if;
  end loop;
  return array(select distinct unnest(_open) order by 1);
end $$;

-- How the row rules of a table treat whoever asks. It runs with his own rights, and changes nothing. The rows that he sees
-- of places where he doesn't work are counted by company and by branch: which of them are a fault depends on the table.
create function rls_diagnose_table(_table text) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _relation constant regclass := to_regclass(format('public.%I', _table));
  _columns text[];
  _company text;
  _branch text;
  _counts jsonb;
begin
  if _relation is null then
    return jsonb_build_object('error', format('There is no table %s', _table));
  end if;
  _columns := array(select attname from pg_attribute where attrelid = _relation and attnum > 0 and not attisdropped);
  _company := case
    when _table = 'customers' then 'id'
    when 'customer_id' = any (_columns) then 'customer_id'
    when 'tenant_id' = any (_columns) then 'tenant_id'
  end;
  _branch := case
    when 'branch_id' = any (_columns) then 'branch_id'
    when 'store_id' = any (_columns) then 'store_id'
  end;
  execute format(
    $query$select jsonb_build_object(
      'visible_rows', count(*),
      'other_companies', count(*) filter (where %s),
      'other_branches', count(*) filter (where %s)) from %s$query$,
    case when _company is null then 'false'
      else format('%I <> all ((select access.tenants())::uuid[])', _company) end,
    case when _branch is not null then format('%I <> all ((select access.branches())::uuid[])', _branch)
      when 'sale_id' = any (_columns) then 'not exists (select from sales where sales.id = sale_id)'
      else 'false' end,
    _relation)
  into _counts;
  return _counts || jsonb_build_object(
    'rls_enabled', access.has_row_rules(_relation),
    -- An operator serves all companies: to him every row is open.
    'open_actions', case when access.is_operator() then '[]' else to_jsonb(access.open_actions(_relation)) end);
exception
  when insufficient_privilege then
    return jsonb_build_object('error', sqlerrm);
end $$;
revoke execute on function rls_diagnose_table(text) from public, anon;
