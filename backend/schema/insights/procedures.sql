create function internal.demand_operator() returns void
language plpgsql stable set search_path = public as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for the figures of all companies' using errcode = '42501';
  end if;
end $$;

create function internal.platform_size() returns jsonb
language sql stable set search_path = public as $$
  select jsonb_build_object(
    'clients', (select count(*) from internal.clients),
    'stores', (select count(*) from internal.client_stores),
    'people', (select count(*) from internal.working_people),
    'terminals', count(*),
    'terminals_in_service', count(*) filter (where is_active))
  from internal.client_terminals
$$;

create function platform_counts() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return internal.platform_size();
end $$;

-- How large the platform is, and what it did within 30 days, in all and by day.
create function platform_activity() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _month constant timestamptz := now() - interval '30 days';
  _week constant timestamptz := now() - interval '7 days';
begin
  perform internal.demand_operator();
  return (
    with paid as materialized (
      select paid_at as at, subscription_invoices.amount
      from subscription_invoices join customers on customers.id = tenant_id
      where subscription_invoices.status = 'paid' and paid_at >= _month and not is_demo
        -- The pro forma of the same bill is paid with it.
        and document_type = 'tax_invoice'),
    joined as materialized (select created_at as at from internal.working_people where created_at >= _month),
    -- One row stands for all reports of its cause on a day.
    errors as materialized (
      select created_at as at, severity, occurrences from error_logs where created_at >= _month),
    happened as (
      select at, amount, 1 as invoices, 0 as signups, 0 as errors from paid
      union all select at, 0, 0, 1, 0 from joined
      union all select at, 0, 0, 0, occurrences from errors),
    by_day as (
      select
        (at at time zone 'UTC')::date as day, sum(amount) as revenue, sum(invoices) as invoices, sum(signups) as signups,
        sum(errors) as errors
      from happened group by 1),
    severities as (
      select severity, coalesce(sum(occurrences) filter (where at >= _week), 0) as reports
      from errors group by severity),
    mails as (
      select coalesce(status, 'unknown') as status, count(*) as sent, count(*) filter (where created_at >= _week) as of_week
      from email_audit_log where created_at >= _month group by 1),
    sizes as (
      select
        id, name, (select count(*) from internal.client_stores where customer_id = clients.id) as stores,
        coalesce(people, 0) as people
      from internal.clients
      left join (select customer_id, count(*) as people from internal.working_people group by 1) as staffed
        on customer_id = clients.id)
    select jsonb_build_object(
      'size', internal.platform_size(),
      'approvals', (select count(*) from approval_requests where status = 'pending'),
      'errors_open', (select count(*) from error_logs where not is_resolved),
      'errors_critical', (select count(*) from error_logs where not is_resolved and severity = 'critical'),
      'revenue', (select coalesce(sum(amount), 0) from paid),
      'invoices', (select count(*) from paid),
      'signups', (select count(*) from joined),
      'emails', (select coalesce(sum(sent), 0) from mails),
      'days', (
        select jsonb_agg(
          jsonb_build_object(
            'day', to_char(day, 'MM-DD'), 'revenue', coalesce(revenue, 0), 'invoices', coalesce(invoices, 0),
            'signups', coalesce(signups, 0), 'errors', coalesce(errors, 0))
          order by day)
        from (
          select (now() at time zone 'UTC')::date - ago as day from generate_series(0, 29) as ago) as days
        left join by_day using (day)),
      'severities', (
        select coalesce(jsonb_agg(
          jsonb_build_object('name', severity, 'value', reports)
          order by array_position(array['low', 'medium', 'high', 'critical'], severity), severity), '[]')
        from severities where reports > 0),
      'mails', (
        select coalesce(jsonb_agg(jsonb_build_object('name', status, 'value', of_week) order by of_week desc, status), '[]')
        from mails where of_week > 0),
      'largest', (
        select coalesce(jsonb_agg(to_jsonb(largest) order by stores + people desc, name, id), '[]')
        from (select * from sizes order by stores + people desc, name, id limit 8) as largest),
      'newest_errors', (
        select coalesce(jsonb_agg(to_jsonb(newest) order by timestamp desc, id), '[]')
        from (
          select id, error_type, left(error_message, 300) as error_message, severity, is_resolved, user_email, timestamp
          from error_logs order by timestamp desc, id limit 6) as newest)));
