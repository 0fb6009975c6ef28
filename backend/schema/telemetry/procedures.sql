-- What the platform's operator reads of sign-ins, and of the AI functions that companies use.

-- All tills and offices of a shop share one address, and anyone there can report failures that never were: what the backend
-- blocks by itself must end without the operator.
create function internal.end_blocks() returns void
language sql set search_path = public as $$
  update blocked_ips set is_active = false, released_at = blocked_at + interval '15 minutes'
  where is_active and auto_blocked and blocked_at <= now() - interval '15 minutes'
$$;

create function security_figures() returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the sign-ins of all companies' using errcode = '42501';
  end if;
  -- Else a block would stand there as long as nobody signs in.
  perform internal.end_blocks();
  return (
    select jsonb_build_object(
      'attempts', count(*),
      'failed', count(*) filter (where not success),
      'blocked', (select count(distinct ip_address) from blocked_ips where is_active),
      'open_incidents', (select count(*) from security_incidents where status = 'open'))
    from login_attempts where created_at > now() - interval '24 hours');
end $$;

-- Who asked the AI functions for what within so many hours, and when. The tenants are always all of them; features and times
-- follow what the page is narrowed to. Calls of the platform itself have the tenant 'none'.
create function ai_usage_figures(_hours integer, _tenant text default null, _feature text default null) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp set work_mem = '64MB' as $$
declare
  _since constant timestamptz := now() - make_interval(hours => _hours);
  _by_hour constant boolean := _hours <= 24;
begin
  if not access.is_operator() then
    raise exception 'permission denied for the AI usage of all companies' using errcode = '42501';
  end if;
  return (
    with cells as materialized (
      select coalesce(tenant_id::text, 'none') as tenant, counted.*
      from (
        select
          tenant_id, feature_key as feature,
          date_trunc(case when _by_hour then 'hour' else 'day' end, occurred_at at time zone 'UTC') as bucket,
          count(*) as calls, sum(coalesce(units, 1)) as units, max(occurred_at) as last_call
        from v_ai_billing_itemized
        where occurred_at >= _since
        group by 1, 2, 3) as counted),
    tenants as (select tenant, sum(calls) as calls, sum(units) as units from cells group by tenant),
    top_features as (
      select distinct on (tenant) tenant, feature, sum(units) as units
      from cells group by tenant, feature order by tenant, units desc, max(last_call) desc),
    peaks as (
      select distinct on (tenant) tenant, bucket, sum(calls) as calls, sum(units) as units
      from cells group by tenant, bucket order by tenant, units desc, bucket desc),
    chosen as (
      select * from cells
      where (_tenant is null or tenant = _tenant) and (_feature is null or feature = _feature)),
    features as (select feature, sum(calls) as calls, sum(units) as units from chosen group by feature),
    buckets as (select bucket, sum(calls) as calls, sum(units) as units from chosen group by bucket)
    select jsonb_build_object(
      'since', _since,
      'units', (select coalesce(sum(units), 0) from tenants),
      'tenants', (
        select coalesce(jsonb_agg(
          jsonb_build_object(
            'id', tenant, 'name', customers.name,
            'calls', tenants.calls, 'units', tenants.units,
            'top_feature', top_features.feature, 'top_units', top_features.units,
            'peak', peaks.bucket, 'peak_calls', peaks.calls, 'peak_units', peaks.units)
          order by tenants.units desc, tenant), '[]')
        from tenants join top_features using (tenant) join peaks using (tenant)
        left join customers on customers.id::text = tenant),
      'features', (
        select coalesce(jsonb_agg(
          jsonb_build_object('id', feature, 'calls', calls, 'units', units) order by units desc, feature), '[]')
        from features),
      'buckets', (
        select coalesce(jsonb_agg(
          jsonb_build_object('id', bucket, 'calls', calls, 'units', units) order by bucket), '[]')
        from buckets)));
end $$;

