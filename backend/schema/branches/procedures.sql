-- What a first sale needs beside the terminal that comes with every branch: ways to pay, and a book for its day ends. Who
-- keeps his books elsewhere does without one.
create function internal.equip_branch(_branch_id uuid, _has_book boolean default true) returns void
language plpgsql set search_path = public as $$
declare
  _branch branches;
  _book_id uuid;
begin
  insert into branch_payment_methods (branch_id, payment_method)
  select _branch_id, unnest('{cash,card,eft,voucher,account,wallet}'::text[])
  on conflict do nothing;
  -- What prints a bill asks for the design of receipts.
  insert into receipt_templates (customer_id, template_name, is_default, business_name, show_logo)
  select customers.id, 'Receipt', true, customers.name, true
  from branches join customers on customers.id = customer_id
  where branches.id = _branch_id and not exists (select from receipt_templates where customer_id = customers.id);
  if not _has_book then
    return;
  end if;
  select * into _branch from branches where id = _branch_id;
  -- Two branches that are opened at once share the company's first book.
  perform from customers where id = _branch.customer_id for no key update;
  select id into _book_id from accounting_books
  where customer_id = _branch.customer_id and is_active and branch_id is null
    and (franchisee_id is null or franchisee_id = _branch.franchisee_id)
  order by franchisee_id is null, created_at, id
  limit 1;
  if _book_id is null then
    insert into accounting_books (customer_id, name)
    select id, name from customers where id = _branch.customer_id
    returning id into _book_id;
    perform seed_default_coa(_book_id);
    -- Without a box nobody can pay for milk out of a drawer.
    insert into petty_cash_accounts (book_id, name) values (_book_id, 'Petty Cash');
  end if;
  update branches set book_id = _book_id where id = _branch_id and book_id is null;
end $$;

-- Both run by the rights of who calls them, and say the same again when the first answer was lost.
create function deactivate_branch(p_branch_id uuid) returns jsonb
language plpgsql volatile set search_path = public as $$
declare
  _name text;
begin
  update branches set is_active = false where id = p_branch_id returning name into _name;
  if not found then
    raise exception 'You have no right to deactivate this branch.' using errcode = '42501';
  end if;
  return jsonb_build_object(
    'branch_name', _name,
    'terminals_deactivated', (select count(*) from terminals where branch_id = p_branch_id and off_with_branch),
    'products_hidden', (select count(*) from branch_products where branch_id = p_branch_id and off_with_branch));
end $$;
revoke execute on function deactivate_branch from public, anon;

create function reactivate_branch(p_branch_id uuid) returns jsonb
language plpgsql volatile set search_path = public as $$
declare
  _terminals constant bigint := (select count(*) from terminals where branch_id = p_branch_id and off_with_branch);
  _products constant bigint := (select count(*) from branch_products where branch_id = p_branch_id and off_with_branch);
  _name text;
begin
  if exists (select from branches where id = p_branch_id and deleting_since is not null) then
    raise exception 'This branch is being deleted. Part of its sales is gone already.' using errcode = '23514';
  end if;
  update branches set is_active = true where id = p_branch_id returning name into _name;
  if not found then
    raise exception 'You have no right to reactivate this branch.' using errcode = '42501';
  end if;
  return jsonb_build_object(
    'branch_name', _name, 'terminals_reactivated', _terminals, 'products_restored', _products);
end $$;
revoke execute on function reactivate_branch from public, anon;

-- Removes part of what a branch holds, for about as long as a till may wait for its answer, and says whether to go on. Sales
-- alone would keep everybody waiting for 20 s where there are 50,000. What outlives its branch, such as journals and
-- invoices, only forgets it: the keys say which that is.
create function internal.clear_branch(_branch_id uuid, _at_most interval default '400 ms') returns boolean
language plpgsql set search_path = public as $$
declare
  _until constant timestamptz := clock_timestamp() + _at_most;
  _rows integer;
