-- Whether the money agrees with itself, day by day. Every figure is measured against the day's sales, so each fault shows
-- once, and a day is at fault only where there is something to show for it: a sale, a till or a deposit.

-- What each sale comes to by its lines, its payments and the books. A cent may be left over where a line was rounded.
create function internal.sale_figures(_branch_id uuid, _from date, _to date)
returns table (
  sale_id uuid, trading_date date, total numeric, goods numeric, paid numeric, revenue numeric, vat numeric,
  differs_in_goods boolean, differs_in_payments boolean, differs_in_books boolean
)
language plpgsql stable set search_path = public
-- Three months of a busy branch are a million rows. Compiling the query would take longer than the query.
set jit = off set work_mem = '64MB' as $$
#variable_conflict use_column
declare
  _book_id constant uuid := (select book_id from branches where id = _branch_id);
  -- The branch may have sold into another book of its company then.
  _accounts constant uuid[] := array(
    select accounts.id from accounts
    join accounting_books as book on book.id = accounts.book_id
    join branches using (customer_id)
    where branches.id = _branch_id and account_code in ('4100', '2200'));
  _vat constant uuid[] := array(select id from accounts where id = any (_accounts) and account_code = '2200');
  -- The books wait for what a manager decides.
  _waiting constant uuid[] := array(
    select sale_id from late_sales_reconciliation_queue
    where branch_id = _branch_id and status = 'awaiting_review' and sale_id is not null);
begin
  return query
  with sold as not materialized (
    select
      id, trading_date, payment_status = 'completed' as counts, total_amount as total,
      discount_amount + loyalty_discount_amount as reductions, is_historical_capture, is_sandbox
    from sales
    where branch_id = _branch_id and trading_date between _from and _to
      and order_status = 'completed' and not is_historical
  ), posted as (
    select sold.id, sum(credit - debit) filter (where account_id <> all (_vat)) as revenue,
      sum(credit - debit) filter (where account_id = any (_vat)) as vat
    from sold
    join journal_entries as entry on source_id = sold.id::text and source_module = 'pos_sale' and is_posted
    join journal_lines as line on journal_entry_id = entry.id and account_id = any (_accounts)
    group by 1
  ), goods as (
    select sold.id, sum(subtotal) as amount from sold join sale_items on sale_id = sold.id group by 1
  ), paid as (
    select
      sold.id,
      sum(amount) - case
        when bool_or(lower(payment_method) = 'voucher' and amount > 0) then internal.paid_without_voucher(sold.id) else 0
      end - case
        when bool_or(payment_method = 'wallet') then coalesce(internal.paid_without_wallet(sold.id), 0) else 0
      end as amount
    from sold join pos_payments on sale_id = sold.id group by 1
  ), compared as (
    select
      sold.id, trading_date, counts, is_sandbox, case when counts then total else 0 end as total,
      -- One that was captured by its total alone has nothing else.
      case when not counts then 0 when is_historical_capture and goods.id is null then total
        else coalesce(goods.amount, 0) - reductions end as goods,
      case when not counts then 0 when is_historical_capture and paid.id is null then total
        else coalesce(paid.amount, 0) end as paid,
      coalesce(revenue, 0) as revenue, coalesce(vat, 0) as vat
    from sold
    left join goods on goods.id = sold.id
    left join paid on paid.id = sold.id
    left join posted on posted.id = sold.id
  )
  select
    id, trading_date, total, goods, paid, revenue, vat, abs(goods - total) > 0.01, abs(paid - total) > 0.01,
    _book_id is not null and not is_sandbox and id <> all (_waiting) and abs(revenue + vat - total) > 0.01
  from compared;
end $$;

-- The line that stands for goods of which nobody knows any more.
create function internal.is_adjustment(_product_id uuid, _combo_id uuid, _name text) returns boolean
language sql immutable as $$
  select coalesce(_product_id, _combo_id) is null and _name is not distinct from 'Balance Audit Adjustment'
