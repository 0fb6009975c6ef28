-- The companies in which the test robot trades. They bear this mark from their first moment: whatever becomes of a run, they
-- are found again. A client may call his demonstration what he likes.
create function internal.robot_companies() returns setof customers
language sql stable set search_path = public as $$
  select * from customers where is_demo and demo_tenant_id is null and code like 'ROBOT-%'
$$;

-- A run takes no longer than this, and is dead afterwards.
create function internal.robot_is_trading() returns boolean
language sql stable set search_path = public as $$
  select exists (select from internal.robot_companies() where is_active and created_at > now() - interval '3 minutes')
$$;

-- Begins a run with two companies that don't know each other, or answers no row while another run is under way.
create function internal.begin_robot_run(_run text) returns table (company_id uuid, neighbour_id uuid)
language plpgsql set search_path = public as $$
begin
  perform pg_advisory_xact_lock(hashtext('a run of the test robot'));
  if internal.robot_is_trading() then
    return;
  end if;
  insert into customers (name, code, is_demo, contact_email)
  values ('Robot ' || _run, 'ROBOT-' || _run, true, 'office-' || _run || '@robot.tillora.test')
  returning id into company_id;
  insert into customers (name, code, is_demo, contact_email)
  values ('Neighbour of robot ' || _run, 'ROBOT-' || _run || '-N', true, 'neighbour-' || _run || '@robot.tillora.test')
  returning id into neighbour_id;
  return next;
end $$;

-- Deletes one of the robot's companies whole, with what it has left where nothing names a company.
create function internal.remove_robot_company(_customer_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _people constant text[] := array(
    select email from profiles where customer_id = _customer_id
    union select contact_email from customers where id = _customer_id);
begin
  perform internal.clear_traces(_customer_id);
  perform internal.delete_small_company(_customer_id);
  delete from audit_logs
  where customer_id is null and table_name = 'customers' and record_id = _customer_id::text and created_at >= now();
  delete from internal.outbox where internal.is_of_robot(recipient) and recipient = any (_people);
end $$;

-- How many rows of others name goods or suppliers of these companies, by their table. Some would go with them.
create function internal.rows_holding_companies(_companies uuid[]) returns table (name text, count integer)
language plpgsql stable set search_path = public as $$
declare
  _key record;
begin
  for _key in
    select conrelid::regclass as holder, confrelid::regclass as held, quote_ident(attname) as "column"
    from pg_constraint join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and cardinality(conkey) = 1 and confrelid in ('products'::regclass, 'fin_suppliers'::regclass)
  loop
    execute format(
      'select count(*)::integer from %1$s as holder join %2$s as held on held.id = holder.%3$s
       where held.tenant_id = any ($1) and coalesce(
         to_jsonb(holder) ->> ''customer_id'', to_jsonb(holder) ->> ''tenant_id'',
         (select customer_id::text from branches where id::text = to_jsonb(holder) ->> ''branch_id'')) <> all ($1::text[])',
      _key.holder, _key.held, _key."column")
    into count using _companies;
    name := _key.holder::text;
    if count > 0 then
      return next;
    end if;
  end loop;
end $$;
