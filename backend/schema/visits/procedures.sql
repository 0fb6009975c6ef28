-- Who visits the application, and from where.

-- Hosts are compared from a dot on: "reddit.com" holds the letters of "t.co" too.
create function internal.visit_source(_utm_source text, _by_facebook boolean, _by_google boolean, _referrer_host text) returns text
language sql immutable as $$
  select case
    when _utm_source <> '' then _utm_source
    when _by_facebook then 'facebook (ad)'
    when _by_google then 'google (ad)'
    when _referrer_host is null or _referrer_host = '' then 'direct'
    when _referrer_host ~ '(^|\.)google\.' then 'google (organic)'
    when _referrer_host ~ 'facebook|instagram|(^|\.)fb\.com$' then 'facebook'
    when _referrer_host ~ '(^|\.)bing\.' then 'bing'
    when _referrer_host ~ 'twitter|(^|\.)(t\.co|x\.com)$' then 'twitter/x'
    when _referrer_host ~ 'linkedin' then 'linkedin'
    else _referrer_host
  end
$$;

-- Lists hold the names that were met most; of equal ones the newest comes first. Days are those of UTC. Visitors and sessions
-- are told apart by a number made of their ids, which takes half the time.
create function internal.count_visits(_days integer) returns jsonb
language sql stable set search_path = public, pg_temp set work_mem = '128MB' as $$
  with names as materialized (
    select
      grouping(referrer_host) = 0 as is_source, grouping(path) = 0 as is_page,
      case
        when grouping(utm_campaign) = 0 then 'campaigns'
        when grouping(country) = 0 then 'countries'
        when grouping(city) = 0 then 'cities'
        when grouping(device_type) = 0 then 'devices'
        when grouping(browser) = 0 then 'browsers'
      end as list,
      coalesce(path, utm_campaign, country, city, device_type, browser) as name,
      event_name, utm_source, by_facebook, by_google, referrer_host, count(*) as events, max(created_at) as newest
    from (
      select *, coalesce(fbclid <> '', false) as by_facebook, coalesce(gclid <> '', false) as by_google
      from analytics_events where created_at >= now() - make_interval(days => _days)) as events
    group by grouping sets (
      (event_name, utm_source, by_facebook, by_google, referrer_host), (event_name, path),
      (utm_campaign), (country), (city), (device_type), (browser))),
  days as (
    select
      (created_at at time zone 'UTC')::date as day, count(*) as views, count(distinct hashtextextended(visitor_id, 0)) as visitors
    from analytics_events where created_at >= now() - make_interval(days => _days) and event_name = 'pageview'
    group by 1),
  counted as (
    select 'sources' as list, internal.visit_source(utm_source, by_facebook, by_google, referrer_host) as name,
      sum(events) as value, max(newest) as newest
    from names where is_source and event_name = 'pageview' group by 2
    union all
    select 'pages', name, events, newest from names where is_page and event_name = 'pageview'
    union all
    select list, name, events, newest from names where list is not null),
  ranked as (
    select *, row_number() over (partition by list order by value desc, newest desc) as place from counted),
  lists as (
    select list, jsonb_agg(jsonb_build_object('name', coalesce(name, '(none)'), 'value', value) order by place) as rows
    from ranked where place <= case when list in ('devices', 'browsers') then 5 else 10 end group by list)
  select (
    select jsonb_build_object(
    'counted_at', now(),
    'pageviews', coalesce(sum(events) filter (where event_name = 'pageview'), 0),
    'facebook_ads', coalesce(sum(events) filter (where by_facebook or lower(utm_source) = 'facebook'), 0),
    'conversions', coalesce(sum(events) filter (
      where event_name in ('Lead', 'CompleteRegistration', 'Purchase', 'Subscribe', 'Contact', 'InitiateCheckout')), 0),
    'days', (
      select coalesce(jsonb_agg(jsonb_build_object('day', day, 'views', views, 'visitors', visitors) order by day), '[]')
      from days),
    'lists', (select coalesce(jsonb_object_agg(list, rows), '{}') from lists))
  from names where is_source) || (
    select jsonb_build_object(
      'visitors', count(distinct hashtextextended(visitor_id, 0)), 'sessions', count(distinct hashtextextended(session_id, 0)))
    from analytics_events where created_at >= now() - make_interval(days => _days))
$$;

-- Counts a long window once a night, as of midnight in UTC. Nobody waits for it.
create function internal.note_visits(_days integer) returns void
language sql set search_path = public, pg_temp as $$
  insert into internal.visit_counts (days, figures)
  select _days, internal.count_visits(_days)
  where not exists (
    select from internal.visit_counts
    where days = _days and (figures ->> 'counted_at')::timestamptz >= date_trunc('day', now(), 'UTC'))
  on conflict (days) do update set figures = excluded.figures
$$;

-- A long window is counted at once while it holds few events, and else once a night. Null where that has never happened.
create function visit_figures(_days integer) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the visits of the site' using errcode = '42501';
  end if;
  if _days > 14 and exists (
    select from analytics_events where created_at >= now() - make_interval(days => _days) offset 100000) then
    return (select figures || '{"nightly": true}' from internal.visit_counts where days = _days);
  end if;
  return internal.count_visits(_days);
end $$;

revoke execute on function visit_figures from public, anon;