$$;

-- Managers, and who keeps the books without being one.
create function internal.check_auditor(_branch_id uuid) returns void language plpgsql stable as $$
begin
  if not access.is_server()
    and (_branch_id = any (access.branches('manager', '{manage_finance}'))) is not true then
    raise exception 'permission denied for the balances of this branch' using errcode = '42501';
  end if;
end $$;

-- Writes down who repaired what. The server has noted its caller itself.
create function internal.note_repair(_branch_id uuid, _action text, _sale_id text, _before jsonb, _after jsonb) returns void
language sql set search_path = public as $$
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
  select
    _action, 'sales', _sale_id, customer_id, id, case when not access.is_server() then access.caller() end, _before, _after
  from branches where id = _branch_id
$$;

create function internal.daily_balances(_branch_id uuid, _from date, _to date)
returns table (
  trading_date date, branch_id uuid, sales_total numeric, sales_count integer, items_total numeric,
  payments_total numeric, closure_total numeric, closure_count integer, has_closure boolean, ledger_revenue numeric,
  ledger_vat numeric, next_day_total numeric, missing_sales integer, unbanked text, sales_vs_items_ok boolean,
  sales_vs_payments_ok boolean, sales_vs_closure_ok boolean, closure_vs_ledger_ok boolean, overall_ok boolean,
  orphan_sale_ids uuid[]
)
language sql stable set search_path = public as $$
  with figures as (
    select
      trading_date, sum(goods) as goods, sum(paid) as paid, sum(revenue) as revenue, sum(vat) as vat,
      bool_or(differs_in_goods) as differ_in_goods, bool_or(differs_in_payments) as differ_in_payments,
      bool_or(differs_in_books) as differ_in_books
    from internal.sale_figures(_branch_id, _from, _to)
    group by 1
  ), sold as (
    select trading_date, total, sales_count from internal.sales_by_day(array[_branch_id], _from, _to)
  ), counted as (
    select trading_date, total from internal.sales_by_day(array[_branch_id], _from, _to, true)
  ), late as (
    select trading_date, array_agg(sales.id order by sales.created_at) as ids, sum(total_amount) as total
    from late_sales_reconciliation_queue as queue join sales on sales.id = sale_id
    where queue.branch_id = _branch_id and queue.status = 'awaiting_review' and trading_date between _from and _to
      and payment_status = 'completed'
    group by 1
  ), closures as (
    select * from day_end_closures
    where branch_id = _branch_id and trading_date between _from and _to and status <> 'reopened'
  ), tills as (
    -- Sales that a counted drawer holds and that are still on their way.
    select trading_date, sum(greatest(transaction_count - arrived, 0))::integer as missing
    from terminal_shift_closures as drawer
    cross join lateral (select count(*) as arrived from sales where cash_session_id = drawer.cash_session_id) as sales
    where branch_id = _branch_id and trading_date between _from and _to and cash_session_id is not null
    group by 1
  ), days as (
    select
      day::date as trading_date, coalesce(sold.total, 0) as total, coalesce(sold.sales_count, 0) as sales_count,
      goods, paid, revenue, vat, differ_in_goods, differ_in_payments, differ_in_books,
      closures.id is not null as is_closed, closures.total_revenue, closures.transaction_count,
      coalesce(late.ids, '{}') as late, coalesce(tills.missing, 0) as missing,
      coalesce(sold.total, 0) - coalesce(counted.total, 0) - coalesce(late.total, 0) as next_day,
      (select reason from internal.unposted_sources
       where closures.id is not null and source_module = 'cash_banking'
         and source_id = format('DAYEND-%s-%s', _branch_id, day::date)) as unbanked
    from generate_series(_from, _to, interval '1 day') as day
    left join figures on figures.trading_date = day
    left join sold on sold.trading_date = day
    left join counted on counted.trading_date = day
    left join late on late.trading_date = day
    left join closures on closures.trading_date = day
    left join tills on tills.trading_date = day
    where closures.id is not null or sold.sales_count > 0 or figures.differ_in_books or tills.missing > 0
  ), verdicts as (
    select
      day, differ_in_goods is not true as goods_ok, differ_in_payments is not true as payments_ok,
      differ_in_books is not true and unbanked is null as books_ok,
      missing = 0 and late = '{}' and case
        when is_closed then abs(total - next_day - total_revenue) <= 0.01
        -- A branch that closes its days owes a day end for each that is over.
        else trading_date >= internal.running_day(_branch_id)
          or not exists (
            select from day_end_closures where branch_id = _branch_id and trading_date < day.trading_date)
          or exists (
            select from day_end_closures
            where branch_id = _branch_id and status <> 'reopened' and day.trading_date = any (covered_dates))
          or internal.is_day_off(_branch_id, trading_date)
      end as closure_ok
    from days as day
  )
  select
    (day).trading_date, _branch_id, (day).total, (day).sales_count, coalesce((day).goods, 0), coalesce((day).paid, 0),
    coalesce((day).total_revenue, 0), coalesce((day).transaction_count, 0), (day).is_closed, coalesce((day).revenue, 0),
    coalesce((day).vat, 0), (day).next_day, (day).missing, (day).unbanked, goods_ok, payments_ok, closure_ok, books_ok,
    goods_ok and payments_ok and closure_ok and books_ok, (day).late
  from verdicts
  order by 1