-- What 90 days of AI calls come to. What is billed has a company; an entry is the platform's own call.
create function ai_billing_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _since constant timestamptz := now() - interval '90 days';
begin
  if not access.is_operator() then
    raise exception 'permission denied for the AI billing of all companies' using errcode = '42501';
  end if;
  return (
    with cells as materialized (
      select tenant_id, feature_key, status, count(*) as calls, sum(coalesce(units, 1)) as units, max(occurred_at) as last_seen
      from v_ai_billing_itemized where occurred_at >= _since
      group by tenant_id, feature_key, status),
    features as (
      select
        feature_key, sum(calls) filter (where counts) as calls, sum(units) filter (where counts) as units,
        max(last_seen) filter (where counts) as last_seen
      from cells, lateral (select status in ('billed', 'entry') as counts) as kind
      group by feature_key),
    billed as (
      select tenant_id, sum(calls) as calls, sum(units) as units from cells where status = 'billed' group by tenant_id),
    top_features as (
      select distinct on (tenant_id) tenant_id, feature_key, units
      from cells where status = 'billed' order by tenant_id, units desc, last_seen desc)
    select jsonb_build_object(
      'since', _since,
      'calls', (select coalesce(sum(calls), 0) from features),
      'billed_units', (select coalesce(sum(units), 0) from billed),
      -- One without calls has lines to look for all the same.
      'features', (
        select coalesce(jsonb_agg(
          jsonb_build_object('id', feature_key, 'calls', coalesce(calls, 0), 'units', coalesce(units, 0), 'last_seen', last_seen)
          order by units desc nulls last, feature_key), '[]')
        from features),
      'tenants', (
        select coalesce(jsonb_agg(
          jsonb_build_object(
            'id', tenant_id, 'name', coalesce(name, left(tenant_id::text, 8)), 'calls', coalesce(billed.calls, 0),
            'units', coalesce(billed.units, 0), 'top_feature', feature_key, 'top_units', top_features.units)
          order by billed.units desc nulls last, name), '[]')
        from (select distinct tenant_id from cells) as seen
        left join billed using (tenant_id) left join top_features using (tenant_id)
        left join customers on customers.id = tenant_id
        where tenant_id is not null)));
end $$;

revoke execute on function security_figures, ai_usage_figures, ai_billing_figures from public, anon;

-- One for each run of a timed job, by the runner itself.
create function internal.note_job_run(_job text, _every_minutes numeric, _failed boolean, _ms bigint) returns void
language sql set search_path = public as $$
  insert into internal.job_runs as noted (job, hour, every_minutes, failures, total_ms)
  values (_job, date_trunc('hour', now()), _every_minutes, _failed::integer, _ms)
  on conflict (job, hour) do update set
    every_minutes = excluded.every_minutes, runs = noted.runs + 1,
    failures = noted.failures + excluded.failures, total_ms = noted.total_ms + excluded.total_ms
$$;

-- What has been written to each table since it was last noted. The first time nobody knows since when it was counted.
create function internal.new_writes() returns table (name name, counted bigint, writes bigint)
language sql stable set search_path = public as $$
  select relname, total, case when noted.counted is null then 0 when total < noted.counted then total else total - noted.counted end
  from (
    select relname, n_tup_ins + n_tup_upd + n_tup_del as total from pg_stat_user_tables where schemaname = 'public') as tables
  left join lateral (
    select table_writes.counted from internal.table_writes where table_writes.name = relname order by noted_at desc limit 1
  ) as noted on true
$$;

-- A timed job, which also forgets what no figure goes back to. The last note of each table is what the next one is measured by.
create function internal.note_usage() returns integer
language plpgsql set search_path = public as $$
begin
  insert into internal.table_writes (name, noted_at, counted, writes)
  select news.name, now(), news.counted, news.writes from internal.new_writes() as news
  where news.writes > 0 or not exists (select from internal.table_writes where table_writes.name = news.name)
  on conflict do nothing;
  delete from internal.table_writes as old
  where noted_at < now() - interval '25 hours'
    and exists (select from internal.table_writes where name = old.name and noted_at > old.noted_at);
  delete from internal.job_runs where hour < now() - interval '25 hours';
  delete from internal.bot_checks where hour < now() - interval '8 days';
  delete from internal.used_addresses where used_at < now() - interval '31 days';
  return 0;
end $$;

-- A hosted project's scheduler keeps its own tables, which a local start doesn't have.
create function internal.scheduler_jobs() returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _jobs jsonb;
begin
  if to_regclass('cron.job') is null or to_regclass('cron.job_run_details') is null then
    return '[]';
  end if;
  execute $query$
    select jsonb_agg(jsonb_build_object(
      'id', 'cron-' || jobid, 'name', coalesce(jobname, 'Job ' || jobid), 'schedule', schedule, 'active', active,
      'calls_function', command like '%/functions/v1/%',
      'runs', runs, 'failures', failures, 'avg_ms', avg_ms))
    from cron.job, lateral (
      select
        count(*) as runs, count(*) filter (where status = 'failed') as failures,
        round(avg(extract(epoch from end_time - start_time) * 1000)) as avg_ms
      from cron.job_run_details as run
      where run.jobid = job.jobid and start_time > now() - interval '24 hours') as day
  $query$ into _jobs;
  return coalesce(_jobs, '[]');
end $$;

