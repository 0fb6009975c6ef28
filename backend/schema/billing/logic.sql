-- What a company owes the platform for one period, line by line, and when the next one begins. Page, run, invoice, payment
-- page and the operator's figures all ask here.

-- The tills in service in each store that is paid for, and its kitchen screens: stations whose link was in use within the last
-- 30 days, after which it lasts for two more. The others only print.
create view internal.billed_stores as
select branches.id, branches.customer_id,
  (select count(*) from terminals where branch_id = branches.id and is_active and kind = 'pos')::integer as terminals,
  (select count(*) from kitchen_stations
   where branch_id = branches.id and is_active and kds_token_expires_at > now() - interval '28 days')::integer as screens
from branches
where is_active and not is_demo and not is_sandbox;

-- What one more of such a unit costs a month, without VAT.
create function internal.unit_price(_addon_type text) returns numeric
language sql stable set search_path = public as $$
  select coalesce(min(monthly_price), 0) from subscription_addons where addon_type = _addon_type and is_active
$$;

create function internal.rand_text(_amount numeric) returns text language sql immutable as $$
  select 'R' || trim_scale(_amount)
$$;

-- Sums have VAT in them until the last step: first the percentage goes off, then the amount, and what is left is rounded
-- and taken apart. `total` is null where no price was agreed yet. Amounts of lines, `subtotal` and `discount` are without VAT.
create function internal.subscription_bill(_subscription_id uuid) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _subscription tenant_subscriptions;
  _plan subscription_plans;
  _months integer;
  _included integer;
  _agreed numeric;
  _base numeric;
  _is_priced boolean;
  _terminals integer;
  _extra integer;
  _screens integer;
  _terminal_price numeric := internal.unit_price('terminal');
  _screen_price numeric := internal.unit_price('kds');
  _addons integer;
  _addon_cost numeric;
  _extras numeric;
  _full numeric;
  _subtotal numeric;
  _total numeric;
  _vat numeric;
  _times text;
begin
  select * into strict _subscription from tenant_subscriptions where id = _subscription_id;
  select * into _plan from subscription_plans where id = _subscription.plan_id;
  _months := internal.cycle_months(_subscription.billing_cycle);
  _included := coalesce(nullif(_plan.max_terminals_per_store, 0), 1);
  if _months = 12 then
    _agreed := _subscription.price_override_yearly;
    _base := coalesce(_plan.yearly_price, _plan.monthly_price * 12);
    _times := ' × 12 months';
  else
    _agreed := _subscription.price_override_monthly;
    _base := _plan.monthly_price;
    _times := '';
  end if;
  -- Unrounded, for the price that was agreed has to come out again.
  _base := coalesce(_agreed / 1.15, _base);
  _is_priced := _base is not null;
  _base := coalesce(_base, 0);

  select coalesce(sum(terminals), 0), coalesce(sum(greatest(0, terminals - _included)), 0), coalesce(sum(screens), 0)
  into _terminals, _extra, _screens
  from internal.billed_stores where customer_id = _subscription.tenant_id;
  select count(*), coalesce(sum(addon.monthly_price * active.quantity), 0) into _addons, _addon_cost
  from tenant_subscription_addons as active
  join subscription_addons as addon on addon.id = active.addon_id
  where active.tenant_subscription_id = _subscription_id and active.deactivated_at is null
    -- These are the prices of units that are counted.
    and addon.addon_type is distinct from 'terminal' and addon.addon_type is distinct from 'kds'
    and (active.branch_id is null or active.branch_id in (select id from internal.billed_stores));

  _extras := _months * (_extra * _terminal_price + _screens * _screen_price + _addon_cost);
  _full := round((_base + _extras) * 1.15, 2);
  _subtotal := _full - round(_full * 15 / 115, 2);
  _total := greatest(0, round(
    (_base + _extras) * 1.15 * (1 - coalesce(_subscription.discount_percent, 0) / 100)
    - coalesce(_subscription.discount_amount, 0), 2));
  _vat := round(_total * 15 / 115, 2);
  return jsonb_build_object(
    'lines', (
      select jsonb_agg(jsonb_build_object('label', label, 'how', how, 'amount', amount) order by place)
      from (values
        (1, 'Base: ' || coalesce(_plan.name, 'Unknown'), case when _agreed is not null then 'Your agreed price' end,
          _subtotal - _extras),
        (2, _extra || case _extra when 1 then ' extra terminal' else ' extra terminals' end,
          _extra || ' × ' || internal.rand_text(_terminal_price) || _times, _months * _extra * _terminal_price),
        (3, _screens || case _screens when 1 then ' KDS screen' else ' KDS screens' end,
          _screens || ' × ' || internal.rand_text(_screen_price) || _times, _months * _screens * _screen_price),
        (4, 'Add-ons', _addons || case _addons when 1 then ' branch activation' else ' branch activations' end || _times,
          _months * _addon_cost)
      ) as line (place, label, how, amount)
      where place = 1 or amount > 0),
    'subtotal', _subtotal, 'discount', _subtotal - (_total - _vat), 'vat', _vat, 'total', case when _is_priced then _total end,
    'terminals', _terminals, 'includedPerStore', _included, 'screens', _screens,
    'terminalPrice', _terminal_price, 'screenPrice', _screen_price);
end $$;

