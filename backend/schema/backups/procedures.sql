-- Orders the files that the caller may have: everything for the operator, else what he administers. Says how many there are.
create function internal.order_backups(
  _is_server boolean, _name text, out global integer, out customers integer, out branches integer, out terminals integer)
language plpgsql set search_path = public as $$
#variable_conflict use_column
declare
  _order_id constant uuid := gen_random_uuid();
  _label constant text := coalesce(_name, to_char(now() at time zone 'Africa/Johannesburg', 'FMDD Mon YYYY HH24:MI'));
  _is_operator constant boolean := _is_server or access.is_operator();
  -- A franchisee administers his stores, and not the company.
  _companies constant uuid[] := case when _is_operator then array(select c.id from customers c)
    else access.tenants('admin')::uuid[] end;
  _stores constant uuid[] := case when _is_operator then array(select b.id from branches b)
    else access.branches('admin')::uuid[] end;
begin
  insert into internal.backup_readings (order_id, ordered_by, name, customer_id)
  select _order_id, auth.uid(), _label, c.id
  from customers c
  where c.deleting_since is null and not c.is_demo
    and (c.id = any (_companies) or exists (select from branches b where b.customer_id = c.id and b.id = any (_stores)));
  if _is_operator then
    insert into internal.backup_readings (order_id, ordered_by, name)
    select _order_id, auth.uid(), _label;
  end if;

  insert into internal.backup_jobs (reading_id, scope)
  select r.id, case when r.customer_id is null then 'global' else 'customer' end
  from internal.backup_readings r
  where r.order_id = _order_id and (r.customer_id is null or r.customer_id = any (_companies));
  insert into internal.backup_jobs (reading_id, scope, branch_id)
  select r.id, 'branch', b.id
  from internal.backup_readings r join branches b on b.customer_id = r.customer_id
  where r.order_id = _order_id and b.id = any (_stores);
  insert into internal.backup_jobs (reading_id, scope, branch_id, terminal_id)
  select r.id, 'terminal', b.id, t.id
  from internal.backup_readings r join branches b on b.customer_id = r.customer_id join terminals t on t.branch_id = b.id
  where r.order_id = _order_id and b.id = any (_stores);

  select count(*) filter (where scope = 'global'), count(*) filter (where scope = 'customer'),
    count(*) filter (where scope = 'branch'), count(*) filter (where scope = 'terminal')
  into global, customers, branches, terminals
  from internal.backup_jobs j join internal.backup_readings r on r.id = j.reading_id
  where r.order_id = _order_id;
end $$;

-- Writes what waits of one table and says which rows can't come back. Those that stand in the way of nothing come back all the
-- same. The caller has switched keys and triggers off: keys run in a circle, and triggers would do again what they did then.
create function internal.put_back(
  _restore_id uuid, _table text, _home regclass, _columns text[], _overwritten text[], _key text[], out place bigint, out error text)