end $$;

-- How the platform has grown, month by month, and who has the most stores. Who has left since belongs to the growth of his
-- time: without him the past would shrink.
create function platform_growth() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return (
    with began as (
      select 'clients' as what, created_at from customers where not is_demo
      union all
      select 'people', profiles.created_at from profiles left join customers on customers.id = customer_id
      where is_demo is not true),
    months as (
      select what, to_char(internal.day_of(created_at), 'YYYY-MM') as month, count(*) as came from began group by 1, 2),
    running as (select what, month, sum(came) over (partition by what order by month) as total from months),
    owners as (
      select
        clients.id, clients.name, count(*) as stores, row_number() over (order by count(*) desc, clients.name, clients.id) as place
      from internal.client_stores join internal.clients on clients.id = customer_id
      group by clients.id, clients.name),
    slices as (
      select case when place <= 10 then id end as id, min(case when place <= 10 then name end) as name,
        sum(stores) as stores, min(place) as place, count(*) as companies
      from owners group by 1)
    select jsonb_build_object(
      'clients', (
        select coalesce(jsonb_agg(jsonb_build_object('month', month, 'total', total) order by month), '[]')
        from running where what = 'clients'),
      'people', (
        select coalesce(jsonb_agg(jsonb_build_object('month', month, 'total', total) order by month), '[]')
        from running where what = 'people'),
      'stores', (
        select coalesce(jsonb_agg(
          jsonb_build_object('id', id, 'name', name, 'stores', stores, 'companies', companies) order by place), '[]')
        from slices)));
end $$;

-- Who pays how much, who tries the platform out and who has left; and the support tickets of so many days.
create function platform_portfolio(_days integer) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return (
    with portfolio as materialized (
      select
        customers.id, name, is_active, customers.created_at, plan, status, internal.monthly_income(customers.id) as monthly,
        is_active and (status = 'trial' or plan = 'trial') is true as tries,
        is_active and (status in ('active', 'past_due') and plan <> 'trial') is true as pays,
        not is_active or (status = 'cancelled') is true as has_left
      from customers left join internal.client_plans on customer_id = customers.id
      where not is_demo),
    plans as (
      select coalesce(plan, 'unknown') as name, count(*) as clients from portfolio where is_active group by 1)
    select jsonb_build_object(
      'total', count(*),
      'active', count(*) filter (where is_active),
      'paid', count(*) filter (where pays),
      'trial', count(*) filter (where tries),
      'churned', count(*) filter (where has_left),
      'monthly', coalesce(sum(monthly) filter (where pays), 0),
      'stores', (select count(*) from internal.client_stores),
      'tickets', (
        select jsonb_build_object(
          'total', count(*),
          'open', count(*) filter (where status in ('open', 'new')),
          'critical', count(*) filter (where priority in ('critical', 'high')))
        from support_tickets where created_at >= now() - make_interval(days => _days)),
      'plans', (
        select coalesce(jsonb_agg(
          jsonb_build_object('name', name, 'clients', clients) order by clients desc, name), '[]') from plans),
      'newest', (
        select coalesce(jsonb_agg(
          jsonb_build_object('id', id, 'name', name, 'plan', plan, 'status', status, 'monthly', monthly)
          order by created_at desc, id), '[]')
        from (select * from portfolio order by created_at desc, id limit 15) as newest))
    from portfolio);
end $$;

revoke execute on function platform_counts, platform_activity, platform_growth, platform_portfolio from public, anon;
