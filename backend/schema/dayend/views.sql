-- Every active till has a row for every day that can be asked for. "Closed" says that a day end need not wait for it: its
-- last shift was counted or left out, or it reports and had none. A till that doesn't report may hold a shift of which
-- nobody knows, unless it was never used or has been silent since the night in which it was counted. 400 days cover the longest look-back of a year with its
-- comparison month.
create view v_terminal_shift_status with (security_invoker = true) as
select
  terminals.branch_id,
  day::date as trading_date,
  terminals.id as terminal_id,
  terminals.terminal_code as terminal_label,
  case
    when shift.status = 'open' then closure.closure_status = 'skipped_offline' and closure.created_at > shift.opened_at
    else closure.id is not null
      or coalesce(terminals.last_activity, terminals.last_login_at) is null
      -- It reports every 25 minutes at the least. One that was heard of since has told what it did on a past day.
      or terminals.last_activity > least(
        now() - interval '30 minutes', (day::date + 1 - interval '2 hours') at time zone 'UTC')
      or terminals.last_activity < counted.night_ends and not exists (
        select from sales
        where branch_id = terminals.branch_id and terminal_id = terminals.id and trading_date = day::date
          and created_at > counted.closed_at)
  end is true as is_closed,
  closure.closure_status,
  closure.excluded_reason,
  case when shift.status = 'open' then shift.opened_at end as open_since,
  terminals.last_activity as last_heard_at,
  -- Sales that its Z-reads have counted and that are still on their way.
  (
    select sum(greatest(drawer.transaction_count - (
      select count(*) from sales where cash_session_id = drawer.cash_session_id), 0))::integer
    from terminal_shift_closures as drawer
    where drawer.terminal_id = terminals.id and drawer.trading_date = day::date and cash_session_id is not null
  ) as missing_sales
from terminals
cross join generate_series(current_date - 400, current_date + 1, interval '1 day') as day
left join lateral (
  select id, closure_status, excluded_reason, created_at
  from terminal_shift_closures
  -- What was counted at another branch says nothing of the drawer here.
  where terminal_id = terminals.id and branch_id = terminals.branch_id and trading_date = day::date
  order by created_at desc
  limit 1
) as closure on true
left join lateral (
  select status, opened_at
  from cash_register_sessions
  where terminal_id = terminals.id and branch_id = terminals.branch_id
    and case
      when trading_date is null then opened_at < (day::date + 1 - interval '2 hours') at time zone 'UTC'
      else trading_date <= day::date
    end
    -- A shift that nobody closed in a week is nobody's.
    and opened_at > (day::date - 7 - interval '2 hours') at time zone 'UTC'
  order by opened_at desc
  limit 1
) as shift on true
left join lateral (
  select
    closed_at,
    -- The next 05:00 at UTC+2: whoever counts may leave the till on until he goes.
    ((closed_at at time zone 'UTC' - interval '3 hours')::date + 1 + interval '3 hours') at time zone 'UTC' as night_ends
  from terminal_shift_closures
  where terminal_id = terminals.id and branch_id = terminals.branch_id and closure_status <> 'skipped_offline'
  order by trading_date desc, created_at desc
  limit 1
) as counted on true
-- Who switches a till off still has its drawer to count.
where (terminals.is_active or shift.status = 'open') and terminals.kind = 'pos'
  -- What only shows prices has no drawer to count, unless it was a till until a moment ago.
  and (shift.status = 'open' or not exists (
    select from terminal_settings
    where terminal_id = terminals.id and settings #>> '{terminal_mode,mode}' = 'lookup'));
