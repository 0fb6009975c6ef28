-- What companies have asked of the assistants and readers within 30 days, by feature. Added up here, for a busy company
-- has more calls than a page can read. The row rules say whose they are.
create function ai_usage(_tenant_id uuid default null)
returns table (tenant_id uuid, tenant_name text, feature text, calls integer, units numeric, last_call timestamptz)
language sql stable set search_path = public as $$
  select l.tenant_id, c.name, coalesce(l.feature, 'unknown'), count(*)::integer, sum(coalesce(l.count, 1)),
    max(l.recorded_at)
  from subscription_usage_logs l
  left join customers c on c.id = l.tenant_id
  where l.metric = 'ai_call' and l.recorded_at >= now() - interval '30 days'
    and (_tenant_id is null or l.tenant_id = _tenant_id)
  group by 1, 2, 3
  order by 5 desc, 1, 3
$$;
revoke execute on function ai_usage from public, anon;

-- The last of so many days on which offices are open, the day itself not counted. Companies keep holidays of their own,
-- which don't move a day that the law counts.
create function internal.business_days_after(_day date, _count integer) returns date
language sql stable set search_path = public as $$
  select open_day::date
  from generate_series(_day + 1, _day + 2 * _count + 30, interval '1 day') as open_day
  where extract(isodow from open_day) < 6
    and not exists (
      select from hr_public_holidays h where h.holiday_date = open_day::date and h.tenant_id is null and h.country = 'ZA')
  order by open_day
  offset _count - 1 limit 1
$$;
