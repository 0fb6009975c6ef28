-- A call without a tenant is the platform's own: it counts as usage and is billed to nobody.
create view v_ai_billing_itemized with (security_invoker = true) as
  select
    id::text as id,
    'subscription_usage_logs' as source,
    recorded_at as occurred_at,
    feature,
    case when tenant_id is null then 'entry' else 'billed' end as status,
    tenant_id,
    user_id,
    caller_ip,
    count as units,
    metadata
  from subscription_usage_logs
  where metric = 'ai_call';
