-- What counts wherever the platform's operator reads how large the platform is. Companies that have left, demos and the
-- stores on which a company tries things out would make it larger than it is.

create view internal.clients as
select * from customers where is_active and not is_demo;

create view internal.client_stores as
select branches.* from branches join internal.clients on clients.id = branches.customer_id
where branches.is_active and not branches.is_demo and not branches.is_sandbox;

create view internal.client_terminals as
select terminals.* from terminals join internal.client_stores on client_stores.id = terminals.branch_id;

-- Who was dismissed keeps his profile, for old sales name him, and has no role. The platform's own people have no company.
create view internal.working_people as
select profiles.* from profiles
where exists (select from user_roles where user_id = profiles.id)
  and (customer_id is null or customer_id in (select id from internal.clients));

-- The plan that a company has chosen last, itself or with an operator.
create view internal.chosen_plans as
select distinct on (tenant_id)
  subscription.*, plan.name as plan, plan.monthly_price, plan.yearly_price,
  -- Nobody has to be there on the day on which a cancellation takes effect.
  case when cancellation_effective_date <= current_date then 'cancelled' else status end as standing
from tenant_subscriptions as subscription left join subscription_plans as plan on plan.id = plan_id
order by tenant_id, subscription.created_at desc, subscription.id;

-- One plan for each client: one that he pays for before any other, and what an operator has agreed with him before what he chose.
create view internal.client_plans as
select distinct on (customer_id) customer_id, plan, status
from (
  select customer_id, id, plan_name as plan, status, created_at, 1 as home from platform_subscriptions
  union all
  select tenant_id, id, plan, standing, created_at, 2 from internal.chosen_plans) as held
order by
  customer_id, (status in ('active', 'past_due') and plan <> 'trial') is true desc, status in ('active', 'past_due') desc, home,
  created_at desc, id;