$$;

create function reconcile_daily_balance(p_branch_id uuid, p_trading_date date)
returns table (
  trading_date date, branch_id uuid, sales_total numeric, sales_count integer, items_total numeric,
  payments_total numeric, closure_total numeric, closure_count integer, has_closure boolean, ledger_revenue numeric,
  ledger_vat numeric, next_day_total numeric, missing_sales integer, unbanked text, sales_vs_items_ok boolean,
  sales_vs_payments_ok boolean, sales_vs_closure_ok boolean, closure_vs_ledger_ok boolean, overall_ok boolean,
  orphan_sale_ids uuid[]
)
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.check_auditor(p_branch_id);
  -- "Infinity" is a date, and the day after it is the same: the days of such a range never end.
  if not isfinite(p_trading_date) then return; end if;
  return query select * from internal.daily_balances(p_branch_id, p_trading_date, p_trading_date);
end $$;

create function reconcile_daily_balance_range(p_branch_id uuid, p_days integer)
returns table (
  trading_date date, branch_id uuid, sales_total numeric, sales_count integer, items_total numeric,
  payments_total numeric, closure_total numeric, closure_count integer, has_closure boolean, ledger_revenue numeric,
  ledger_vat numeric, next_day_total numeric, missing_sales integer, unbanked text, sales_vs_items_ok boolean,
  sales_vs_payments_ok boolean, sales_vs_closure_ok boolean, closure_vs_ledger_ok boolean, overall_ok boolean,
  orphan_sale_ids uuid[]
)
language plpgsql stable security definer set search_path = public as $$
declare
  _today constant date := internal.day_of(now());
begin
  perform internal.check_auditor(p_branch_id);
  -- The page offers 90 days at most.
  return query select * from internal.daily_balances(p_branch_id, _today - least(p_days, 90) + 1, _today);
end $$;

