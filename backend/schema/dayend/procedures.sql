-- Files the sales that a day end counted under its day: those rung since the day end before it and no later than
-- its own close. What another day end has counted stays there, so this may be repeated, and what was captured
-- for a past day carries that day for good.
create function attribute_sales_to_trading_day(_branch_id uuid, _trading_date date, _window_end timestamptz)
returns table (attributed integer)
language plpgsql set search_path = public as $$
begin
  with closures as (
    select
      c.trading_date as day,
      -- A day that was closed after midnight ended at midnight.
      least(c.closed_at, (c.trading_date + 1 - interval '2 hours') at time zone 'UTC') as boundary
    from day_end_closures c
    where c.branch_id = _branch_id and c.status <> 'reopened'
  ), counted as (
    select
      -- Without an earlier day end the window begins with the day: years of sales are not one day's.
      coalesce(max(boundary) filter (where day < _trading_date),
        (_trading_date - interval '2 hours') at time zone 'UTC') as since,
      least(_window_end, max(boundary) filter (where day = _trading_date)) as until
    from closures
  )
  update sales s set trading_date = _trading_date
  from counted
  where s.branch_id = _branch_id
    and s.created_at > counted.since and s.created_at <= counted.until
    and s.trading_date is distinct from _trading_date
    and s.effective_trading_date is null
    and not s.is_historical
    and not exists (select from closures c where c.day = s.trading_date and s.created_at <= c.boundary);
  get diagnostics attributed = row_count;
  return next;
end $$;
