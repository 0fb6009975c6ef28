-- What managers were asked for or have allowed: requests, refunds, voids and whatever their PIN has opened at a till, with who
-- asked and who agreed.
create view manager_overrides with (security_invoker = true) as
  select
    request.id, request.tenant_id as customer_id, store_id as branch_id, request.created_at, 'Approval Request' as kind,
    'Approval Request' as type, trim(concat_ws(' ', request_type, '(' || nullif(entity_type, '') || ')')) as entity,
    null as reason, coalesce(asking.full_name, asking.email) as requested_by,
    coalesce(deciding.full_name, deciding.email) as approved_by, null::numeric as amount, request.status
  from approval_requests as request
  left join lateral (
    select acted_by from approval_actions where request_id = request.id order by created_at desc limit 1) as decision on true
  left join profiles as asking on asking.id = requested_by
  left join profiles as deciding on deciding.id = acted_by
  union all
  select
    refund.id, refund.tenant_id, refund.branch_id, refund.created_at, 'Refund', 'Refund', 'Sale refund', reason,
    coalesce(asking.full_name, asking.email), coalesce(deciding.full_name, deciding.email), total_amount, refund.status
  from refunds as refund
  left join profiles as asking on asking.id = refunded_by
  left join profiles as deciding on deciding.id = approved_by
  union all
  select
    void.id, void.tenant_id, void.branch_id, void.created_at, 'Void', 'Void' || coalesce(' — ' || nullif(void_type, ''), ''),
    'Sale void', reason,
    coalesce(asking.full_name, asking.email), coalesce(deciding.full_name, deciding.email), null, void.status
  from voids as void
  left join profiles as asking on asking.id = voided_by
  left join profiles as deciding on deciding.id = approved_by
  union all
  select
    entry.id, entry.customer_id, entry.branch_id, entry.created_at, 'Override', 'Override',
    upper(left(action_type, 1)) || replace(substr(action_type, 2), '_', ' '), new_data ->> 'reason',
    coalesce(asking.full_name, asking.email), coalesce(deciding.full_name, deciding.email),
    case when jsonb_typeof(new_data -> 'total_amount') = 'number' then (new_data ->> 'total_amount')::numeric end,
    case when new_data ->> 'manager_confirmed' = 'true' then 'approved' else 'not confirmed' end
  from audit_logs as entry
  left join profiles as asking on asking.id = user_id
  left join profiles as deciding on deciding.id::text = new_data ->> 'authorized_by_id'
  where table_name = 'pos_terminal' and new_data ->> 'override_method' = 'manager_pin';

-- What somebody did, and which prices were changed, with the names by which people look for it.
create view audit_trail with (security_invoker = true) as
  select
    entry.id, entry.customer_id, entry.branch_id, entry.created_at, action_type, table_name, record_id,
    coalesce(nullif(full_name, ''), email) as person
  from audit_logs as entry left join profiles on profiles.id = user_id;

create view price_changes with (security_invoker = true) as
  select
    change.id, change.customer_id, changed_at, field, old_value, new_value, changed_by_email, source,
    coalesce(nullif(name, ''), sku, left(product_id::text, 8)) as product
  from price_change_history as change left join products on products.id = product_id;