-- Card and bank transfer pay for 30 days, a debit order goes from one such day to the same of the next month.
create function internal.period_end(_subscription tenant_subscriptions, _start date) returns date
language sql stable set search_path = public as $$
  select case
    when _subscription.billing_cycle = 'yearly' then (_start + interval '1 year')::date
    when _subscription.payment_method = 'debit_order' and debit_order_day is not null then
      internal.day_of_month((_start + interval '1 month')::date, debit_order_day)
    else _start + 30 end
  from (select) as once left join debtor_billing_profiles on tenant_id = _subscription.tenant_id
$$;

-- The 31st is the last day where a month has no such day.
create function internal.day_of_month(_any_day date, _day integer) returns date language sql immutable as $$
  select least(
    date_trunc('month', _any_day)::date + _day - 1,
    (date_trunc('month', _any_day) + interval '1 month')::date - 1)
$$;

-- A bill is asked for on its day, by debit order on the day that was agreed with the bank, and moves with it.
create function set_first_try() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _day integer := (
    select debit_order_day from debtor_billing_profiles join tenant_subscriptions as subscription using (tenant_id)
    where subscription.id = new.tenant_subscription_id and subscription.payment_method = 'debit_order');
begin
  new.tries := 0;
  new.next_try_on := new.billing_date;
  if _day is not null then
    new.next_try_on := internal.day_of_month(new.billing_date, _day);
    if new.next_try_on < new.billing_date then
      new.next_try_on := internal.day_of_month((date_trunc('month', new.billing_date) + interval '1 month')::date, _day);
    end if;
  end if;
  return new;
end $$;
create trigger set_first_try before insert or update of billing_date on subscription_billing_runs
  for each row when (new.status in ('pending', 'failed')) execute function set_first_try();

-- Who pays by transfer must not be charged by card as well, so both places always say the same.
create function one_payment_method() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_table_name = 'debtor_billing_profiles' then
    update tenant_subscriptions set payment_method = new.payment_method
    where tenant_id = new.tenant_id and status <> 'cancelled' and payment_method is distinct from new.payment_method;
  else
    update debtor_billing_profiles set payment_method = new.payment_method
    where tenant_id = new.tenant_id and payment_method is distinct from new.payment_method;
  end if;
  return null;
end $$;
create trigger one_payment_method after update of payment_method on debtor_billing_profiles
  for each row execute function one_payment_method();
create trigger one_payment_method after insert or update of payment_method on tenant_subscriptions
  for each row when (new.status <> 'cancelled') execute function one_payment_method();

create function take_payment_method() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.payment_method := coalesce(
    (select payment_method from debtor_billing_profiles where tenant_id = new.tenant_id), 'payfast');
  return new;
end $$;
create trigger take_payment_method before insert on tenant_subscriptions
  for each row when (new.payment_method is null) execute function take_payment_method();

-- The bill that is open moves with its day: the same period would else have two.
create function move_open_bill() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  -- The row rules refuse everybody else, and nobody else may learn what is paid.
  if not access.is_server() and not access.is_operator() then
    return new;
  end if;
  if exists (
    select from subscription_billing_runs
    where tenant_subscription_id = new.id and billing_date = new.next_billing_date and status in ('paid', 'manual_confirmed'))
  then
    raise exception 'The period that begins on that day is paid already.' using errcode = '23514';
  end if;
  if exists (
    select from subscription_billing_runs
    where tenant_subscription_id = new.id and billing_date = old.next_billing_date and asked_at is not null
      and status in ('pending', 'failed'))
  then
    raise exception 'This bill is being paid just now. Try again in a few minutes.' using errcode = '55006';
  end if;
  delete from subscription_billing_runs
  where tenant_subscription_id = new.id and billing_date = new.next_billing_date and status = 'cancelled';
  update subscription_billing_runs set billing_date = new.next_billing_date
  where tenant_subscription_id = new.id and billing_date = old.next_billing_date and status in ('pending', 'failed');
  update subscription_invoices set due_date = new.next_billing_date
  where document_type = 'proforma' and billing_run_id in (
    select id from subscription_billing_runs
    where tenant_subscription_id = new.id and billing_date = new.next_billing_date);
  new.grace_deadline := null;
  return new;
end $$;
create trigger move_open_bill before update of next_billing_date on tenant_subscriptions
  for each row when (old.next_billing_date <> new.next_billing_date) execute function move_open_bill();

create function internal.withdraw_bills(_run_ids uuid[]) returns void language sql set search_path = public as $$
  update subscription_billing_runs set status = 'cancelled' where id = any (_run_ids);
  update subscription_invoices set status = 'cancelled', mail_wanted_at = null
  where status <> 'paid' and billing_run_id = any (_run_ids);
$$;

-- Who gives notice pays for nothing that begins later.
create function withdraw_open_bill() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.withdraw_bills(array(
    select id from subscription_billing_runs
    where tenant_subscription_id = new.id and status = 'pending' and asked_at is null
      and billing_date > internal.day_of(now())));
  return null;
end $$;
create trigger withdraw_open_bill after update of cancellation_requested_at on tenant_subscriptions
  for each row when (old.cancellation_requested_at is null and new.cancellation_requested_at is not null)
  execute function withdraw_open_bill();

-- Whether a company still tries the system out. So does the one in which it trains.
create function internal.is_on_trial(_tenant_id uuid) returns boolean
language sql stable set search_path = public as $$
  select exists (
    select from tenant_subscriptions
    where status = 'trial' and tenant_id in (
      select _tenant_id union all select id from customers where demo_tenant_id = _tenant_id))
$$;