-- The sales that put a day at fault, with all that is known of each.
create function balance_issues(p_branch_id uuid, p_trading_date date)
returns table (
  id uuid, order_number text, sold_at timestamptz, payment_status text, amount numeric, total numeric, goods numeric,
  paid numeric, posted numeric, differs_in_goods boolean, differs_in_payments boolean, differs_in_books boolean,
  is_late boolean, voided_since boolean, reason text
)
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.check_auditor(p_branch_id);
  return query
  select
    sales.id, sales.order_number, sales.created_at, sales.payment_status, total_amount, figures.total, figures.goods,
    figures.paid, revenue + vat, figures.differs_in_goods, figures.differs_in_payments, figures.differs_in_books,
    late, voided, unposted.reason
  from internal.sale_figures(p_branch_id, p_trading_date, p_trading_date) as figures
  join sales on sales.id = figures.sale_id
  left join internal.unposted_sources as unposted on source_module = 'pos_sale' and source_id = sales.id::text
  cross join lateral (
    select
      exists (
        select from late_sales_reconciliation_queue where sale_id = sales.id and status = 'awaiting_review') as late,
      sales.payment_status = 'voided' and exists (
        select from day_end_closures as closure
        where closure.branch_id = p_branch_id and trading_date = p_trading_date and status <> 'reopened'
          and sales.created_at <= closed_at and sales.updated_at > closed_at) as voided
  ) as since
  where figures.differs_in_goods or figures.differs_in_payments or figures.differs_in_books or late or voided
  order by sales.created_at, sales.id;
end $$;

-- Makes the lines of a day's sales come to what was charged: worked out anew where that is enough, else with a line for
-- the rest. What was paid decides, so a sale whose payments differ too is left to a person. With `p_preview` it says what
-- it would do. Asked again it finds nothing.
create function auto_fix_sales_vs_items(p_branch_id uuid, p_trading_date date, p_preview boolean default false)
returns table (sale_id uuid, order_number text, total numeric, goods numeric, added numeric)
language plpgsql security definer set search_path = public as $$
#variable_conflict use_column
declare
  _sale sales;
  _before jsonb;
  _due numeric;
  _stored numeric;
  _known numeric;
  _anew numeric;
begin
  perform internal.check_auditor(p_branch_id);
  for sale_id in
    select sales.id
    from internal.sale_figures(p_branch_id, p_trading_date, p_trading_date) as figures
    join sales on sales.id = figures.sale_id
    where differs_in_goods and not differs_in_payments
    order by sales.created_at, sales.id
  loop
    select * into _sale from sales where sales.id = auto_fix_sales_vs_items.sale_id for no key update;
    _due := _sale.total_amount + _sale.discount_amount + _sale.loyalty_discount_amount;
    select
      jsonb_agg(to_jsonb(item) order by created_at), coalesce(sum(subtotal), 0),
      coalesce(sum(subtotal) filter (where not is_adjustment), 0),
      sum(round(quantity * unit_price, 2)) filter (where not is_adjustment)
    into _before, _stored, _known, _anew
    from sale_items as item
    cross join internal.is_adjustment(product_id, combo_id, product_name) as is_adjustment
    where item.sale_id = _sale.id;
    -- Whoever held the sale meanwhile may have put it right.
    continue when abs(_stored - _due) <= 0.01;
    order_number := _sale.order_number;
    total := _sale.total_amount;
    goods := _stored - (_due - total);
    added := case when abs(_anew - _due) <= 0.01 then 0 else _due - _known end;
    if not p_preview then
      delete from sale_items as item
      where item.sale_id = _sale.id and internal.is_adjustment(product_id, combo_id, product_name);
      if added = 0 then
        update sale_items as item set subtotal = round(quantity * unit_price, 2) where item.sale_id = _sale.id;
      else
        insert into sale_items (sale_id, product_name, quantity, unit_price, subtotal)
        values (_sale.id, 'Balance Audit Adjustment', 1, added, added);
      end if;
      perform internal.try_to_post_sale(_sale.id);
      perform internal.note_repair(
        p_branch_id, 'balance_audit_lines_fixed', _sale.id::text, jsonb_build_object('sale_items', _before),
        jsonb_build_object('order_number', order_number, 'total_amount', total, 'added', added));
    end if;
    return next;
  end loop;
end $$;

-- Adds what the payments of a day's sales lack, by the one way in which each was paid. Where there were several, or money
-- is counted elsewhere too, only a person knows. With `p_preview` it says what it would do. Asked again it finds nothing.
create function auto_fix_sales_vs_payments(p_branch_id uuid, p_trading_date date, p_preview boolean default false)
returns table (sale_id uuid, order_number text, payment_method text, added numeric)
language plpgsql security definer set search_path = public as $$
#variable_conflict use_column
declare
  _sale sales;
