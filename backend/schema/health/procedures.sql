-- What the platform's operator reads of errors and speed.

-- Errors that nobody has resolved. One row is one cause on one day, and `reports` is how often those were met.
create function error_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the errors of all companies' using errcode = '42501';
  end if;
  return (
    select jsonb_build_object(
      'open', count(*),
      'reports', coalesce(sum(occurrences), 0),
      'critical', count(*) filter (where severity = 'critical'),
      'demo', count(*) filter (where of_demo),
      'user', count(*) filter (where not of_demo and user_email is not null),
      'system', count(*) filter (where not of_demo and user_email is null),
      'demo_requests', (select count(*) from customers where is_demo or demo_tenant_id is not null))
    from (
      select *, starts_with(error_type, 'DEMO_SEED') or starts_with(error_type, 'DEMO_RESET') as of_demo
      from error_logs where not is_resolved) as open_errors);
end $$;

-- Demo companies, and those for whom one was made, with what went wrong when they were filled.
create function demo_requests()
returns table (
  id uuid, name text, business_type text, contact_email text, created_at timestamptz, is_demo boolean, has_demo boolean,
  stores integer, open_errors integer, resolved_errors integer)
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the demo companies' using errcode = '42501';
  end if;
  return query
    with failures as (
      select is_resolved, context ->> 'tenant_id' as tenant, context ->> 'demo_tenant_id' as demo
      from error_logs where starts_with(error_type, 'DEMO_SEED'))
    select
      client.id, client.name, client.business_type, client.contact_email, client.created_at, client.is_demo,
      client.demo_tenant_id is not null,
      (select count(*)::integer from branches where customer_id = client.id),
      (select count(*)::integer from failures where client.id::text in (tenant, demo) and not is_resolved),
      (select count(*)::integer from failures where client.id::text in (tenant, demo) and is_resolved)
    from customers as client
    where client.is_demo or client.demo_tenant_id is not null
    order by client.created_at desc, client.id;
end $$;

-- The value below which so many percent of the calls lie, each value standing for as many calls as its weight.
create function internal.weighted_percentile(_values numeric[], _weights integer[], _percent integer) returns integer
language sql immutable as $$
  select round(value)::integer
  from (
    select value, sum(weight) over (order by value, place) as up_to, sum(weight) over () as total
    from unnest(_values, _weights) with ordinality as given (value, weight, place)) as counted
  where up_to > floor(total * _percent / 100.0)
  order by up_to limit 1
$$;

-- Browsers keep every call that failed or was slow, and one in a thousand of the others, which stands for them all
-- (`context.one_in`). Samples without that word come from an earlier release, which left out all fast calls: nothing could be
-- measured against them.
create function performance_figures(_minutes integer) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _start timestamptz := now() - make_interval(mins => _minutes);
  _buckets integer := least(60, greatest(12, round(_minutes / 10.0)));
  _seconds numeric := _minutes * 60.0 / _buckets;
begin
  if not access.is_operator() then
    raise exception 'permission denied for the platform''s speed' using errcode = '42501';
  end if;
  return (
    with samples as materialized (
      select
        metric_type, name, duration_ms, success is not true as failed,
        case context ->> 'one_in' when '1000' then 1000 else 1 end as calls,
        least(_buckets - 1, greatest(0, floor(extract(epoch from created_at - _start) / _seconds)))::integer as bucket
      from performance_metrics
      where created_at >= _start and (metric_type <> 'api' or context ? 'one_in')),
    buckets as (
      select
        bucket, sum(calls) as calls, sum(calls) filter (where failed) as failed,
        internal.weighted_percentile(
          array_agg(duration_ms) filter (where api), array_agg(samples.calls) filter (where api), 95) as api_p95,
        internal.weighted_percentile(
          array_agg(duration_ms) filter (where db), array_agg(samples.calls) filter (where db), 95) as db_p95
      from samples, lateral (
        select metric_type = 'api' and duration_ms is not null as api, metric_type = 'db' and duration_ms is not null as db) as kind
      group by bucket),
    endpoints as (
      select
        metric_type as type, name, sum(calls) as calls, coalesce(sum(calls) filter (where failed), 0) as failures,
        internal.weighted_percentile(array_agg(duration_ms), array_agg(samples.calls), 95) as p95
      from samples where duration_ms is not null
      group by metric_type, name
      order by p95 desc, name limit 10),
    speeds as (
      select
        metric_type,
        jsonb_build_object(
          'p50', internal.weighted_percentile(array_agg(duration_ms), array_agg(calls), 50),
          'p95', internal.weighted_percentile(array_agg(duration_ms), array_agg(calls), 95)) as speed
      from samples where duration_ms is not null group by metric_type)
    select jsonb_build_object(
      'samples', count(*),
      'calls', coalesce(sum(calls), 0),
      'failed', coalesce(sum(calls) filter (where failed), 0),
      'api', (select speed from speeds where metric_type = 'api'),
      'db', (select speed from speeds where metric_type = 'db'),
      'buckets', (
        select jsonb_agg(
          jsonb_build_object(
            'at', _start + place * _seconds * interval '1 second', 'api_p95', api_p95, 'db_p95', db_p95,
            'calls', coalesce(buckets.calls, 0), 'failed', coalesce(buckets.failed, 0))
          order by place)
        from generate_series(0, _buckets - 1) as place left join buckets on bucket = place),
      'endpoints', (select coalesce(jsonb_agg(to_jsonb(endpoints) order by p95 desc, name), '[]') from endpoints))
    from samples);
end $$;

-- The AI reviews that were run, and the grave issues they found: each once, as it was last told, with the day it was first met.
create function ai_test_figures() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the AI reviews' using errcode = '42501';
  end if;
  return (
    with found as (
      select issue, place, test_scope, created_at,
        min(created_at) over (partition by issue ->> 'title') as first_met,
        row_number() over (partition by issue ->> 'title' order by created_at desc, place) as age
      from ai_test_results, jsonb_path_query(results, '$.issues[*] ? (@.severity == "critical" || @.severity == "high")')
        with ordinality as issues (issue, place))
    select jsonb_build_object(
      'runs', count(*),
      'failed', count(*) filter (where status = 'fail'),
      'warnings', count(*) filter (where status = 'warning'),
      'newest', max(created_at),
      'issues', (
        select coalesce(
          jsonb_agg(issue || jsonb_build_object('scope', test_scope, 'first_met', first_met) order by created_at desc, place),
          '[]')
        from found where age = 1))
    from ai_test_results);
end $$;

revoke execute on function error_figures, demo_requests, performance_figures, ai_test_figures from public, anon;
