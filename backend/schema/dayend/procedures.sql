-- Sales follow the calendar, cash follows the drawer. A sale belongs to the day on which it was paid; cash belongs to
-- the shift whose drawer took it, and that to the day that was chosen at its float.

-- The day of a shift that begins. After midnight a bar goes on with the day before. One that is further back than screens
-- show would never be closed, and its cash never be banked.
create function internal.day_of_new_shift(_chosen date, _opened_at timestamptz) returns date
language sql immutable as $$
  select case
    when _chosen between internal.day_of(_opened_at) - 6 and internal.day_of(_opened_at) then _chosen
    else internal.day_of(_opened_at)
  end
$$;

create function internal.day_of_shift(_shift cash_register_sessions) returns date language sql immutable as $$
  select coalesce(_shift.trading_date, internal.day_of(_shift.opened_at))
$$;

-- What a closed day was counted without: late sales that nobody has looked at, and those rung after the close, which the
-- next day end takes.
create function internal.uncounted_sales(_branch_ids uuid[], _from date, _to date) returns uuid[]
language sql stable set search_path = public as $$
  select array(
    select sale_id from late_sales_reconciliation_queue
    where branch_id = any (_branch_ids) and status = 'awaiting_review' and sale_id is not null
    union all
    select sales.id
    from day_end_closures as closure
    join sales on sales.branch_id = closure.branch_id and sales.trading_date = closure.trading_date
      and sales.created_at > closure.closed_at
      and sales.created_at < internal.start_of(closure.trading_date + 1)
    where closure.branch_id = any (_branch_ids) and closure.trading_date between _from and _to
      and closure.status <> 'reopened' and effective_trading_date is null
      -- A day that was closed after a later one has nobody to leave them to.
      and not exists (
        select from day_end_closures as next
        where next.branch_id = closure.branch_id and next.trading_date > closure.trading_date
          and next.status <> 'reopened'))
$$;

-- What was sold on each day, in one place for day ends, audit, reports and command centres. "As closed" leaves out what
-- a closed day was counted without. `sales_count` are all receipts, `orders` those that sell something: averages go by
-- them. In plpgsql, because Postgres shares out no work of an sql function among its
-- processes.
create function internal.sales_by_day(_branch_ids uuid[], _from date, _to date, _as_closed boolean default false)
returns table (
  branch_id uuid, trading_date date, sales_count integer, total numeric, vat numeric, discount numeric, tips numeric,
  card_tips numeric, loyalty_earned numeric, loyalty_redeemed numeric, loyalty_discount numeric, loyalty_sales integer,
  cash numeric, card numeric, eft numeric, voucher numeric, account numeric, wallet numeric, other numeric,
  cash_count integer, card_count integer, wallet_count integer, other_count integer, orders integer
)
language plpgsql stable set search_path = public as $$
#variable_conflict use_column
declare
  _uncounted uuid[] := '{}';
begin
  if _as_closed then
    _uncounted := internal.uncounted_sales(_branch_ids, _from, _to);
  end if;
  return query
  with sold as not materialized (
    select
      id, branch_id, trading_date, total_amount, tax_amount, discount_amount, tip_amount, loyalty_points_earned,
      loyalty_points_redeemed, loyalty_discount_amount, lower(payment_method) as method
    from sales
    where branch_id = any (_branch_ids)
      and trading_date between _from and _to
      and payment_status = 'completed'
      and order_status = 'completed'
      and not is_historical
      and internal.counts_among(is_sandbox, _branch_ids)
      and id <> all (_uncounted)
  -- A busy month of a company is a million sales, and a few hundred of these.
  ), methods as materialized (
    select
      branch_id, trading_date, method, count(*) as sales, sum(total_amount) as total, sum(tax_amount) as vat,
      sum(discount_amount) as discount, sum(tip_amount) as tips, sum(loyalty_points_earned) as earned,
      sum(loyalty_points_redeemed) as redeemed, sum(loyalty_discount_amount) as loyalty_discount,
      count(*) filter (where loyalty_discount_amount > 0) as loyalty_sales
    from sold
    group by 1, 2, 3
  ), paid as (
    select branch_id, trading_date, internal.tender_of(method) as tender, sales, total as amount, tips
    from methods where method is distinct from 'split'
    union all
    select
      sold.branch_id, sold.trading_date, internal.tender_of(part.payment_method), count(distinct sold.id),
      sum(part.amount), coalesce(sum(part.tip_amount), 0)
    from sold join pos_payments as part on part.sale_id = sold.id
    where method = 'split'
    group by 1, 2, 3
  ), tenders as (
    select
      branch_id, trading_date,
      coalesce(sum(amount) filter (where tender = 'cash'), 0) as cash,
      coalesce(sum(amount) filter (where tender = 'card'), 0) as card,
      coalesce(sum(tips) filter (where tender = 'card'), 0) as card_tips,
      coalesce(sum(amount) filter (where tender = 'eft'), 0) as eft,
      coalesce(sum(amount) filter (where tender = 'voucher'), 0) as voucher,
      coalesce(sum(amount) filter (where tender = 'account'), 0) as account,
      coalesce(sum(amount) filter (where tender = 'wallet'), 0) as wallet,
      coalesce(sum(amount) filter (where tender = 'other'), 0) as other,
      coalesce(sum(sales) filter (where tender = 'cash'), 0)::integer as cash_count,
      coalesce(sum(sales) filter (where tender = 'card'), 0)::integer as card_count,
      coalesce(sum(sales) filter (where tender = 'wallet'), 0)::integer as wallet_count,
      coalesce(sum(sales) filter (where tender not in ('cash', 'card', 'wallet')), 0)::integer as other_count
    from paid
    group by 1, 2
  ), days as (
    select
      branch_id, trading_date, sum(sales)::integer as sales_count, sum(total) as total, sum(vat) as vat,
      sum(discount) as discount, sum(tips) as tips,
      sum(earned) as loyalty_earned, sum(redeemed) as loyalty_redeemed, sum(loyalty_discount) as loyalty_discount,
      sum(loyalty_sales)::integer as loyalty_sales
    from methods
    group by 1, 2
  ), credits as (
    select branch_id, trading_date, count(*) as number from internal.credits(_branch_ids, _from, _to)
    where id <> all (_uncounted) group by 1, 2
  )
  select
    branch_id, trading_date, sales_count, total, vat, discount, tips, coalesce(card_tips, 0), loyalty_earned, loyalty_redeemed,
    loyalty_discount, loyalty_sales, cash, card, eft, voucher, account, wallet, other, cash_count, card_count, wallet_count,
    other_count, (sales_count - coalesce(credits.number, 0))::integer
  from days left join tenders using (branch_id, trading_date) left join credits using (branch_id, trading_date);
