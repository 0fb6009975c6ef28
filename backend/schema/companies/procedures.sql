-- What a new company begins with, however it came: a branch with a terminal, ways to pay and a book, so that with its first
-- product it can sell. Its name and code are the company's to change.
create function internal.open_first_branch(
  _customer_id uuid, _name text default 'Main Branch', _has_book boolean default true, _code text default 'BR001') returns uuid
language plpgsql set search_path = public as $$
declare
  _branch_id uuid;
begin
  -- Asked again after a lost answer, it finds what is there.
  perform from customers where id = _customer_id for no key update;
  select id into _branch_id from branches where customer_id = _customer_id order by created_at, id limit 1;
  if _branch_id is null then
    insert into branches (customer_id, name, code) values (_customer_id, _name, _code)
    returning id into _branch_id;
    perform internal.equip_branch(_branch_id, _has_book);
  end if;
  return _branch_id;
end $$;

-- Who leaves with the company. Operators and people who work elsewhere too only lose their place there.
create function internal.people_of_company_alone(_customer_id uuid) returns table (id uuid, is_administrator boolean)
language sql stable set search_path = public as $$
  select p.id, exists (select from internal.administrators a where a.user_id = p.id)
  from profiles p
  where (p.customer_id = _customer_id or exists (
      select from user_assignments a where a.user_id = p.id and a.customer_id = _customer_id))
    and not exists (select from user_assignments a where a.user_id = p.id and a.customer_id <> _customer_id)
    and not exists (select from user_roles r where r.user_id = p.id and r.role in ('global_admin', 'super_admin'))
$$;

-- Removes part of what a company without branches still has, and says whether to go on. Nobody is left who would ask whose
-- name stood on a sale, so its people go whole. Its administrators stay until the company itself goes: one has to be there.
create function internal.clear_company(_customer_id uuid, _at_most interval default '400 ms') returns boolean
language plpgsql set search_path = public as $$
declare
  _until constant timestamptz := clock_timestamp() + _at_most;
  _held record;
  _book_id uuid;
  _people uuid[];
  _rows integer;
begin
  delete from patron_wallet_topups where customer_id = _customer_id;
  delete from integration_entity_links where entity_type = 'tenant' and shared_id = _customer_id::text;
  -- These hold what they name, and no key takes them along in time.
  for _held in
    select * from (values
      ('patron_account_transactions', 'account_id', 'patron_accounts'),
      ('patron_wallet_transactions', 'wallet_id', 'patron_wallets'),
      ('recipe_items', 'product_id', 'products')
    ) held (name, "column", owners)
  loop
    loop
      execute format(
        'delete from %1$I where ctid = any (array(
           select h.ctid from %1$I h join %3$I o on o.id = h.%2$I where o.customer_id = $1 limit 200))',
        _held.name, _held."column", _held.owners)
      using _customer_id;
      get diagnostics _rows = row_count;
      exit when _rows = 0;
      if clock_timestamp() > _until then
        return true;
      end if;
    end loop;
  end loop;
  -- A single book holds a line for every sale there ever was.
  for _book_id in select id from accounting_books where customer_id = _customer_id loop
    if internal.clear_rows_of('accounting_books', _book_id, _until, '{journal_entries}', '{accounts}') then
      return true;
    end if;
  end loop;
  loop
    _people := array(
      select id from internal.people_of_company_alone(_customer_id) where not is_administrator limit 20);
    exit when _people = '{}';
    perform internal.remove_people(_people);
    if clock_timestamp() > _until then
      return true;
    end if;
  end loop;
  return internal.clear_rows_of('customers', _customer_id, _until, '{}', '{user_assignments,access.profiles}');
end $$;

create function internal.remove_people(_people uuid[]) returns void
language sql set search_path = public as $$
  -- While it is still known whose they were: the log of the company takes their names along.
  delete from user_roles where user_id = any (_people);
  delete from auth.users where id = any (_people);
  delete from profiles where id = any (_people);
$$;

-- The last step: its administrators leave with the company itself.
create function internal.delete_cleared_company(_customer_id uuid) returns void
language sql set search_path = public as $$
  select internal.remove_people(array(select id from internal.people_of_company_alone(_customer_id)));
  -- That they left was noted for the company; that the company has gone is noted for the platform.
  delete from audit_logs where customer_id = _customer_id;
  delete from customers where id = _customer_id;
$$;