returns setof record
language plpgsql set search_path = public as $$
#variable_conflict use_column
declare
  _names constant text := (select string_agg(quote_ident(name), ', ') from unnest(_columns) as name);
  _values constant text := (select string_agg('saved.' || quote_ident(name), ', ') from unnest(_columns) as name);
  _from constant text := format(
    'internal.restore_rows r cross join lateral jsonb_populate_record(null::%s, r.row) as saved
     where r.restore_id = $1 and r.table_name = $2 and r.error is null and (r.position = $3 or $3 is null)', _home);
  _insert constant text := format(
    'insert into %s (%s) overriding system value select %s from %s and r.is_missing on conflict (%s) do nothing',
    _home, _names, _values, _from, (select string_agg(quote_ident(name), ', ') from unnest(_key) as name));
  _same constant text := (select string_agg(format('kept.%1$I = saved.%1$I', name), ' and ') from unnest(_key) as name);
  _update constant text := case when _overwritten <> '{}' then format(
    'update %s as kept set %s from %s and not r.is_missing and %s', _home,
    (select string_agg(format('%1$I = saved.%1$I', name), ', ') from unnest(_overwritten) as name), _from, _same) end;
  _changed jsonb;
  _detail text;
begin
  begin
    execute _insert using _restore_id, _table, null::bigint;
    if _update is not null then execute _update using _restore_id, _table, null::bigint; end if;
    return;
  exception when integrity_constraint_violation or data_exception then
    null;
  end;
  -- Rows may have taken each other's codes, as by an import whose columns had slipped: all have to let go first.
  if _update is not null then
    begin
      execute format(
        'with gone as (
           delete from %s as kept using %s and not r.is_missing and %s
           returning to_jsonb(kept) || (select jsonb_object_agg(key, value) from jsonb_each(r.row) where key = any ($4)) as row)
         select jsonb_agg(row) from gone', _home, _from, _same)
      into _changed using _restore_id, _table, null::bigint, _overwritten;
      execute _insert using _restore_id, _table, null::bigint;
      execute format(
        'insert into %1$s (%2$s) overriding system value select %2$s from jsonb_populate_recordset(null::%1$s, $1)', _home,
        (select string_agg(quote_ident(attname), ', ') from pg_attribute
          where attrelid = _home and attnum > 0 and not attisdropped and attgenerated = ''))
      using _changed;
      return;
    exception when integrity_constraint_violation or data_exception then
      null;
    end;
  end if;
  for place in
    select position from internal.restore_rows r
    where r.restore_id = _restore_id and r.table_name = _table and r.error is null order by position
  loop
    begin
      execute _insert using _restore_id, _table, place;
      if _update is not null then execute _update using _restore_id, _table, place; end if;
    exception
      when unique_violation then
        get stacked diagnostics _detail = pg_exception_detail;
        error := 'Taken by another row now: ' || coalesce(substring(_detail from '^Key (.*) already exists'), sqlerrm);
        return next;
      when integrity_constraint_violation or data_exception then
        error := sqlerrm;
        return next;
    end;
  end loop;
end $$;

-- Finds what triggers would have refused, before anything is written: a barcode that leads to another product by now, and a
-- recipe that has become part of its own part.
create function internal.refuse_restored(_restore_id uuid) returns void
language sql set search_path = public as $$
  with code as (
    select position, (row ->> case table_name when 'products' then 'id' else 'product_id' end)::uuid as product_id,
      row ->> 'barcode' as barcode, table_name
    from internal.restore_rows
    where restore_id = _restore_id and table_name in ('products', 'product_barcodes', 'product_variants', 'product_units')
  )
  update internal.restore_rows r set error = 'Taken by another product now: barcode ' || code.barcode
  from code
  where r.restore_id = _restore_id and r.position = code.position
    and not exists (
      select from product_codes own where own.product_id = code.product_id and own.barcode = code.barcode)
    and exists (
      select from product_codes other
      join customers on customers.id = other.customer_id
      where other.barcode = code.barcode and other.product_id <> code.product_id
        and other.customer_id = (select company_id from internal.restores where id = _restore_id)
        -- One that gives it back.
        and not exists (
          select from code as back where back.product_id = other.product_id and back.barcode is distinct from code.barcode));

  with recursive part (position, product_id, id) as (
    select position, (row ->> 'product_id')::uuid, (row ->> 'component_id')::uuid from internal.restore_rows
    where restore_id = _restore_id and table_name = 'recipe_items' and (row ->> 'is_sub_recipe')::boolean
    union
    select part.position, part.product_id, line.component_id
    from part join recipe_items line on line.product_id = part.id and line.is_sub_recipe
    where part.id <> part.product_id
  )
  update internal.restore_rows r set error = 'Its product is a part of what it would hold'
  from part where r.restore_id = _restore_id and r.position = part.position and part.id = part.product_id;
$$;

-- What no trigger did while the rows came back. Stock and balances follow from what is on record, and whatever was sold,
-- received or sent has to leave or reach the shelf, unless its movements came back with it.
create function internal.settle_restored(_restore_id uuid, _company_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _begun_at timestamptz;
begin
  update branch_stock as stock set quantity = moved.quantity
  from (
    select branch_id, product_id, coalesce(sum(m.quantity) filter (where balance_after is not null), 0) as quantity
    from (
      select distinct (row ->> 'branch_id')::uuid as branch_id, (row ->> 'product_id')::uuid as product_id
      from internal.restore_rows
      where restore_id = _restore_id and table_name in ('branch_stock', 'stock_movements') and is_missing and error is null
    ) as touched
    left join stock_movements m using (branch_id, product_id)
    group by branch_id, product_id
  ) as moved
  where stock.branch_id = moved.branch_id and stock.product_id = moved.product_id and stock.quantity <> moved.quantity;

  -- A backup of an earlier release knows two sources of journals by other names, and a sale would be posted again.
  update journal_entries set source_module = case source_module when 'pos' then 'pos_sale' else 'patron_account' end
  where source_module in ('pos', 'house_account') and id in (
    select (row ->> 'id')::uuid from internal.restore_rows
    where restore_id = _restore_id and table_name = 'journal_entries' and is_missing and error is null);

  update accounts set balance = posted.balance
  from (
    select a.id, coalesce(sum(
      case when a.account_type in ('asset', 'expense') then debit - credit else credit - debit end
    ) filter (where balances_applied), 0) as balance
    from accounts a
    left join journal_lines l on l.account_id = a.id
    left join journal_entries e on e.id = journal_entry_id
    where a.id in (
      select (row ->> case table_name when 'accounts' then 'id' else 'account_id' end)::uuid from internal.restore_rows
      where restore_id = _restore_id and table_name in ('accounts', 'journal_lines') and is_missing and error is null)
    group by a.id
  ) as posted
  where accounts.id = posted.id and accounts.balance <> posted.balance;

  update access.bank_accounts as account set current_balance = opening_balance + (
    select coalesce(sum(amount), 0) from bank_transactions where bank_account_id = account.id)
  where id in (
    select (row ->> 'bank_account_id')::uuid from internal.restore_rows
    where restore_id = _restore_id and table_name = 'bank_transactions' and is_missing and error is null);

  -- A shop sells while its backup is made: what a member owed and had was read at another moment than what led to it.
  update patron_accounts as account set balance = (
    select coalesce(sum(amount), 0) from patron_account_transactions where account_id = account.id)
  where id in (
    select (row ->> 'id')::uuid from internal.restore_rows
    where restore_id = _restore_id and table_name = 'patron_accounts' and is_missing and error is null);
  update patrons set loyalty_points = (
    select coalesce(sum(points_change), 0) from loyalty_transactions where patron_id = patrons.id)
  where id in (
    select (row ->> 'id')::uuid from internal.restore_rows
    where restore_id = _restore_id and table_name = 'patrons' and is_missing and error is null);

  -- A balance that came back with its leave has counted it already.
  update hr_leave_balances set taken_days = taken_days + back.days
  from (
    select balance.id, sum(total_days) as days
    from internal.restore_rows
    join hr_leave_requests as leave on leave.id = (row ->> 'id')::uuid and leave.status = 'approved'
    join hr_leave_balances as balance using (employee_id, leave_type_id)
    where restore_id = _restore_id and table_name = 'hr_leave_requests' and is_missing and error is null
      and start_date between cycle_start_date and cycle_end_date
      and not exists (
        select from internal.restore_rows as own
        where own.restore_id = _restore_id and own.table_name = 'hr_leave_balances' and own.is_missing and own.error is null
          and own.row ->> 'id' = balance.id::text)
    group by balance.id
  ) as back
  where hr_leave_balances.id = back.id;

  -- From here on everything is as on any day.
  set local session_replication_role = origin;
  select begun_at into _begun_at from internal.restores where id = _restore_id;
  insert into internal.restored_documents (restore_id, source, document_id)
  select _restore_id, source, back.id
  from (values
    ('grv_headers', 'grv', 1), ('transfer_headers', 'transfer', 2), ('production_batches', 'production', 3),
    ('stock_issues', 'stock_issue', 4), ('sales_orders', 'sales_order', 5), ('delivery_notes', 'delivery_note', 6),
    ('sales_invoices', 'sales_invoice', 7), ('credit_notes', 'credit_note', 8), ('sales', 'sale', 9), ('refunds', 'refund', 10)
  ) as kind (name, source, step)
  cross join lateral (
    select (row ->> 'id')::uuid as id, (coalesce(row ->> 'updated_at', row ->> 'created_at'))::timestamptz as changed_at
    from internal.restore_rows
    where restore_id = _restore_id and table_name = kind.name and is_missing and error is null
  ) as back
  where changed_at >= _begun_at
    or not exists (select from stock_movements m where m.reference_id = back.id)
    or exists (
      select from stock_movements m where m.reference_id = back.id and m.id not in (
        select (row ->> 'id')::uuid from internal.restore_rows
        where restore_id = _restore_id and table_name = 'stock_movements' and is_missing and error is null))
    or source = 'sale' and not exists (
      select from journal_entries where source_module = 'pos_sale' and source_id = back.id::text and is_posted)
  order by step, back.id;

  -- A sale that was there all the time, and had lost lines or payments.
  insert into internal.restored_documents (restore_id, source, document_id)
  select distinct _restore_id, 'sale', (row ->> 'sale_id')::uuid from internal.restore_rows
  where restore_id = _restore_id and table_name in ('sale_items', 'pos_payments') and is_missing and error is null
    and row ->> 'sale_id' is not null and row ->> 'sale_id' not in (
      select row ->> 'id' from internal.restore_rows where restore_id = _restore_id and table_name = 'sales' and is_missing);

  -- Who was forgotten since is forgotten again, with what came back of him.
  update patron_deletion_requests set status = 'pending', estimated_completion_at = now()
  where status = 'completed' and patron_id in (
    select (row ->> case table_name when 'patrons' then 'id' else 'patron_id' end)::uuid from internal.restore_rows
    where restore_id = _restore_id and is_missing and error is null and table_name <> 'patron_deletion_requests'
      and (table_name = 'patrons' or row ? 'patron_id'));

  -- Tills that know no earlier count ask for everything.
  if exists (
    select from internal.restore_rows join pg_trigger on tgrelid = to_regclass(quote_ident(table_name))
    where restore_id = _restore_id and error is null and tgfoid = 'internal.note_catalogue_news'::regproc
  ) then
    delete from internal.catalogue_changes where branch_id in (select id from branches where customer_id = _company_id);
    insert into internal.catalogue_news (branch_id, product_ids, list)
    select id, '{}', 'products' from branches where customer_id = _company_id;
  end if;
  -- A backup of a company that was deleted is its own again.
  update system_backups set
    customer_id = _company_id,
    branch_id = (select id from branches where id::text = split_part(storage_path, '/', 2))
  where customer_id is null and starts_with(storage_path, _company_id || '/')
    and exists (select from customers where id = _company_id);
end $$;

-- Whoever deleted a paid sale gave back what was charged, spent and earned by it. Once the sale is back, all that is owed again.
-- Says what isn't there any more.
create function internal.charge_restored_sale(_sale_id uuid) returns text
language plpgsql set search_path = public as $$
declare
  _sale sales;
  _tenant_id uuid;
  _due numeric;
  _charge patron_wallet_transactions;
  _returned internal.returned_redemptions;
  _spent text;
begin
  select * into _sale from sales where id = _sale_id for no key update;
  if _sale.payment_status <> 'completed' then return null; end if;
  select customer_id into _tenant_id from branches where id = _sale.branch_id;
  perform internal.charge_arrived_sale(_sale_id, _tenant_id);
  if not exists (select from audit_logs where record_id = _sale_id::text and table_name = 'sales' and action_type = 'paid_sale_deleted') then
    -- One that was sold while the backup was made may have come without its points.
    perform internal.award_points(_sale.patron_id, _sale.loyalty_points_earned, 'earn', 'Restored sale ' || _sale.order_number, _sale_id)
    where _sale.loyalty_points_earned > 0;
    return null;
  end if;

  _due := internal.paid_by(_sale_id, 'wallet') - internal.taken_from_wallet(_sale.client_sale_id, _tenant_id);
  if _due > 0 then
    select moved.* into _charge
    from patron_wallet_transactions as moved join patron_wallets on patron_wallets.id = wallet_id
    where idempotency_key = 'wal_' || _sale.client_sale_id and customer_id = _tenant_id;
    perform from patron_wallets where id = _charge.wallet_id for no key update;
    if internal.wallet_balance(_charge.wallet_id) >= _due then
      insert into patron_wallet_transactions (wallet_id, amount, transaction_type, reason, idempotency_key, metadata)
      select
        _charge.wallet_id, -_due, 'purchase', 'Sale restored', 'back_' || _charge.idempotency_key || '_' || count(*) + 1,
        _charge.metadata
      from patron_wallet_transactions
      where wallet_id = _charge.wallet_id and internal.belongs_to_charge(idempotency_key, 'back_' || _charge.idempotency_key);
    else
      _spent := format('R%s of sale %s went back to an app wallet and was spent since', _due, _sale.order_number);
    end if;
  end if;

  for _returned in
    select returned.* from internal.returned_redemptions as returned join voucher_redemptions as back using (id)
    where back.sale_id = _sale_id
  loop
    update refund_vouchers set
      remaining_balance = remaining_balance - _returned.amount,
      status = case when remaining_balance = _returned.amount then 'redeemed' else status end
    where id = _returned.refund_voucher_id and remaining_balance >= _returned.amount;
    if found then
      delete from internal.returned_redemptions where id = _returned.id;
    else
      _spent := format('R%s of sale %s went back to a voucher and was spent since', _returned.amount, _sale.order_number);
    end if;
  end loop;

  -- The deletion has cut what it took back from its sale, and left only the sale's number on it. Two stores may have used that.
  select case when abs(moved) < abs(taken_back) then moved else taken_back end into _due
  from (
    select
      coalesce(sum(points_change) filter (where sale_id = _sale_id), 0) as moved,
      -coalesce(sum(points_change) filter (where sale_id is null and description in (
        'Voided sale ' || _sale.order_number, 'Restored sale ' || _sale.order_number)), 0) as taken_back
    from loyalty_transactions where patron_id = _sale.patron_id
  ) as points;
  if _due <> 0 then
    perform internal.award_points(_sale.patron_id, _due, 'adjust', 'Restored sale ' || _sale.order_number);
  end if;
  perform internal.note_visit(_sale_id, _tenant_id, _sale.total_amount);
  perform internal.move_units(
    array(select id from stock_units where sale_id = _sale_id and status = 'in_stock'),
    jsonb_build_object('status', 'sold'),
    jsonb_build_object('source_type', 'sale', 'source_id', _sale_id, 'notes', 'Sale restored'));
  perform internal.give_back_charges(_sale_id, _tenant_id);
  return _spent;
end $$;

-- Looks at some of the documents that came back, for about as long as a till may wait, and says how many it was.
create function internal.settle_restored_documents(_at_most interval default '200 ms') returns integer
language plpgsql set search_path = public as $$
declare
  _until constant timestamptz := clock_timestamp() + _at_most;
  _document internal.restored_documents;
  _spent text;
  _done integer := 0;
begin
  loop
    select * into _document from internal.restored_documents
    where error is null order by position limit 1 for update skip locked;
    exit when not found;
    begin
      perform internal.settle_stock(_document.source, _document.document_id);
      _spent := null;
      if _document.source = 'sale' then
        perform internal.try_to_post_sale(_document.document_id);
        _spent := internal.charge_restored_sale(_document.document_id);
      end if;
      if _spent is null then delete from internal.restored_documents where position = _document.position;
      else update internal.restored_documents set error = _spent where position = _document.position;
      end if;
    exception
      when transaction_rollback then raise;
      -- One must not hold up all others; whoever restores reads of it.
      when others then update internal.restored_documents set error = sqlerrm where position = _document.position;
    end;
    _done := _done + 1;
    exit when clock_timestamp() > _until;
  end loop;
  return _done;
end $$;
