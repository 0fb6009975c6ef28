create function internal.cycle_months(_billing_cycle text) returns integer
language sql immutable as $$
  select case when _billing_cycle in ('yearly', 'annually') then 12 when _billing_cycle = 'quarterly' then 3 else 1 end
$$;

-- What a company pays a month for its plan, without VAT.
create function internal.monthly_plan_price(_customer_id uuid) returns numeric
language sql stable set search_path = public as $$
  select internal.monthly_bill(id) from internal.chosen_plans
  where tenant_id = _customer_id and standing in ('active', 'past_due')
$$;

-- What a client pays a month, without VAT: the agreements that an operator has entered, as they stand there, and his plan.
create function internal.monthly_income(_customer_id uuid) returns numeric
language sql stable set search_path = public as $$
  select round(
    coalesce(internal.monthly_plan_price(_customer_id), 0)
    + coalesce(sum(amount / internal.cycle_months(billing_cycle)), 0), 2)
  from platform_subscriptions
  where customer_id = _customer_id and status = 'active' and plan_name <> 'trial'
$$;