begin
  perform internal.check_auditor(p_branch_id);
  for sale_id in
    select sales.id
    from internal.sale_figures(p_branch_id, p_trading_date, p_trading_date) as figures
    join sales on sales.id = figures.sale_id
    -- Where lines contradict the total, it may be the total that is wrong.
    where differs_in_payments
      and (not differs_in_goods or not exists (select from sale_items as item where item.sale_id = sales.id))
    order by sales.created_at, sales.id
  loop
    select * into _sale from sales where sales.id = auto_fix_sales_vs_payments.sale_id for no key update;
    payment_method := lower(_sale.payment_method);
    continue when (payment_method = any ('{cash,card,eft}')) is not true or exists (
      select from pos_payments as payment
      where payment.sale_id = _sale.id and lower(payment.payment_method) is distinct from lower(_sale.payment_method));
    select _sale.total_amount - coalesce(sum(amount), 0) into added from pos_payments as payment where payment.sale_id = _sale.id;
    -- Money that is there beyond the total was taken from somebody.
    continue when abs(added) <= 0.01 or sign(added) <> sign(_sale.total_amount);
    order_number := _sale.order_number;
    if not p_preview then
      insert into pos_payments (sale_id, payment_method, amount, created_at)
      values (_sale.id, payment_method, added, _sale.created_at);
      perform internal.try_to_post_sale(_sale.id);
      perform internal.note_repair(
        p_branch_id, 'balance_audit_payment_added', _sale.id::text, null,
        jsonb_build_object('order_number', order_number, 'payment_method', payment_method, 'amount', added));
    end if;
    return next;
  end loop;
end $$;

-- Says how the money of a sale was taken of which its payments know nothing, or too much. A voucher or a wallet that was named
-- and never touched gives way to it. Returns what was added.
create function correct_sale_payments(p_sale_id uuid, p_method text) returns numeric
language plpgsql security definer set search_path = public as $$
declare
  _sale sales;
  _before jsonb;
  _added numeric;
begin
  select * into _sale from sales where id = p_sale_id for no key update;
  perform internal.check_auditor(_sale.branch_id);
  if (p_method = any ('{cash,card,eft}')) is not true or _sale.payment_status <> 'completed' then
    raise exception 'Only the payment of a paid sale can be corrected, by cash, card or EFT' using errcode = 'P0001';
  end if;
  select jsonb_agg(to_jsonb(payment)) into _before from pos_payments as payment where sale_id = p_sale_id;
  update pos_payments set payment_method = p_method, tendered = null
  where sale_id = p_sale_id and amount > 0 and (
    lower(payment_method) = 'voucher' and amount = internal.paid_without_voucher(p_sale_id)
    or payment_method = 'wallet' and amount = internal.paid_without_wallet(p_sale_id));
  select total - paid into _added from internal.sale_figures(_sale.branch_id, _sale.trading_date, _sale.trading_date)
  where sale_id = p_sale_id;
  if abs(_added) > 0.01 then
    insert into pos_payments (sale_id, payment_method, amount, created_at)
    values (p_sale_id, p_method, _added, _sale.created_at);
  end if;
  update sales set payment_method = (
    select case when count(distinct payment_method) > 1 then 'split' else min(payment_method) end
    from pos_payments where sale_id = p_sale_id)
  where id = p_sale_id;
  perform internal.try_to_post_sale(p_sale_id);
  perform internal.note_repair(
    _sale.branch_id, 'balance_audit_payment_corrected', p_sale_id::text, jsonb_build_object('pos_payments', _before),
    jsonb_build_object('order_number', _sale.order_number, 'payment_method', p_method, 'amount', _added));
  return _added;
end $$;

