-- What the active agreements bring, and how many have ended.
create function agreement_figures() returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.operators_only();
  return jsonb_build_object(
    'monthly', coalesce(round(sum(monthly) filter (where status = 'active'), 2), 0),
    'yearly', coalesce(round(12 * sum(monthly) filter (where status = 'active'), 2), 0),
    'active', count(*) filter (where status = 'active'), 'cancelled', count(*) filter (where status = 'cancelled'))
  from (select status, amount / internal.cycle_months(billing_cycle) as monthly from platform_subscriptions) as agreement;
end $$;
revoke execute on function agreement_figures from public, anon;

-- The period from an agreement's `next_billing_date` on is paid by a payment that names this day. Once the day has come the
-- next one is due, some at a time.
create function internal.move_paid_agreements(_now timestamptz default now()) returns integer
language sql set search_path = public as $$
  with moved as (
    update platform_subscriptions as agreement
    set next_billing_date = internal.next_agreement_day(agreement, next_billing_date)
    where id in (
      select due.id from platform_subscriptions as due
      where due.status = 'active' and due.next_billing_date <= internal.day_of(_now) and exists (
        select from payment_transactions as payment
        where subscription_id = due.id and payment.billing_date = due.next_billing_date and payment.status = 'complete')
      limit 200 for update skip locked)
    returning 1)
  select count(*)::integer from moved
$$;
