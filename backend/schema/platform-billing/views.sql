-- What the operator has agreed with clients by hand, with their names, for the list.
create view client_agreements with (security_invoker = true) as
select agreement.*, customers.name as client
from platform_subscriptions as agreement left join customers on customers.id = customer_id;

-- Subscriptions to the plans with the names by which people look for them. The clock charges nobody for a day that lies before
-- the first one that was set for it: a person has to give such a subscription another day.
create view company_subscriptions with (security_invoker = true) as
select
  subscription.*, internal.company_name(tenant_id) as client, plan.name as plan, replace(subscription.status, '_', ' ') as state,
  subscription.status <> 'cancelled' and cancellation_requested_at is null and next_billing_date < billing_from
    as is_before_billing
from tenant_subscriptions as subscription
left join subscription_plans as plan on plan.id = plan_id
left join platform_settings on true;