end $$;

create function sales_by_day(_branch_ids uuid[], _from date, _to date, _as_closed boolean default false)
returns table (
  branch_id uuid, trading_date date, sales_count integer, total numeric, vat numeric, discount numeric, tips numeric,
  card_tips numeric, loyalty_earned numeric, loyalty_redeemed numeric, loyalty_discount numeric, loyalty_sales integer,
  cash numeric, card numeric, eft numeric, voucher numeric, account numeric, wallet numeric, other numeric,
  cash_count integer, card_count integer, wallet_count integer, other_count integer, orders integer
)
language plpgsql stable security definer set search_path = public as $$
begin
  -- Asked for each branch, a long list would keep the tills waiting before it is refused.
  if (access.is_server() or _branch_ids <@ access.branches('manager')) is not true then
    raise exception 'permission denied for the sales of these branches' using errcode = '42501';
  end if;
  return query select * from internal.sales_by_day(_branch_ids, _from, _to, _as_closed);
end $$;

-- How a closed day was paid, by the names that tills give it. The sums of the day end have Yoco and Zapper among "other".
create function payments_of_day(_branch_id uuid, _trading_date date) returns table (method text, amount numeric)
language plpgsql stable security definer set search_path = public as $$
begin
  if not access.serves(_branch_id, 'manager') then
    raise exception 'permission denied for the sales of this branch' using errcode = '42501';
  end if;
  return query
  select lower(coalesce(part.payment_method, sale.payment_method, 'unknown')), sum(coalesce(part.amount, sale.total_amount))
  from sales as sale
  left join pos_payments as part on part.sale_id = sale.id and lower(sale.payment_method) = 'split'
  where branch_id = _branch_id and trading_date = _trading_date
    and payment_status = 'completed' and order_status = 'completed' and not is_historical
    and sale.id <> all (internal.uncounted_sales(array[_branch_id], _trading_date, _trading_date))
  group by 1;
end $$;

-- The day that a branch is trading on: that of its last shift until somebody has closed it, also after midnight.
create function internal.running_day(_branch_id uuid) returns date
language sql stable set search_path = public as $$
  select coalesce(
    (
      select last.day
      from (
        select max(internal.day_of_shift(shift)) as day from cash_register_sessions as shift
        -- A shift that nobody closed in a week is nobody's.
        where branch_id = _branch_id and terminal_id is not null and opened_at > now() - interval '7 days'
      ) as last
      where last.day < internal.day_of(now()) and not exists (
        select from day_end_closures
        where branch_id = _branch_id and status <> 'reopened' and (trading_date = last.day or last.day = any (covered_dates)))
    ),
    internal.day_of(now()))
$$;

create function running_day(_branch_id uuid) returns date
language plpgsql stable security definer set search_path = public as $$
begin
  if not access.serves(_branch_id) then
    raise exception 'permission denied for the days of this branch' using errcode = '42501';
  end if;
  return internal.running_day(_branch_id);
end $$;

-- The first day that no day end has closed yet, from today on.
create function internal.open_day(_branch_id uuid) returns date
language sql stable set search_path = public as $$
  select greatest(internal.day_of(now()), max(trading_date) + 1) from day_end_closures
  where branch_id = _branch_id and status <> 'reopened' and trading_date >= internal.day_of(now())
$$;

-- Whether a branch was closed on a day, as its schedule says, and nobody has opened it or a drawer for it. What was sold on such a
-- day belongs to the evening before, and nobody owes a day end for it.
create function internal.is_day_off(_branch_id uuid, _day date) returns boolean
language sql stable set search_path = public as $$
  select exists (
    select from branch_trading_schedules as schedule
    where schedule.branch_id = _branch_id and not internal.trades_on(schedule, _day)
      and not exists (
        select from trading_day_overrides as opened where opened.branch_id = _branch_id and opened.trading_date = _day)
      and not exists (
        select from cash_register_sessions as shift
        where shift.branch_id = _branch_id and terminal_id is not null and internal.day_of_shift(shift) = _day
          and opened_at between internal.start_of(_day) and internal.start_of(_day + 8)))
