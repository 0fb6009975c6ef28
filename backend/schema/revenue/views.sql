-- Which clients have a plan now, also one that they only try or owe for.
create view internal.subscribers as
select chosen.id, clients.name as client, plan, standing as status, chosen.created_at
from internal.chosen_plans as chosen join internal.clients on clients.id = tenant_id
where standing in ('active', 'trial', 'past_due', 'suspended');

-- The newest measure of all that plans limit. Years of older ones lie behind it, so each is looked up by itself.
create view internal.newest_signals as
select
  newest.id, clients.name as client, replace(newest.signal_type, '_', ' ') as signal, signal_value, plan_limit_value,
  utilisation_pct, recorded_at
from internal.clients cross join (values ('stores'), ('terminals')) as limited (signal_type)
cross join lateral (
  select * from product_usage_signals as signal
  where signal.tenant_id = clients.id and signal.signal_type = limited.signal_type
  order by recorded_at desc limit 1) as newest;

create view internal.open_recommendations as
select
  recommendation.id, clients.name as client, replace(reason_code, '_', ' ') as reason, reason_text, urgency_score,
  plan.name as plan, plan.monthly_price, recommendation.created_at
from upgrade_recommendations as recommendation join internal.clients on clients.id = tenant_id
left join subscription_plans as plan on plan.id = recommended_plan_id
where recommendation.status = 'pending';

-- For the operator's lists. The row rules of `customers` would be gone through for each of ten thousand.
create function internal.subscribers_of_operator() returns setof internal.subscribers
language sql stable security definer set search_path = public, pg_temp as $$
  select * from internal.subscribers where (select access.is_operator())
$$;
create function internal.signals_of_operator() returns setof internal.newest_signals
language sql stable security definer set search_path = public, pg_temp as $$
  select * from internal.newest_signals where (select access.is_operator())
$$;
create function internal.recommendations_of_operator() returns setof internal.open_recommendations
language sql stable security definer set search_path = public, pg_temp as $$
  select * from internal.open_recommendations where (select access.is_operator())
$$;
create view subscribers with (security_invoker = true) as
select *, internal.monthly_bill(id) as monthly from internal.subscribers_of_operator();
create view usage_signals with (security_invoker = true) as select * from internal.signals_of_operator();
create view upsell_opportunities with (security_invoker = true) as select * from internal.recommendations_of_operator();
