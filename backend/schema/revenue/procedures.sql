-- How many clients there are in each state of their subscription, and with each plan.
create function subscription_health() returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return (
    with subscribers as materialized (select plan, status from internal.subscribers)
    select jsonb_build_object(
      'active', count(*) filter (where status = 'active'),
      'trial', count(*) filter (where status = 'trial'),
      'past_due', count(*) filter (where status = 'past_due'),
      'suspended', count(*) filter (where status = 'suspended'),
      'plans', (
        select coalesce(jsonb_agg(jsonb_build_object('name', plan, 'clients', clients) order by clients desc, plan), '[]')
        from (select coalesce(plan, 'Unknown') as plan, count(*) as clients from subscribers group by 1) as counted))
    from subscribers);
end $$;
revoke execute on function subscription_health from public, anon;
