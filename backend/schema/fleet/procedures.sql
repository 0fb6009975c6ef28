-- Whether a branch trades on a day, as its schedule says. Days are compared as texts: ranges are kept as people typed them.
create function internal.trades_on(_schedule branch_trading_schedules, _day date) returns boolean
language sql stable set search_path = public as $$
  select not (
    extract(dow from _day) = any (coalesce(_schedule.closed_weekdays, '{}'))
    or _day = any (coalesce(_schedule.closed_dates, '{}'))
    or exists (
      select from jsonb_array_elements(coalesce(_schedule.closed_ranges, '[]')) as closed
      where closed ->> 'from' <> '' and _day::text collate "C" between closed ->> 'from' and closed ->> 'to'))
$$;

/*
 * Notices terminals that have fallen silent. A healthy one reports every 25 minutes. Whoever goes home switches his till off: it
 * is missed only where its shift is still open, or once its shop has traded for a whole day without it.
 */
create function internal.watch_terminals(_now timestamptz default now()) returns integer
language plpgsql set search_path = public as $$
declare
  -- One report and its repetition.
  _silence constant interval := interval '40 minutes';
  -- It looks every minute: after a longer break the backend was away, and tills couldn't report.
  _break constant interval := interval '10 minutes';
  _awake_since timestamptz;
begin
  insert into internal.terminal_watch as watch (looked_at, awake_since) values (_now, _now)
  on conflict (only_row) do update set
    looked_at = _now,
    awake_since = case when watch.looked_at < _now - _break then _now else watch.awake_since end
  returning awake_since into _awake_since;
  if _awake_since > _now - _silence then
    return 0;
  end if;

  with silent as materialized (
    select
      beat.terminal_id, beat.updated_at, beat.offline_since,
      terminals.is_active and customers.is_active and not customers.is_demo as is_missed,
      greatest(beat.updated_at, _awake_since) as since, terminals.branch_id
    from terminal_heartbeats as beat
    join terminals on terminals.id = beat.terminal_id
    join branches on branches.id = terminals.branch_id
    join customers on customers.id = branches.customer_id
    where beat.updated_at <= _now - _silence),
  judged as (
    select
      terminal_id, updated_at,
      case
        when not is_missed then null
        when offline_since is not null then offline_since
        when (branch_id, terminal_id) in (
          select shift.branch_id, shift.terminal_id from cash_register_sessions as shift
          -- A shift that nobody closed in a week is nobody's.
          where status = 'open' and opened_at > _now - interval '7 days') then since
        when internal.day_of(since) + 1 < internal.day_of(_now) and exists (
          select from generate_series(internal.day_of(since) + 1, internal.day_of(_now) - 1, interval '1 day') as day
          left join branch_trading_schedules as schedule on schedule.branch_id = silent.branch_id
          where internal.trades_on(schedule, day::date)) then since
      end as offline_since
    from silent),
  graded as (
    select
      *,
      case
        when _now - offline_since >= interval '72 hours' then 'critical'
        when _now - offline_since >= interval '24 hours' then 'alert'
        when _now - offline_since >= interval '4 hours' then 'warn'
        else 'none'
      end as level
    from judged)
  update terminal_heartbeats as beat
  set is_online = false, offline_since = graded.offline_since, offline_alert_level = level
  from graded
  -- One that reports meanwhile stays online.
  where beat.terminal_id = graded.terminal_id and beat.updated_at = graded.updated_at
    and (beat.is_online, beat.offline_since, beat.offline_alert_level) is distinct from (false, graded.offline_since, level);
  return 0;
end $$;

-- How the whole fleet fares. Of grades it says how many come from terminals that have been silent since.
create function fleet_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the terminals of all companies' using errcode = '42501';
  end if;
  return (
    with fleet as materialized (select * from internal.fleet),
    grades as (
      select status, count(*) as terminals, count(*) filter (where not is_online) as silent
      from fleet where last_seen is not null group by status),
    versions as (select app_version, count(*) as terminals from fleet group by app_version)
    select jsonb_build_object(
      'is_watched', exists (select from internal.terminal_watch where looked_at > now() - interval '15 minutes'),
      'terminals', count(*),
      'heard', count(last_seen),
      'online', count(*) filter (where is_online),
      'offline', (
        select jsonb_object_agg(level, (select count(*) from fleet where offline_alert_level = level))
        from unnest('{warn,alert,critical}'::text[]) as level),
      'grades', (select coalesce(jsonb_agg(to_jsonb(grades)), '[]') from grades),
      'versions', (select coalesce(jsonb_agg(to_jsonb(versions)), '[]') from versions))
    from fleet);
end $$;
