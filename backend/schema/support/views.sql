-- A call without a tenant is the platform's own: it counts as usage and is billed to nobody. Names and metadata stand here as
-- people look for them. Some services tell how a call ended behind the feature's name.
create view v_ai_billing_itemized with (security_invoker = true) as
  select
    usage.id::text as id,
    'subscription_usage_logs' as source,
    usage.recorded_at as occurred_at,
    usage.feature,
    coalesce(regexp_replace(usage.feature, ':(success|error)$', ''), 'unknown') as feature_key,
    case when usage.tenant_id is null then 'entry' else 'billed' end as status,
    usage.tenant_id,
    customers.name as tenant_name,
    usage.user_id,
    profiles.email as user_email,
    profiles.full_name as user_name,
    coalesce(nullif(concat_ws(' · ', profiles.full_name, profiles.email), ''), left(usage.user_id::text, 8)) as user_words,
    usage.caller_ip,
    usage.count as units,
    usage.metadata,
    usage.metadata::text as metadata_text
  from subscription_usage_logs as usage
  left join customers on customers.id = usage.tenant_id
  left join profiles on profiles.id = usage.user_id
  where usage.metric = 'ai_call';
