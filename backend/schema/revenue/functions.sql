-- What a subscription's bill comes to a month, without VAT, from the day on which its trial is over. Null where no price
-- was agreed yet.
create function internal.monthly_bill(_subscription_id uuid) returns numeric
language plpgsql stable security definer set search_path = public as $$
begin
  return (
    select ((bill ->> 'subtotal')::numeric - (bill ->> 'discount')::numeric) / internal.cycle_months(billing_cycle)
    from tenant_subscriptions as subscription cross join lateral internal.subscription_bill(subscription.id) as bill
    where subscription.id = _subscription_id and bill ->> 'total' is not null);
end $$;
