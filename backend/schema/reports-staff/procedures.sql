-- Reports on cash, people, control and the kitchen.

-- What the day ends of each date came to. Days that nobody has closed show what was sold and the drawers that were counted by
-- now: no money is missing before it was counted.
create function internal.report_daily_cashup(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with closed as (
    select * from day_end_closures
    where branch_id = any ((_scope).branch_ids) and trading_date between (_scope).first_day and (_scope).last_day
      and status <> 'reopened'
  ), drawers as (
    select
      branch_id, trading_date, sum(cash_expected) as cash_expected, sum(cash_counted) as cash_counted,
      sum(cash_variance) as cash_variance, sum(card_expected) as card_expected, sum(card_counted) as card_counted,
      sum(card_variance) as card_variance
    from terminal_shift_closures
    where branch_id = any ((_scope).branch_ids) and trading_date between (_scope).first_day and (_scope).last_day
      and day_end_id is null and closure_status is distinct from 'skipped_offline'
    group by 1, 2
  ), sold as (
    select branch_id, trading_date, total, cash, card
    from internal.sales_by_day((_scope).branch_ids, (_scope).first_day, (_scope).last_day)
  ), days as (
    select
      -- What came after the close was sold that day all the same. Only the drawers have been counted without it.
      trading_date, 1 as closures, coalesce(total, total_revenue) as sales, coalesce(cash, cash_sales) as cash_sales,
      coalesce(card, card_sales) as card_sales, cash_expected, cash_counted,
      variance as cash_variance,
      -- The card machine's total has tips in it, and sales have none.
      coalesce(card_counted - card_variance, card_sales) as card_expected, card_counted,
      coalesce(card_variance, 0) as card_variance,
      case when card_counted is null and card_sales > 0 then 1 else 0 end as cards_missing
    from closed left join sold using (branch_id, trading_date)
    union all
    select
      trading_date, 0, total, cash, card, coalesce(cash_expected, cash), cash_counted, cash_variance,
      coalesce(card_expected, card), card_counted, card_variance, 0
    from sold full join drawers using (branch_id, trading_date)
    where (branch_id, trading_date) not in (select branch_id, trading_date from closed)
  ), refunded as (
    select trading_date, -sum(net + vat) as refunds from internal.sold_lines(_scope) where net + vat < 0 group by 1
  )
  select jsonb_agg(to_jsonb(summed) order by day desc)
  from (
    select
      trading_date as day, sum(closures) as closures, count(*) - sum(closures) as under_way, coalesce(sum(sales), 0) as sales,
      coalesce(sum(cash_expected), 0) as cash_expected, coalesce(sum(cash_counted), 0) as cash_counted,
      coalesce(sum(cash_variance), 0) as cash_variance, coalesce(sum(card_expected), 0) as card_expected,
      coalesce(sum(card_counted), 0) as card_counted, coalesce(sum(card_variance), 0) as card_variance,
      sum(cards_missing) as cards_missing, coalesce(sum(greatest(sales - cash_sales - card_sales, 0)), 0) as other,
      coalesce(max(refunds), 0) as refunds
    from days left join refunded using (trading_date)
    group by 1) as summed
$$;

create function internal.report_cashier_variance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', shift.id, 'day', internal.day_of_shift(shift), 'session', coalesce(session_number, left(shift.id::text, 8)),
    'cashier', coalesce(full_name, profiles.email, '—'), 'opening', opening_balance, 'expected', coalesce(expected_balance, 0),
    'closing', coalesce(closing_balance, 0), 'variance', coalesce(variance, 0), 'status', shift.status
  ) order by opened_at desc, shift.id)
  from cash_register_sessions as shift left join profiles on profiles.id = user_id
  where shift.branch_id = any ((_scope).branch_ids)
    -- A bar's shift may belong to the day before, and one that was opened late to a day of the week before.
    and opened_at >= internal.start_of((_scope).first_day)
    and opened_at < internal.start_of((_scope).last_day + 8)
    and internal.day_of_shift(shift) between (_scope).first_day and (_scope).last_day
$$;

-- The shifts that began in these days. One that goes on has no hours yet.
create function internal.report_attendance_hours(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', user_id, 'staff', coalesce(full_name, email, left(user_id::text, 8), '—'), 'shifts', shifts, 'hours', hours,
    'first_day', first_day, 'last_day', last_day
  ) order by hours desc, user_id)
  from (
    select
      user_id, count(*) as shifts, sum(internal.hours_worked(shift)) as hours,
      internal.day_of(min(clock_in)) as first_day, internal.day_of(max(coalesce(clock_out, clock_in))) as last_day
    from staff_attendance as shift
    where branch_id = any ((_scope).branch_ids)
      and internal.is_within(clock_in, (_scope).first_day, (_scope).last_day)
    group by 1) as worked
  left join profiles on profiles.id = user_id
$$;

