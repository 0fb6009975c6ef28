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