-- For companies that hold no more than somebody may wait for.
create function internal.delete_small_company(_customer_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _branch_id uuid;
begin
  update customers set is_active = false, deleting_since = now() where id = _customer_id;
  update branches set is_active = false, deleting_since = now() where customer_id = _customer_id;
  for _branch_id in select id from branches where customer_id = _customer_id loop
    while internal.clear_branch(_branch_id) loop end loop;
    delete from branches where id = _branch_id;
  end loop;
  while internal.clear_company(_customer_id) loop end loop;
  perform internal.delete_cleared_company(_customer_id);
end $$;

-- Deletes one company that somebody has opened and never confirmed, and says how many it was. Nobody ever got in, so it is
-- small.
create function internal.delete_given_up_company() returns integer
language plpgsql set search_path = public as $$
declare
  _customer_id uuid;
begin
  select s.customer_id into _customer_id from internal.sign_ups s
  where s.confirmed_at is null and s.expires_at < now()
    -- A new password by e-mail proves the address as well, and the operator may have let in somebody else.
    and not exists (
      select from user_assignments a join auth.users u on u.id = a.user_id
      where a.customer_id = s.customer_id and u.email_confirmed_at is not null)
  -- One that something still holds must not keep the others.
  order by random() limit 1 for update skip locked;
  if _customer_id is null then
    return 0;
  end if;
  perform internal.delete_small_company(_customer_id);
  return 1;
end $$;

-- How many rows of which tables still name a company that is gone. Keys see to it that there are none; this looks.
create function internal.rows_left_of_company(_customer_id uuid) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _column record;
  _rows bigint;
  _left jsonb := '{}';
begin
  for _column in
    select attrelid::regclass as name, quote_ident(attname) as "column"
    from pg_attribute join pg_class c on c.oid = attrelid
    where c.relkind = 'r' and c.relnamespace = any ('{public,access}'::regnamespace[])
      and attname in ('customer_id', 'tenant_id') and atttypid = 'uuid'::regtype and not attisdropped
      -- In finance a customer is who buys.
      and not exists (
        select from pg_constraint
        where contype = 'f' and conrelid = attrelid and conkey[1] = attnum and confrelid <> 'customers'::regclass)
  loop
    execute format('select count(*) from %s where %s = $1', _column.name, _column."column")
    into _rows using _customer_id;
    if _rows > 0 then
      _left := _left || jsonb_build_object(_column.name::text, _rows);
    end if;
  end loop;
  return _left;
end $$;

-- Clears what a company has left where nothing names it, such as its counters. For companies that only practise, and before
-- their own rows go: these say which ones are theirs.
create function internal.clear_traces(_customer_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _branches constant uuid[] := array(select id from branches where customer_id = _customer_id);
  _codes constant text[] := array(select code from branches where id = any (_branches));
  _tills constant uuid[] := array(select id from terminals where branch_id = any (_branches));
  _people constant text[] := array(
    select email from profiles where customer_id = _customer_id
    union select contact_email from customers where id = _customer_id);
  _names constant text[] := _people || array(select username from terminals where id = any (_tills));
  -- Counters are named after what they count for.
  _counted constant text[] := array(
    select id::text from customers where id = _customer_id
    union all select unnest(_branches)::text
    union all select id::text from accounting_books where customer_id = _customer_id
    union all select id::text from profiles where customer_id = _customer_id
    union all select unnest(_tills)::text);
begin
  delete from internal.unposted_sources as noted
  using accounting_books as book cross join lateral internal.unposted_in(book.id) as missing
  where customer_id = _customer_id
    and noted.source_module = missing.source_module and noted.source_id = missing.source_id;
  delete from internal.people_at_tills where terminal_id = any (_tills);
  delete from internal.outbox where customer_id = _customer_id;
  delete from internal.counted_requests where substring(key from '[^ ]+$') = any (_people || _counted);
  delete from internal.order_requests where branch_id = any (_branches);
  delete from internal.number_counters
  where substring(name from '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}') = any (_counted)
    -- Branches with the same code count their orders together, so these have codes of their own.
    or substring(name from '^order ((?:ROBOT|DEMO)-.*) ') = any (_codes);
  -- They share their address with real tills, whose wrong passwords stay counted.
  with own as (
    delete from internal.failed_attempts
    where substring(key from ' as (.*)$') = any (_names)
      or substring(key from '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}') = any (_counted)
    returning key, failures
  )
  update internal.failed_attempts as shared set failures = greatest(shared.failures - own.failures, 0)
  from own where shared.key = substring(own.key from '^(.* from .*) as ');
  delete from internal.failed_attempts where failures = 0 and key ~ '^[^ ]+ from [^ ]+$';
end $$;