create function internal.report_staff_performance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select
      coalesce(waiter_id, user_id) as id, count(*) filter (where is_sale) as orders, sum(total_amount) as revenue,
      sum(discount_amount + loyalty_discount_amount) as discount, sum(tip_amount) as tips,
      -- One counts each time that guests sat there.
      count(*) filter (where is_sale and (table_id is not null or table_number <> '')) as tables
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale
    cross join lateral internal.sells(sale) as is_sale
    group by 1
  ), handed_over as (
    select person_id as id, sum(quantity) as units from internal.sold_lines(_scope) group by 1
  ), reduced as (
    select
      staff_id as id, count(*) filter (where kind = 'Void') as voids, count(*) filter (where kind = 'Discount') as discounts,
      count(*) filter (where kind = 'Refund') as refunds
    from sale_reductions
    where branch_id = any ((_scope).branch_ids) and trading_date between (_scope).first_day and (_scope).last_day
      and internal.counts_among(is_sandbox, (_scope).branch_ids)
    group by 1
  )
  select jsonb_agg(jsonb_build_object(
    'id', sold.id, 'staff', coalesce(full_name, email, 'Unknown'),
    -- Who signs in with a code alone has an address that nobody reads.
    'email', case when email like '%.internal' then '—' else coalesce(email, '—') end, 'orders', orders,
    'units', coalesce(units, 0), 'revenue', revenue, 'discount', coalesce(discount, 0), 'tips', coalesce(tips, 0),
    'tables', tables, 'voids', coalesce(voids, 0), 'discounts', coalesce(discounts, 0), 'refunds', coalesce(refunds, 0)
  ) order by revenue desc, sold.id)
  from sold
  left join handed_over on handed_over.id is not distinct from sold.id
  left join reduced on reduced.id is not distinct from sold.id
  left join profiles on profiles.id = sold.id
$$;

-- Entries of the company itself belong to no branch: whoever asks for one branch doesn't want them.
create function internal.is_of_all_branches(_scope internal.report_scope) returns boolean
language sql stable set search_path = public as $$
  select (_scope).branch_ids @> internal.reported_branches((_scope).customer_id, null)
$$;

-- The sums of the list of `manager_overrides`.
create function internal.report_manager_overrides(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(sums) order by kind)
  from (
    select kind, count(*) as count, coalesce(sum(amount), 0) as amount
    from manager_overrides
    where customer_id = (_scope).customer_id
      and (branch_id = any ((_scope).branch_ids) or branch_id is null and internal.is_of_all_branches(_scope))
      and internal.is_within(created_at, (_scope).first_day, (_scope).last_day)
    group by 1) as sums
$$;

-- For mails: pages read the table itself. Its row rule stands here once more, for reports are read past it.
create function internal.report_audit_trail(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', entry.id, 'created_at', entry.created_at, 'action_type', action_type, 'table_name', table_name, 'record_id', record_id,
    'person', coalesce(nullif(full_name, ''), email)
  ) order by entry.created_at desc, entry.id desc)
  from audit_logs as entry left join profiles on profiles.id = user_id
  where entry.customer_id = (_scope).customer_id and entry.customer_id = any (access.tenants('manager'))
    and (
      entry.branch_id = any ((_scope).branch_ids) and entry.branch_id = any (access.branches('manager'))
      or entry.branch_id is null and internal.is_of_all_branches(_scope))
    and (not starts_with(action_type, 'finance.')
      or (new_data ->> 'book_id')::uuid = any (access.books('manager', '{manage_finance}')))
    and internal.is_within(entry.created_at, (_scope).first_day, (_scope).last_day)
$$;

-- Which terminals sell by the newest prices, and up to which moment the others know them: a count is never smaller than the
-- second in which it was made.
create function internal.report_terminal_prices(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'code', terminal_code, 'is_up_to_date', coalesce(catalogue_version >= version, false), 'known_until', catalogue_version
  ) order by terminal_code, terminals.id)
  from terminals left join catalogue_versions using (branch_id)
  where branch_id = any ((_scope).branch_ids) and is_active
$$;

-- What the kitchen was asked for in these days.
create function internal.kitchen_work(_scope internal.report_scope)
returns table (station text, status text, fired_at timestamptz, completed_at timestamptz)
language sql stable set search_path = public as $$
  select kitchen_stations.name, lower(item.status), item.created_at, prepared_at
  from order_items as item
  join sales on sales.id = sale_id
  left join kitchen_stations on kitchen_stations.id = kitchen_station_id
  where sales.branch_id = any ((_scope).branch_ids) and not item.is_sandbox
    -- The index begins with the station.
    and (kitchen_station_id is null
      or kitchen_station_id = any (array(select id from kitchen_stations where branch_id = any ((_scope).branch_ids))))
    and internal.is_within(item.created_at, (_scope).first_day, (_scope).last_day)
$$;

create function internal.report_kds_prep_times(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with times as (
    select
      station, count(*) as tickets, count(completed_at) as completed,
      -- Clocks that were set back leave times below zero.
      array_agg(minutes order by minutes) filter (where minutes >= 0) as minutes
    from (
      select *, extract(epoch from completed_at - fired_at) / 60 as minutes from internal.kitchen_work(_scope)) as ticket
    group by 1
  )
  select jsonb_agg(jsonb_build_object(
    'station', coalesce(station, '— Unassigned —'), 'tickets', tickets, 'completed', completed,
    'timed', coalesce(cardinality(minutes), 0), 'minutes', coalesce((select sum(taken) from unnest(minutes) as taken), 0),
    -- 95 of 100 were ready sooner.
    'p95', coalesce(minutes[least(cardinality(minutes), floor(cardinality(minutes) * 0.95)::integer + 1)], 0)
  ) order by tickets desc, station)
  from times
$$;

create function internal.report_kds_station_load(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(load) order by hour)
  from (
    select
      to_char(fired_at at time zone interval '2 hours', 'HH24:00') as hour,
      count(*) filter (where status = 'pending') as pending,
      count(*) filter (where status in ('in_progress', 'preparing')) as in_progress,
      count(*) filter (where status = 'ready') as ready,
      count(*) filter (where status in ('served', 'completed')) as served,
      count(*) as total
    from internal.kitchen_work(_scope)
    group by 1) as load
$$;