-- What the backend is busy with: its timed jobs, what is written to its tables, and how large these are.
create function cloud_usage_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the usage of the whole backend' using errcode = '42501';
  end if;
  return (
    with calls as materialized (
      select tenant_id is null as of_system, feature_key, count(*) as calls, sum(coalesce(units, 1)) as units, max(occurred_at) as last_call
      from v_ai_billing_itemized where occurred_at >= now() - interval '30 days'
      group by 1, 2),
    jobs as (
      select
        job, (array_agg(every_minutes order by hour desc))[1] as every_minutes,
        sum(runs) as runs, sum(failures) as failures, round(sum(total_ms)::numeric / sum(runs)) as avg_ms
      from internal.job_runs where hour > now() - interval '24 hours' group by job),
    written as (
      select name, sum(writes) as day, sum(writes) filter (where at > now() - interval '1 hour') as hour, max(at) as last
      from (
        select name, noted_at as at, writes from internal.table_writes where noted_at > now() - interval '24 hours'
        union all
        select name, now(), writes from internal.new_writes()) as notes
      where writes > 0 group by name),
    sizes as (
      -- Below nought until the database has looked.
      select relname as name, case when reltuples >= 0 then reltuples::bigint end as rows, pg_total_relation_size(oid) as bytes
      from pg_class where relkind = 'r' and relnamespace = 'public'::regnamespace)
    select jsonb_build_object(
      'at', now(),
      'database_bytes', pg_database_size(current_database()),
      'ai', (
        select jsonb_build_object('calls', coalesce(sum(calls), 0), 'units', coalesce(sum(units), 0), 'last_call', max(last_call))
        from calls),
      'system_ai', (
        select coalesce(jsonb_agg(
          jsonb_build_object('id', feature_key, 'calls', calls, 'units', units, 'last_call', last_call)
          order by units desc, feature_key), '[]')
        from calls where of_system),
      'jobs', internal.scheduler_jobs() || (
        select coalesce(jsonb_agg(
          jsonb_build_object(
            'id', job, 'name', job, 'every_minutes', every_minutes, 'active', true, 'calls_function', false,
            'runs', runs, 'failures', failures, 'avg_ms', avg_ms)
          order by job), '[]')
        from jobs),
      'writes_since', (
        select greatest(min(noted_at), now() - interval '24 hours') from internal.table_writes having count(*) > 0),
      'tables', (
        select coalesce(jsonb_agg(
          jsonb_build_object(
            'id', name, 'rows', rows, 'bytes', bytes, 'writes_day', coalesce(day, 0), 'writes_hour', coalesce(hour, 0),
            'last_write', last)
          order by bytes desc, name), '[]')
        from sizes left join written using (name))));
end $$;

revoke execute on function cloud_usage_figures from public, anon;

-- An older address may come with the newer one's beginning.
create function internal.plain_address(_address text) returns text
language sql immutable as $$
  select regexp_replace(lower(_address), '^::ffff:(?=\d+\.)', '')
$$;

-- Each call of a till comes by here, so it writes once a day, and waits for nobody else of its shop.
create function internal.note_address(_address text) returns void
language sql set search_path = public as $$
  insert into internal.used_addresses (address)
  select internal.plain_address(_address)
  where not exists (
    select from internal.used_addresses
    where address = internal.plain_address(_address) and used_at > now() - interval '1 day')
  on conflict (address) do update set used_at = now()
$$;

-- Addresses that are blocked now. A block here only stops sign-ins for a while; at the firewall it shuts out a whole shop with
-- its tills, so what one of ours has used is never to be closed there.
create function internal.blocked_addresses() returns table (address text, is_ours boolean)
language plpgsql set search_path = public as $$
begin
  perform internal.end_blocks();
  return query
    select blocked.address, exists (
      select from internal.used_addresses as used where used.address = blocked.address and used_at > now() - interval '30 days')
    from (select distinct internal.plain_address(ip_address) as address from blocked_ips where is_active) as blocked
    order by 1;
end $$;

create function internal.note_bot_check(_passed boolean) returns void
language sql set search_path = public as $$
  insert into internal.bot_checks as noted (hour, passed, failed)
  values (date_trunc('hour', now()), _passed::integer, (not _passed)::integer)
  on conflict (hour) do update set passed = noted.passed + excluded.passed, failed = noted.failed + excluded.failed
$$;

create function internal.bot_check_figures() returns jsonb
language sql stable set search_path = public as $$
  with days as (
    select day::date, coalesce(sum(passed), 0) as passed, coalesce(sum(failed), 0) as failed
    from generate_series(internal.day_of(now()) - 6, internal.day_of(now()), interval '1 day') as day
    left join internal.bot_checks on internal.day_of(hour) = day::date
    group by day)
  select jsonb_build_object(
    'stats_24h', (
      select jsonb_build_object(
        'total', coalesce(sum(passed + failed), 0), 'passed', coalesce(sum(passed), 0), 'failed', coalesce(sum(failed), 0))
      from internal.bot_checks where hour > now() - interval '24 hours'),
    'stats_7d', (select jsonb_build_object('total', sum(passed + failed), 'passed', sum(passed)) from days),
    'daily_breakdown', (
      select jsonb_agg(jsonb_build_object('date', day, 'passed', passed, 'failed', failed) order by day) from days))
$$;