begin
  loop
    delete from cash_reconciliations where ctid = any (array(
      select r.ctid from cash_reconciliations r join cash_register_sessions s on s.id = session_id
      where s.branch_id = _branch_id limit 200));
    get diagnostics _rows = row_count;
    exit when _rows = 0;
  end loop;
  return internal.clear_rows_of(
    'branches', _branch_id, _until,
    -- Without its movements a sale gives nothing back to a shelf that goes too.
    _first => '{stock_movements,sales}',
    -- These go with the branch itself. Removed before it, stock would be written off as if somebody had counted it, every
    -- sale would have to forget its terminal, and the count of changed products would begin anew under its own old entries.
    _with_owner => '{branch_stock,terminals,catalogue_versions,internal.catalogue_changes}');
end $$;

-- Removes the rows that name this owner, a row of the given table, part by part until the time is up. True while there may
-- be more. What others of them still hold waits for the next turn, and in the end for the owner: with him go all at once.
create function internal.clear_rows_of(
  _owners regclass, _id uuid, _until timestamptz, _first regclass[], _with_owner regclass[]
) returns boolean
language plpgsql set search_path = public as $$
declare
  _part constant integer := 200;
  _link record;
  _rows integer;
  _is_held boolean := false;
  _has_removed boolean := false;
begin
  for _link in
    select conrelid::regclass as name, quote_ident(attname) as "column", confdeltype = 'n' as is_kept
    from pg_constraint
    join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where contype = 'f' and confrelid = _owners and conrelid <> all (_with_owner)
      -- Logs let nobody but a key touch them.
      and not exists (select from pg_trigger where tgrelid = conrelid and tgfoid = 'refuse_change'::regproc)
    order by array_position(_first, conrelid::regclass), conrelid::regclass::text
  loop
    loop
      begin
        execute format(
          case
            when _link.is_kept then 'update %1$s set %2$s = null where ctid = any (%3$s)'
            else 'delete from %1$s where ctid = any (%3$s)'
          end,
          _link.name, _link."column",
          format('array(select ctid from %s where %s = $1 limit $2)', _link.name, _link."column"))
        using _id, _part;
        get diagnostics _rows = row_count;
      exception when foreign_key_violation then
        _is_held := true;
        exit;
      end;
      exit when _rows = 0;
      _has_removed := true;
      if clock_timestamp() > _until then
        return true;
      end if;
    end loop;
  end loop;
  return _is_held and _has_removed;
end $$;

-- When customers can fetch what they order. All or nothing: half of it would offer times at which nobody is there.
create function save_branch_online_ordering(p_branch_id uuid, p_settings jsonb, p_hours jsonb, p_blocks jsonb)
returns void
language plpgsql volatile security definer set search_path = public, pg_temp as $$
declare
  _settings branch_online_order_settings;