-- Posts what the books lack of these days, sales and deposits, and corrects what they hold otherwise. Each journal is
-- written whole or not at all, and what can't be posted stays named with its reason.
create function repost_missing_sales_to_gl(_branch_id uuid, _from_date date, _to_date date)
returns table (sale_id uuid, status text)
language plpgsql security definer set search_path = public as $$
#variable_conflict use_column
declare
  _closure day_end_closures;
  _source text;
begin
  perform internal.check_auditor(_branch_id);
  for sale_id in
    select figures.sale_id from internal.sale_figures(_branch_id, _from_date, _to_date) as figures
    where differs_in_books order by trading_date, figures.sale_id
  loop
    perform internal.try_to_post_sale(sale_id);
    _source := sale_id::text;
    status := coalesce(
      (select 'error: ' || reason from internal.unposted_sources where source_module = 'pos_sale' and source_id = _source), 'posted');
    if status = 'posted' then
      perform internal.note_repair(_branch_id, 'balance_audit_reposted', _source, null, null);
    end if;
    return next;
  end loop;
  sale_id := null;
  for _closure in
    select closure.* from day_end_closures as closure
    join internal.unposted_sources on source_module = 'cash_banking'
      and source_id = format('DAYEND-%s-%s', closure.branch_id, trading_date)
    where branch_id = _branch_id and trading_date between _from_date and _to_date and closure.status <> 'reopened'
    order by trading_date
  loop
    perform internal.bank_day_end(_closure);
    _source := format('DAYEND-%s-%s', _closure.branch_id, _closure.trading_date);
    status := coalesce(
      (select 'error: ' || reason from internal.unposted_sources where source_module = 'cash_banking' and source_id = _source),
      'posted');
    if status = 'posted' then
      perform internal.note_repair(_branch_id, 'balance_audit_reposted', _source, null, null);
    end if;
    return next;
  end loop;
end $$;

-- Has a day end count the sales as they are now, where one was voided or changed since. Its cash stays as it was counted.
create function amend_day_end(p_branch_id uuid, p_trading_date date) returns void
language plpgsql security definer set search_path = public as $$
declare
  _before day_end_closures;
  _after day_end_closures;
begin
  perform internal.check_auditor(p_branch_id);
  perform internal.lock_day_end(p_branch_id);
  select * into _before from day_end_closures
  where branch_id = p_branch_id and trading_date = p_trading_date and status <> 'reopened';
  if not found then
    raise exception 'This day is not closed' using errcode = 'P0001';
  end if;
  _after := internal.sum_day_end(_before.id);
  if (_after.total_revenue, _after.transaction_count) = (_before.total_revenue, _before.transaction_count) then return; end if;
  update day_end_closures set status = 'amended' where id = _before.id;
  insert into day_end_audit_log (branch_id, trading_date, action, performed_by, performed_by_name, notes, metadata)
  select
    p_branch_id, p_trading_date, 'amended', id, full_name, 'Sales were changed after the close', to_jsonb(_before)
  from (select case when not access.is_server() then access.caller() end as id) as caller left join profiles using (id);
end $$;

-- Completed sales of the last year whose goods nobody knows, the newest first.
create function sales_without_items(p_branch_id uuid)
returns table (
  id uuid, order_number text, total_amount numeric, payment_method text, created_at timestamptz,
  is_historical_capture boolean, client_sale_id text, terminal_id uuid, is_adjusted boolean
)
language plpgsql stable security definer set search_path = public set jit = off as $$
#variable_conflict use_column
begin
  perform internal.check_auditor(p_branch_id);
  return query
  select
    id, order_number, total_amount, payment_method, created_at, is_historical_capture, client_sale_id, terminal_id,
    exists (select from sale_items where sale_id = sales.id)
  from sales
  where branch_id = p_branch_id and trading_date > internal.day_of(now()) - 366
    and payment_status = 'completed' and order_status = 'completed' and not is_historical
    and not exists (
      select from sale_items
      where sale_id = sales.id and not internal.is_adjustment(product_id, combo_id, product_name))
  order by created_at desc, id
  limit 2000;
