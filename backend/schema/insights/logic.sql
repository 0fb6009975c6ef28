create function internal.cycle_months(_billing_cycle text) returns integer
language sql immutable as $$
  select case when _billing_cycle in ('yearly', 'annually') then 12 when _billing_cycle = 'quarterly' then 3 else 1 end
$$;

-- What a company's bill comes to a month from the day on which its trial is over, without VAT.
create function internal.monthly_plan_price(_customer_id uuid) returns numeric
language sql stable set search_path = public as $$
  select coalesce((bill ->> 'subtotal')::numeric - (bill ->> 'discount')::numeric, 0) / internal.cycle_months(billing_cycle)
  from internal.chosen_plans as plan cross join lateral internal.subscription_bill(plan.id) as bill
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