begin
  if not access.is_server() and p_branch_id <> all (access.branches('admin', '{manage_branches}')) then
    raise exception 'You do not have permission to change these settings' using errcode = '42501';
  end if;
  -- Two who save at once follow each other.
  perform from branches where id = p_branch_id for no key update;
  -- A page sends all that it shows. One of an earlier release doesn't say when that was stored.
  if p_settings ? 'read_at' and (p_settings ->> 'read_at')::timestamptz is distinct from (
    select updated_at from branch_online_order_settings where branch_id = p_branch_id)
  then
    raise exception 'Somebody else has changed this meanwhile. Your changes are still here: check them, then save again.'
      using errcode = 'TL004';
  end if;

  _settings := jsonb_populate_record(null::branch_online_order_settings, p_settings);
  insert into branch_online_order_settings (
    branch_id, is_enabled, prep_time_minutes, cutoff_minutes, slot_interval_minutes, default_max_orders_per_slot
  ) values (
    p_branch_id, _settings.is_enabled, _settings.prep_time_minutes, _settings.cutoff_minutes,
    _settings.slot_interval_minutes, _settings.default_max_orders_per_slot
  ) on conflict (branch_id) do update set
    is_enabled = excluded.is_enabled, prep_time_minutes = excluded.prep_time_minutes,
    cutoff_minutes = excluded.cutoff_minutes, slot_interval_minutes = excluded.slot_interval_minutes,
    default_max_orders_per_slot = excluded.default_max_orders_per_slot;

  delete from branch_trading_hours where branch_id = p_branch_id;
  insert into branch_trading_hours (branch_id, day_of_week, is_closed, opens_at, closes_at)
  select p_branch_id, day_of_week, is_closed, nullif(opens_at, '')::time, nullif(closes_at, '')::time
  from jsonb_to_recordset(p_hours) as day (day_of_week integer, is_closed boolean, opens_at text, closes_at text);

  delete from branch_collection_time_slots where branch_id = p_branch_id;
  insert into branch_collection_time_slots (branch_id, day_of_week, starts_at, ends_at, is_enabled, max_orders)
  select p_branch_id, day_of_week, nullif(first_online, '')::time, nullif(last_online, '')::time, online_enabled, max_orders
  from jsonb_to_recordset(p_hours) as day (
    day_of_week integer, first_online text, last_online text, online_enabled boolean, max_orders integer);

  delete from branch_collection_blocked_ranges where branch_id = p_branch_id;
  insert into branch_collection_blocked_ranges (branch_id, day_of_week, starts_at, ends_at, label)
  select p_branch_id, day_of_week, starts_at, ends_at, label
  from jsonb_to_recordset(p_blocks) as block (day_of_week integer, starts_at time, ends_at time, label text);
end $$;
revoke execute on function save_branch_online_ordering from public, anon;

-- Who runs a franchisee's stores: his administrators, who work at one of them.
create function franchisee_administrators(_franchisee_id uuid) returns table (user_id uuid, full_name text)
language sql stable security definer set search_path = public as $$
  select distinct person.id, coalesce(nullif(person.full_name, ''), person.email)
  from franchisees
  join branches on branches.franchisee_id = franchisees.id
  join user_assignments as work on work.branch_id = branches.id
  join user_roles on user_roles.user_id = work.user_id and role = 'franchisee_admin'
  join profiles as person on person.id = work.user_id
  where franchisees.id = _franchisee_id and franchisees.customer_id = any (access.tenants('admin', '{manage_branches}'))
  order by 2
$$;
revoke execute on function franchisee_administrators from public, anon;

-- Gives a store to a franchisee, or takes it back without one. Whose a store is opens nothing by itself, so those who ran it for
-- the last one lose it in the same step, and `_administrators` get it.
create function move_store(_branch_id uuid, _franchisee_id uuid default null, _administrators uuid[] default '{}') returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _tenant_id uuid;
  _before uuid;
  -- Asked before the store changes hands: whoever runs it now would else count as the new one's.
  _runs_it constant uuid[] := array(
    select user_id from franchisee_administrators(_franchisee_id) where user_id = any (_administrators));
begin
  select customer_id, franchisee_id into _tenant_id, _before from branches
  where id = _branch_id and customer_id = any (access.tenants('admin', '{manage_branches}'))
  for no key update;
  if _tenant_id is null
    or _franchisee_id is not null and not exists (
      select from franchisees where id = _franchisee_id and customer_id = _tenant_id)
  then
    raise exception 'permission denied for this store' using errcode = '42501';
  end if;
  update branches set
    franchisee_id = _franchisee_id,
    ownership_type = case when _franchisee_id is null then 'corporate' else 'franchised' end
  where id = _branch_id;
  delete from user_assignments
  where _before <> coalesce(_franchisee_id, _branch_id) and branch_id = _branch_id and user_id <> all (_runs_it)
    and user_id in (select user_id from user_roles where role = 'franchisee_admin');
  insert into user_assignments (user_id, customer_id, branch_id)
  select unnest(_runs_it), _tenant_id, _branch_id
  on conflict do nothing;
end $$;
revoke execute on function move_store from public, anon;
