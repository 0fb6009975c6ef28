-- Every active terminal has a row for every day that can be asked for, closed or not: a day end waits for
-- those that are still open. 400 days cover the longest look-back of a year with its comparison month.
create view v_terminal_shift_status with (security_invoker = true) as
select
  terminals.branch_id,
  day::date as trading_date,
  terminals.id as terminal_id,
  terminals.terminal_code as terminal_label,
  closure.id is not null as is_closed,
  closure.closure_status,
  closure.excluded_reason
from terminals
cross join generate_series(current_date - 400, current_date + 1, interval '1 day') as day
left join lateral (
  select id, closure_status, excluded_reason
  from terminal_shift_closures
  -- What was counted at another branch says nothing of the drawer here.
  where terminal_id = terminals.id and branch_id = terminals.branch_id and trading_date = day::date
  order by created_at desc
  limit 1
) as closure on true
where terminals.is_active;