$$;

-- Files under a day what its day end counts beside the day's own sales: those rung after the close of the last closed
-- day, those of the nights that went on into days off since, and those of missed days that are closed together with it.
-- Repeated it moves nothing, and what was captured for a past day carries that day for good.
create function internal.file_sales(_branch_id uuid, _trading_date date, _covered date[] default null) returns integer
language plpgsql set search_path = public as $$
declare
  _last day_end_closures;
  _filed integer;
begin
  select * into _last from day_end_closures
  where branch_id = _branch_id and status <> 'reopened' and trading_date <> _trading_date
  order by trading_date desc limit 1;
  -- A later day that was closed first has them already.
  if _last.trading_date > _trading_date then _last := null; end if;
  _covered := _covered || array(
    select day::date
    from generate_series(greatest(_last.trading_date + 1, _trading_date - 7), _trading_date - 1, interval '1 day') as day
    where internal.is_day_off(_branch_id, day::date));
  update sales set trading_date = _trading_date
  where branch_id = _branch_id
    and trading_date = any (_covered || _last.trading_date)
    and trading_date <> _trading_date
    and effective_trading_date is null
    and not is_historical
    and (trading_date = any (_covered)
      or created_at > _last.closed_at and internal.day_of(created_at) = _last.trading_date);
  get diagnostics _filed = row_count;
  return _filed;
end $$;

-- The day for which a screen shows what goes on. A night's trade goes on past midnight, but in the morning a day that
-- nobody has closed is a missed one.
create function internal.day_under_way(_branch_id uuid) returns date
language sql stable set search_path = public as $$
  select case
    when (now() at time zone interval '2 hours')::time < '05:00' then internal.running_day(_branch_id)
    else internal.day_of(now())
  end
$$;

-- How the last days of a branch have ended, or those of all branches of a company where the caller works: one row for
-- each, for a company has more days of branches than a reply has rows.
create function day_end_status(_days integer, _customer_id uuid default null, _branch_id uuid default null)
returns table (
  branch_id uuid, branch_name text, today date, terminals integer, is_manager boolean, late_sales integer, days jsonb
)
language plpgsql stable security definer set search_path = public as $$
#variable_conflict use_column
declare
  _managed constant uuid[] := access.branches('manager');
  _branches constant uuid[] := array(
    select id from branches
    where id = any (access.branches())
      and (id = _branch_id or _branch_id is null and customer_id = _customer_id and is_active and internal.counts_in_figures(branches)));
  -- A month is the longest that screens show, and each day more takes its time.
  _shown constant integer := least(greatest(_days, 1), 31);
  _until constant date := internal.day_of(now());
  -- A day that goes on past midnight has as many behind it.
  _from constant date := _until - _shown;
begin
  if access.caller() is null then
    raise exception 'permission denied for the days of branches' using errcode = '42501';
  end if;
  return query
  with sold as (
    select * from internal.sales_by_day(_branches, _from, _until, true)
  ), closed as (
    select distinct on (closure.branch_id, day) closure.branch_id, day, closure.id, trading_date, status, closed_at
    from day_end_closures as closure
    cross join lateral unnest(trading_date || coalesce(covered_dates, '{}')) as day
    where closure.branch_id = any (_branches) and trading_date >= _from and status <> 'reopened'
    order by closure.branch_id, day, trading_date = day desc
  ), shifts as (
    select branch_id, trading_date, count(distinct coalesce(terminal_id, id)) as number
    from terminal_shift_closures
    where branch_id = any (_branches) and trading_date between _from and _until
    group by 1, 2
  ), late as (
    select branch_id, count(*) as number from late_sales_reconciliation_queue
    where branch_id = any (_branches) and status = 'awaiting_review' group by 1
  ), tills as (
    select branch_id, count(*) as number from terminals
    where branch_id = any (_branches) and is_active and internal.terminal_kind(terminals) = 'pos' group by 1
  ), branch as (
    select id, name, internal.day_under_way(id) as today from branches where id = any (_branches)
  )
  select
    branch.id, branch.name, branch.today, coalesce(tills.number, 0)::integer, branch.id = any (_managed),
    case when branch.id = any (_managed) then coalesce(late.number, 0)::integer end,
    (
      select jsonb_agg(jsonb_build_object(
        'trading_date', date, 'sales_count', coalesce(sold.sales_count, 0), 'sales_total', coalesce(sold.total, 0),
        'shifts', coalesce(shifts.number, 0),
        'closure', case when closed.id is not null then jsonb_build_object(
          'id', closed.id, 'trading_date', closed.trading_date, 'status', closed.status, 'closed_at', closed.closed_at)
        end,
        'is_day_off', closed.id is null and sold.sales_count > 0 and internal.is_day_off(branch.id, date)) order by date desc)
      from (select day::date as date from generate_series(
        branch.today - _shown + 1, branch.today, interval '1 day') as day) as dates
      left join sold on sold.branch_id = branch.id and sold.trading_date = date
      left join closed on closed.branch_id = branch.id and closed.day = date
      left join shifts on shifts.branch_id = branch.id and shifts.trading_date = date)
  from branch left join tills on tills.branch_id = branch.id left join late on late.branch_id = branch.id
  order by branch.name, branch.id;