end $$;

-- Gives a sale the lines that its till still knows, in place of the one that stood for them. They have to come to what was
-- charged. Stock and books follow. Returns how many there are.
create function reattach_sale_items(p_sale_id uuid, p_items jsonb) returns integer
language plpgsql security definer set search_path = public as $$
declare
  _sale sales;
  _goods numeric;
  _count integer;
begin
  select * into _sale from sales where id = p_sale_id for no key update;
  perform internal.check_auditor(_sale.branch_id);
  if exists (
    select from sale_items
    where sale_id = p_sale_id and not internal.is_adjustment(product_id, combo_id, product_name)
  ) then
    raise exception 'This sale has its lines again. Nothing was changed.' using errcode = 'P0001';
  end if;
  delete from sale_items where sale_id = p_sale_id;
  insert into sale_items (id, sale_id, product_id, combo_id, product_name, quantity, unit_price, subtotal, created_at)
  select
    coalesce(line.id, gen_random_uuid()), p_sale_id, line.product_id, line.combo_id, line.product_name, amount,
    coalesce(line.unit_price, 0), coalesce(nullif(line.subtotal, 0), round(coalesce(line.unit_price, 0) * amount, 2)),
    _sale.created_at + place * interval '1 microsecond'
  from jsonb_array_elements(p_items) with ordinality as given(item, place)
  cross join jsonb_populate_record(null::sale_items, item) as line
  cross join coalesce(nullif(line.quantity, 0), 1) as amount;
  get diagnostics _count = row_count;
  select sum(subtotal) - _sale.discount_amount - _sale.loyalty_discount_amount into _goods
  from sale_items where sale_id = p_sale_id;
  if _goods is null or abs(_goods - _sale.total_amount) > 0.01 then
    raise exception 'The lines on this device come to R%, and the sale to R%. Nothing was changed.',
      coalesce(_goods, 0), _sale.total_amount using errcode = 'P0001';
  end if;
  perform internal.try_to_post_sale(p_sale_id);
  perform internal.note_repair(
    _sale.branch_id, 'sale_lines_reattached', p_sale_id::text, null, jsonb_build_object('sale_items', p_items));
  return _count;
end $$;

-- Says that a sale is known by its total alone. A line that stood for its goods is no longer needed.
create function reclassify_sale_as_hdc(p_sale_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  _sale sales;
begin
  select * into _sale from sales where id = p_sale_id for no key update;
  perform internal.check_auditor(_sale.branch_id);
  if _sale.is_historical_capture then return; end if;
  if exists (
    select from sale_items
    where sale_id = p_sale_id and not internal.is_adjustment(product_id, combo_id, product_name)
  ) then
    raise exception 'This sale has its lines again. Nothing was changed.' using errcode = 'P0001';
  end if;
  delete from sale_items where sale_id = p_sale_id;
  update sales set
    is_historical_capture = true,
    notes = concat_ws(' | ', nullif(notes, ''), format(
      '[Reclassified as HDC via admin repair on %s]', to_char(now() at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS"Z"')))
  where id = p_sale_id;
  perform internal.note_repair(
    _sale.branch_id, 'sale_reclassified', p_sale_id::text, jsonb_build_object('notes', _sale.notes), null);
end $$;

revoke execute on function
  reconcile_daily_balance(uuid, date), reconcile_daily_balance_range(uuid, integer), balance_issues(uuid, date),
  auto_fix_sales_vs_items(uuid, date, boolean), auto_fix_sales_vs_payments(uuid, date, boolean),
  correct_sale_payments(uuid, text), repost_missing_sales_to_gl(uuid, date, date), sales_without_items(uuid),
  amend_day_end(uuid, date), reattach_sale_items(uuid, jsonb), reclassify_sale_as_hdc(uuid)
from public, anon;