end $$;

-- What a branch has done today, and what must be cleared before its day can end.
create function branch_today(_branch_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _today constant date := internal.day_under_way(_branch_id);
begin
  if not access.serves(_branch_id) then
    raise exception 'permission denied for this branch' using errcode = '42501';
  end if;
  return jsonb_build_object(
    'trading_date', _today,
    'is_manager', access.serves(_branch_id, 'manager'),
    'blockers', internal.day_end_blockers(_branch_id, _today),
    'sales', (
      select jsonb_build_object('count', orders, 'total', total, 'cash', cash, 'card', card)
      from internal.sales_by_day(array[_branch_id], _today, _today)),
    -- By them the sales above differ from what the closed day shows.
    'uncounted', (
      select coalesce(jsonb_agg(uncounted order by uncounted.is_late), '[]')
      from (
        select
          late.id is not null as is_late, count(*) as number, sum(total_amount) as total,
          min(sales.created_at) as since, (array_agg(order_number order by sales.created_at))[1] as order_number
        from sales left join late_sales_reconciliation_queue as late on sale_id = sales.id and late.status = 'awaiting_review'
        where sales.id = any (internal.uncounted_sales(array[_branch_id], _today, _today))
          and trading_date = _today and payment_status = 'completed' and sales.order_status = 'completed' and not is_historical
        group by 1) as uncounted),
    'platforms', (
      select coalesce(jsonb_object_agg(platform, sums), '{}')
      from (
        select platform, jsonb_build_object(
          'orders', count(*), 'gross', coalesce(sum(order_total), 0), 'commission', coalesce(sum(platform_commission), 0)) as sums
        from platform_orders
        where branch_id = _branch_id and status not in ('cancelled', 'denied')
          and created_at >= internal.start_of(_today)
        group by platform) as orders));
end $$;

-- Puts sales back into the day in which they were rung, for a day end that will be made anew.
create function internal.release_sales_of_trading_day(_branch_id uuid, _trading_date date) returns void
language sql set search_path = public as $$
  update sales set trading_date = internal.day_of(created_at)
  where branch_id = _branch_id
    and trading_date = _trading_date
    and trading_date <> internal.day_of(created_at)
    and effective_trading_date is null
    and not is_historical
    -- Where a manager has put it, it stays.
    and not exists (
      select from late_sales_reconciliation_queue where sale_id = sales.id and status in ('amended', 'rolled_forward'))
$$;

-- The counted drawers that a day end banks: those of its own day, and those that were counted after theirs was closed.
create function internal.drawers_to_bank(_branch_id uuid, _trading_date date, _covered date[] default null)
returns setof terminal_shift_closures
language sql stable set search_path = public as $$
  select drawer.*
  from terminal_shift_closures as drawer
  left join day_end_closures as own
    on own.branch_id = drawer.branch_id and own.status <> 'reopened'
    and (own.trading_date = drawer.trading_date or drawer.trading_date = any (own.covered_dates))
  where drawer.branch_id = _branch_id
    and drawer.day_end_id is null
    and drawer.closure_status is distinct from 'skipped_offline'
    and (drawer.trading_date = _trading_date or drawer.trading_date = any (_covered)
      or drawer.trading_date < _trading_date and drawer.created_at >= own.created_at)
$$;

-- Tells managers where a till has counted against another sum than its own sales come to. Day end and bank go by what the
-- till expects, so cash that it leaves out is missed nowhere.
create function internal.check_expected_cash(_drawer_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _drawer terminal_shift_closures;
  _sold record;
  _due numeric;
begin
  select * into _drawer from terminal_shift_closures where id = _drawer_id;
  select
    count(distinct sales.id) filter (where payment_status = 'completed') as number,
    coalesce(sum(part.amount) filter (where internal.tender_of(part.payment_method) = 'cash'), 0) as cash
  into _sold
  from sales left join pos_payments as part on part.sale_id = sales.id
  where cash_session_id = _drawer.cash_session_id
    and (payment_status = 'completed' or payment_status = 'voided' and offline_sync_status = 'discarded');
  -- The others are still on their way.
  if _sold.number < _drawer.transaction_count then return; end if;
  select
    opening_balance + _sold.cash - (
      select coalesce(sum(amount), 0) from drawer_payouts
      where terminal_id = _drawer.terminal_id and trading_date = _drawer.trading_date
    ) + (
      select coalesce(sum(drawer_payouts_total), 0) from terminal_shift_closures
      where terminal_id = _drawer.terminal_id and trading_date = _drawer.trading_date and id <> _drawer.id)
  into _due
  from cash_register_sessions where id = _drawer.cash_session_id;
  if abs(_due - _drawer.cash_expected) > 0.01 then
    perform internal.note_risk(
      _drawer.tenant_id, _drawer.branch_id, 'other_cash_expected', 'terminal', _drawer.closed_by,
      _drawer.cash_expected - _due,
      format('%s expected R%s in its drawer, by its sales it is R%s', _drawer.terminal_label, _drawer.cash_expected, _due),
      _drawer.closed_at);
  end if;
end $$;

-- Puts another amount in the place of what a till has counted. Its notes and coins stay as they were counted.
create function internal.correct_count(_drawer_id uuid, _cash numeric, _reason text, _manager_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _before terminal_shift_closures;
  _change text;
begin
  select * into _before from terminal_shift_closures where id = _drawer_id for no key update;
  _change := format('R%s → R%s: %s', _before.cash_counted, _cash::numeric(12, 2), _reason);
  update terminal_shift_closures set
    cash_counted = _cash, cash_variance = _cash - cash_expected, notes = concat_ws(E'\n', nullif(notes, ''), _change)
  where id = _drawer_id;
  update cash_reconciliations set cash_in_drawer = _cash, variance = _cash - expected_cash
  where client_recon_id = _before.client_closure_id;
  update cash_register_sessions set closing_balance = _cash, variance = _cash - expected_balance
  where id = _before.cash_session_id;
  insert into day_end_audit_log (
    branch_id, terminal_id, cash_session_id, trading_date, action, performed_by, performed_by_name, notes, metadata)
  select
    _before.branch_id, _before.terminal_id, _before.cash_session_id, _before.trading_date, 'count_corrected', id, full_name,
    _reason, jsonb_build_object('before', _before, 'counted', _cash, 'difference', _cash - _before.cash_counted)
  from profiles where id = _manager_id;
  perform internal.note_risk(
    _before.tenant_id, _before.branch_id, 'cash_count_corrected', 'terminal', _manager_id, _cash - _before.cash_counted,
    concat_ws(' ', _before.terminal_label, _change), now());
end $$;

-- What these drawers took for sales of other days.
create function internal.other_days_cash(_sessions uuid[], _trading_date date) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(part.amount), 0)
  from sales join pos_payments as part on part.sale_id = sales.id
  where cash_session_id = any (_sessions)
    and trading_date <> _trading_date
    and payment_status = 'completed'
    and internal.tender_of(part.payment_method) = 'cash'
$$;

-- A day end's sales as they are filed now.
create function internal.sum_day_end(_closure_id uuid) returns day_end_closures
language plpgsql set search_path = public as $$
declare
  _closure day_end_closures;
begin
  update day_end_closures as closure set
    total_revenue = coalesce(sold.total, 0),
    cash_sales = coalesce(sold.cash, 0),
    card_sales = coalesce(sold.card, 0),
    transaction_count = coalesce(sold.sales_count, 0)
  from day_end_closures as this
  left join lateral internal.sales_by_day(array[this.branch_id], this.trading_date, this.trading_date, true) as sold on true
  where this.id = _closure_id and closure.id = this.id
  returning closure.* into _closure;
  return _closure;
end $$;

-- Files and adds up what a day end has closed, and banks its drawers, once. Whatever arrives later is late.
create function internal.settle_day_end(_closure_id uuid) returns day_end_closures
language plpgsql set search_path = public as $$
declare
  _closure day_end_closures;
  _given day_end_closures;
  _drawers uuid[];
  _late uuid[];
begin
  select * into _given from day_end_closures where id = _closure_id for no key update;
  if _given.settled_at is not null then return _given; end if;

  perform internal.file_sales(_given.branch_id, _given.trading_date, _given.covered_dates);
  -- A day that is closed anew has them in time.
  _late := array(
    select late.id from late_sales_reconciliation_queue as late join sales on sales.id = sale_id
    where late.branch_id = _given.branch_id and late.status = 'awaiting_review'
      and sales.trading_date = _given.trading_date);
  update late_sales_reconciliation_queue set status = 'counted', resolved_at = now() where id = any (_late);
  -- Before anything is posted: a sale that is voided meanwhile locks its drawer first too.
  update terminal_shift_closures set day_end_id = _closure_id
  where id in (select id from internal.drawers_to_bank(_given.branch_id, _given.trading_date, _given.covered_dates));
  perform internal.try_to_post_sale(sale_id) from late_sales_reconciliation_queue where id = any (_late);
  _drawers := array(
    select cash_session_id from terminal_shift_closures where day_end_id = _closure_id and cash_session_id is not null);

  update day_end_closures as closure set
    opening_float = drawers.float,
    cash_expected = drawers.expected,
    cash_counted = drawers.counted + recounted.difference,
    tills_counted = case when closure.tills_counted is not null then drawers.counted end,
    variance = drawers.counted + recounted.difference - drawers.expected,
    card_counted = coalesce(closure.card_counted, drawers.card_counted),
    card_variance = coalesce(closure.card_counted, drawers.card_counted) - drawers.card_expected,
    other_days_cash = internal.other_days_cash(_drawers, _given.trading_date)
  from (
    select
      count(*) as number, sum(opening_float) as float, sum(cash_expected) as expected, sum(cash_counted) as counted,
      sum(card_counted) as card_counted, sum(card_expected) as card_expected
    from terminal_shift_closures where day_end_id = _closure_id
  ) as drawers, (
    -- Not the new count itself: a drawer that was counted since comes to it.
    select coalesce(_given.cash_counted - _given.tills_counted, 0) as difference
  ) as recounted
  -- Where no till has counted, the count of whoever closes the day stands.
  where closure.id = _closure_id and drawers.number > 0;
  _closure := internal.sum_day_end(_closure_id);
  if _closure.total_revenue <> _given.total_revenue or _closure.cash_counted is distinct from _given.cash_counted then
    insert into day_end_audit_log (branch_id, trading_date, action, performed_by, notes, metadata)
    values (
      _given.branch_id, _given.trading_date, 'figures_differed', _given.closed_by,
      'The device had other figures than the branch', to_jsonb(_given));
  end if;

  -- Drawers of the office hold no takings. A till's shift ends when it is counted, and not before.
  update cash_register_sessions set status = 'closed', closed_at = _closure.closed_at
  where branch_id = _closure.branch_id and terminal_id is null and status = 'open' and opened_at <= _closure.closed_at;
  perform internal.bank_day_end(_closure);
  update day_end_closures set settled_at = now() where id = _closure_id returning * into _closure;
  return _closure;
end $$;

-- Lets go of the drawers that a day end has banked. What their sales have given back since then counts with them again,
-- for they are banked anew, and perhaps counted before.
create function internal.free_drawers(_closure_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _sessions constant uuid[] := array(
    select cash_session_id from terminal_shift_closures where day_end_id = _closure_id and cash_session_id is not null);
begin
  update terminal_shift_closures set day_end_id = null where day_end_id = _closure_id;
  perform internal.try_to_post_sale(sales.id)
  from sales join journal_entries as entry on source_id = sales.id::text and source_module = 'pos_sale' and is_posted
  where cash_session_id = any (_sessions) and exists (
    select from journal_lines join accounts on accounts.id = account_id
    where journal_entry_id = entry.id and account_code = '6900');
end $$;

-- By how much the books have changed the cash of these drawers since they were counted, such as for a sale that was voided
-- then. What was posted for a sale at first is no change, however late it came.
create function internal.cash_changed(_closure_id uuid) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(debit - credit), 0)
  from terminal_shift_closures as drawer
  join sales using (cash_session_id)
  cross join lateral (
    select id, created_at, row_number() over (order by entry_number) as place
    from journal_entries
    where source_module = 'pos_sale' and is_posted
      and (source_id = sales.id::text or source_id ~>=~ (sales.id || ':') and source_id ~<~ (sales.id || ';'))
  ) as entry
  join journal_lines on journal_entry_id = entry.id
  join accounts on accounts.id = account_id and account_code = '1010'
  where day_end_id = _closure_id and place > 1 and entry.created_at > drawer.closed_at
$$;

-- Account 1010 gives what the drawers should have held above their floats, and the bank gets what was counted. Drawers that
-- paid out more than they took have nothing for the bank: what their floats lack stays in 1010 until somebody fills them up.
-- A day end stands, whatever the books say.
create function internal.bank_day_end(_closure day_end_closures) returns void
language plpgsql set search_path = public as $$
declare
  _takings constant numeric := coalesce(_closure.cash_expected, 0) - _closure.opening_float + internal.cash_changed(_closure.id);
  _above_floats constant numeric := coalesce(_closure.cash_counted, 0) - _closure.opening_float;
begin
  delete from internal.unposted_sources
  where source_module = 'cash_banking' and source_id = format('DAYEND-%s-%s', _closure.branch_id, _closure.trading_date);
  perform internal.write_journal(
    branches.book_id,
    jsonb_build_object(
      'branch_id', branches.id, 'entry_date', _closure.trading_date,
      'description', 'Cash banking — drawer to bank', 'source_module', 'cash_banking', 'source_type', 'day_end',
      'source_id', format('DAYEND-%s-%s', branches.id, _closure.trading_date),
      'reference', format('DAYEND-%s-%s', branches.id, _closure.trading_date), 'created_by', _closure.closed_by),
    jsonb_build_array(
      jsonb_build_object('account', '1100', 'amount', greatest(_above_floats, 0), 'description', 'Cash deposited to bank'),
      jsonb_build_object('account', '1010', 'amount', least(_above_floats, 0) - _takings,
        'description', 'Cash removed from drawer (1010)'),
      jsonb_build_object('account', '6900', 'amount', _takings - _above_floats, 'description',
        case when _takings > _above_floats then 'Cash short on banking' else 'Cash over on banking' end)))
  from branches where id = _closure.branch_id and book_id is not null and not is_sandbox;
exception
  when others then
    perform internal.note_unposted(
      'cash_banking', format('DAYEND-%s-%s', _closure.branch_id, _closure.trading_date), sqlstate, sqlerrm);
end $$;

-- What a till's sale, order or shift leaves to be done before the day can be closed. A past day waits for its own alone.
create function internal.day_end_blockers(_branch_id uuid, _trading_date date) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_build_object(
    'orders', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'id', sales.id, 'order_number', order_number, 'table_number', table_number, 'total_amount', total_amount,
        'waiter_name', full_name) order by sales.created_at), '[]')
      from sales left join profiles on profiles.id = waiter_id
      where sales.branch_id = _branch_id and payment_status = 'pending' and client_sale_id is null
        -- Its customer comes for it tomorrow, or has it cooking now.
        and not exists (
          select from external_orders where tillora_sale_id = sales.id and state in ('pending', 'accepted', 'ready'))
        and (is_running or internal.day_of(sales.created_at) = _trading_date)),
    'tables', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'id', pos_tables.id, 'table_number', table_number, 'waiter_name', full_name) order by table_number), '[]')
      from pos_tables left join profiles on profiles.id = assigned_waiter_id
      where pos_tables.branch_id = _branch_id and is_running
        and pos_tables.status not in ('available', 'reserved', 'cleaning', 'closed')),
    'heldOrders', (
      select count(*) from held_orders where branch_id = _branch_id and status = 'held' and is_running))
  from (select _trading_date >= internal.running_day(_branch_id) as is_running) as day
$$;

-- What cash from a drawer has paid for. Suppliers and boxes have bookings of their own. The cash is gone, whatever the books can
-- take: what they can't is noted.
create function internal.post_payout(_payout drawer_payouts, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _book_id constant uuid := (select book_id from branches where id = _payout.branch_id and not is_sandbox);
begin
  if _book_id is null then return; end if;
  perform internal.write_journal(
    _book_id,
    jsonb_build_object(
      'branch_id', _payout.branch_id, 'entry_date', _payout.trading_date,
      'description', concat_ws(': ', 'Paid from the drawer', _payout.reason), 'reference', _payout.reference,
      'source_module', 'drawer_payout', 'source_type', _payout.kind, 'source_id', _payout.id, 'created_by', _person),
    jsonb_build_array(
      jsonb_build_object('account', '1010', 'amount', -_payout.amount),
      jsonb_build_object(
        'account', case
          when _payout.kind = 'banking' then '1100'
          -- The till may have chosen it from another book of the company.
          else coalesce((
            select own.account_code from accounts as chosen join accounts as own using (account_code)
            where chosen.id = _payout.expense_account_id and own.book_id = _book_id), '6800')
        end,
        'amount', _payout.amount)));
exception
  when others then perform internal.note_unposted('drawer_payout', _payout.id::text, sqlstate, sqlerrm);
end $$;

-- Cash that leaves a drawer during the day, with what it pays for: a petty cash float, a supplier, or nothing when
-- it only goes to the safe. Sent again it answers the first row.
create function pos_register_drawer_payout(
  p_terminal_id uuid,
  p_branch_id uuid,
  p_trading_date date,
  p_kind text,
  p_amount numeric,
  p_reason text,
  p_reference text default null,
  p_supplier_id uuid default null,
  p_petty_cash_account_id uuid default null,
  p_expense_account_id uuid default null,
  p_banking_destination text default null,
  p_banking_bag_number text default null,
  p_manager_approval_id uuid default null,
  p_client_payout_id text default null,
  p_made_at timestamptz default null
) returns drawer_payouts
language plpgsql volatile security definer set search_path = public as $$
declare
  _books uuid[];
  _book_id constant uuid := (select book_id from branches where id = p_branch_id);
  _person uuid := access.author();
  _payout drawer_payouts;
begin
  if not access.serves(p_branch_id, 'manager') then
    raise exception 'permission denied for the drawers of this branch' using errcode = '42501';
  end if;
  if p_amount is null or p_amount <= 0 then
    raise exception 'The amount must be more than R0.00';
  end if;
  -- Taken back while it was on its way, or sent again: the till that asks must not take it for booked.
  if exists (select from internal.voided_payouts where client_payout_id = p_client_payout_id and branch_id = p_branch_id) then
    return null;
  end if;

  _books := array(
    select book.id from accounting_books as book join branches using (customer_id) where branches.id = p_branch_id
  );
  insert into drawer_payouts (
    client_payout_id, branch_id, terminal_id, trading_date, kind, amount, reason, reference, supplier_id,
    petty_cash_account_id, expense_account_id, banking_destination, banking_bag_number, manager_approval_id, made_at
  ) values (
    p_client_payout_id, p_branch_id,
    (select id from terminals where id = p_terminal_id and branch_id = p_branch_id),
    p_trading_date, coalesce(p_kind, 'petty'), p_amount, p_reason, p_reference,
    -- The cash is gone even when its account was deleted before the till came back online.
    (select id from fin_suppliers where id = p_supplier_id and book_id = any (_books)),
    (select id from petty_cash_accounts
     where id = p_petty_cash_account_id and book_id = any (_books) and book_id = coalesce(_book_id, book_id)),
    (select id from accounts where id = p_expense_account_id and book_id = any (_books)),
    coalesce(p_banking_destination, 'safe'), p_banking_bag_number,
    -- Named without his word he allowed nothing, and the cash is gone all the same.
    (select internal.take_approval(id, manager_id, p_branch_id, p_terminal_id, 'drawer_payout')
     from internal.manager_approvals where id = p_manager_approval_id),
    least(p_made_at, now())
  )
  on conflict (client_payout_id) do nothing
  returning * into _payout;
  if not found then
    select * into _payout from drawer_payouts
    where client_payout_id = p_client_payout_id and branch_id = p_branch_id;
    if not found then
      raise exception 'This pay-out belongs to another branch';
    end if;
    return _payout;
  end if;

  -- The bookings take the pay-out's own id: whoever voids it finds them. They stand where the drawer's cash does: others may keep
  -- the book that the supplier's card is in.
  -- Cash that nothing was bought with fills a box; otherwise nobody has touched it.
  if _payout.petty_cash_account_id is not null and _payout.expense_account_id is null then
    insert into petty_cash_transactions (
      id, petty_cash_account_id, transaction_date, description, amount, transaction_type, receipt_number, created_by
    ) values (
      _payout.id, _payout.petty_cash_account_id, p_trading_date + time '12:00' at time zone interval '2 hours', p_reason,
      p_amount, 'replenishment', p_reference, _person
    );
  elsif _payout.supplier_id is not null then
    insert into creditor_payments (id, book_id, supplier_id, amount, method, reference, payment_date, created_by)
    select _payout.id, coalesce(_book_id, book_id), id, p_amount, 'Cash', p_reference, p_trading_date, _person
    from fin_suppliers where id = _payout.supplier_id;
  else
    perform internal.post_payout(_payout, _person);
  end if;
  return _payout;
end $$;

-- Whether a drawer was counted since it paid this out.
create function internal.was_counted(_payout drawer_payouts) returns boolean
language sql stable set search_path = public as $$
  select exists (
    select from terminal_shift_closures as shift
    where shift.terminal_id = _payout.terminal_id and shift.created_at > _payout.created_at
      and closure_status is distinct from 'skipped_offline')
$$;

-- What a drawer was counted with stays in what it gives to the bank. So cash that it turns out to have kept is missing from that
-- count, and cash that it turns out to have paid is below zero here.
create function internal.post_count_difference(_payout drawer_payouts, _missing numeric, _person uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform internal.write_journal(
    book_id,
    jsonb_build_object(
      'branch_id', id, 'entry_date', _payout.trading_date, 'description', 'Pay-out corrected after the count',
      'source_module', 'drawer_payout', 'source_type', 'count', 'source_id', _payout.id || ':count', 'created_by', _person),
    jsonb_build_array(
      jsonb_build_object('account', '6900', 'amount', _missing), jsonb_build_object('account', '1010', 'amount', -_missing)))
  from branches where id = _payout.branch_id and book_id is not null and not is_sandbox;
end $$;

-- Takes a pay-out back with all that was booked for it, and says whether its drawer was counted with it. Its device may know it
-- by its own id only, and it may not have arrived yet. Asked again it changes nothing.
create function internal.void_drawer_payout(_payout_id text, _branch_id uuid, _person_id uuid) returns boolean
language plpgsql set search_path = public as $$
declare
  _payout drawer_payouts;
  _is_counted boolean := false;
begin
  delete from drawer_payouts where branch_id = _branch_id and (id::text = _payout_id or client_payout_id = _payout_id)
  returning * into _payout;
  if _payout.id is null and _payout_id ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then
    return false;
  end if;
  insert into internal.voided_payouts (id, client_payout_id, branch_id, payout, voided_by)
  values (
    coalesce(_payout.id, gen_random_uuid()), coalesce(_payout.client_payout_id, nullif(_payout_id, _payout.id::text)),
    _branch_id, to_jsonb(_payout), _person_id)
  on conflict do nothing;
  delete from petty_cash_transactions where id = _payout.id;
  perform internal.reverse_journals(source, _payout.id::text, _person_id)
  from unnest('{drawer_payout,petty_cash}'::text[]) as source;
  delete from creditor_payments where id = _payout.id;
  if _payout.id is not null then
    -- One that has replaced another came after the count, and has a difference of its own.
    _is_counted := exists (
      select from journal_entries
      where source_module = 'drawer_payout' and source_id = _payout.id || ':count' and is_posted);
    if _is_counted then
      perform internal.reverse_journals('drawer_payout', _payout.id || ':count', _person_id);
    elsif internal.was_counted(_payout) then
      _is_counted := true;
      perform internal.post_count_difference(_payout, _payout.amount, _person_id);
    end if;
    insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data)
    select 'drawer_payout_voided', 'drawer_payouts', _payout.id, customer_id, id, _person_id, to_jsonb(_payout)
    from branches where id = _branch_id;
  end if;
  return _is_counted;
end $$;

-- What waits for a manager, by till and day: a weekend offline is hundreds of sales. `queue_id` is one of them.
create function late_sales_by_till(_branch_id uuid)
returns table (queue_id uuid, trading_date date, terminal_id uuid, terminal_label text, sales integer, total numeric)
language sql stable set search_path = public as $$
  select
    (array_agg(id order by created_at, id))[1], original_trading_date, terminal_id, max(terminal_label), count(*)::integer,
    sum(amount)
  from late_sales_reconciliation_queue
  where branch_id = _branch_id and status = 'awaiting_review'
  group by original_trading_date, terminal_id
  order by original_trading_date, max(terminal_label)
$$;

-- Two people may count one drawer of the office. Who begins to close it has a minute in which the other one waits.
create function claim_cash_session_close_lock(_session_id uuid) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _me constant uuid := access.caller();
  _session cash_register_sessions;
begin
  if _me is null then
    raise exception 'permission denied for the drawers of this branch' using errcode = '42501';
  end if;
  select * into _session from cash_register_sessions where id = _session_id for update;
  if _session.id is null or not (access.serves(_session.branch_id, 'manager')
    or access.serves(_session.branch_id) and _session.user_id = _me) then
    return jsonb_build_object('success', false, 'error', 'not_found');
  end if;
  if _session.status <> 'open' then
    return jsonb_build_object('success', false, 'error', 'already_closed');
  end if;
  insert into internal.cash_session_claims (session_id, claimed_by) values (_session_id, _me)
  on conflict (session_id) do update set claimed_by = _me, claimed_at = now()
  where cash_session_claims.claimed_by is not distinct from _me
    or cash_session_claims.claimed_at < now() - interval '1 minute';
  if not found then
    return jsonb_build_object('success', false, 'error', 'locked_by_other');
  end if;
  return jsonb_build_object('success', true);
end $$;
