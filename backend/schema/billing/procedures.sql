-- How a company's bill comes to be, is asked for and paid. The clock calls the first ones (`backend/billing`); a bill is
-- settled in one place, whichever way the money comes. Everybody locks the subscription first, so that of two who act on one
-- period the second finds it done.

-- What a company may be charged for by the clock: nothing while the operator hasn't said from which day on, nothing of a
-- demonstration, and nothing of who has given notice.
create view internal.charged_subscriptions as
select subscription.*, profile.payfast_token, profile.payfast_token_active, profile.debit_order_active, profile.debit_order_day
from tenant_subscriptions as subscription
join customers on customers.id = subscription.tenant_id and customers.is_active and not customers.is_demo
join debtor_billing_profiles as profile on profile.tenant_id = subscription.tenant_id
where subscription.status <> 'cancelled' and cancellation_requested_at is null
  and next_billing_date >= (select billing_from from platform_settings);

-- Companies plan their payments, so the pro forma comes a week ahead.
create function internal.days_of_notice() returns integer language sql immutable as $$ select 7 $$;

-- The bill of the period that begins on this day. One that was withdrawn with a notice is opened again.
create function internal.open_bill(_subscription_id uuid, _billing_date date, _bill jsonb) returns uuid
language plpgsql set search_path = public as $$
begin
  insert into subscription_billing_runs as run (tenant_subscription_id, billing_date, amount, bill)
  values (_subscription_id, _billing_date, (_bill ->> 'total')::numeric, _bill)
  on conflict (tenant_subscription_id, billing_date) do update
    set status = 'pending', amount = excluded.amount, bill = excluded.bill
    where run.status = 'cancelled';
  return (
    select id from subscription_billing_runs
    where tenant_subscription_id = _subscription_id and billing_date = _billing_date);
end $$;

-- Opens bills that fall due within a week, some at a time, and says how many. What costs nothing needs none: its period just
-- goes on.
create function internal.open_bills(_now timestamptz default now()) returns integer
language plpgsql set search_path = public as $$
declare
  _today date := internal.day_of(_now);
  _subscription record;
  _done integer := 0;
begin
  for _subscription in
    select charged.id, charged.next_billing_date, bill, (bill ->> 'total')::numeric as total
    from internal.charged_subscriptions as charged cross join lateral internal.subscription_bill(charged.id) as bill
    where next_billing_date <= _today + internal.days_of_notice()
      and not exists (
        select from subscription_billing_runs as run
        where run.tenant_subscription_id = charged.id and billing_date = next_billing_date and run.status <> 'cancelled')
      and case when (bill ->> 'total')::numeric = 0 then next_billing_date <= _today else bill ->> 'total' is not null end
    limit 50
  loop
    perform from tenant_subscriptions where id = _subscription.id for update;
    if _subscription.total = 0 then
      perform internal.begin_period(_subscription.id, _subscription.next_billing_date);
    else
      perform internal.issue_subscription_document(
        internal.open_bill(_subscription.id, _subscription.next_billing_date, _subscription.bill), 'proforma');
    end if;
    _done := _done + 1;
  end loop;
  return _done;
end $$;

-- One of each kind for a bill: who asks again gets the one that stands. It is mailed afterwards, and again when `_mail_again`.
create function internal.issue_subscription_document(_run_id uuid, _document_type text, _mail_again boolean default false)
returns subscription_invoices language plpgsql set search_path = public as $$
declare
  _run record;
  _bill jsonb;
  _prefix text;
  _document subscription_invoices;
begin
  select run.*, subscription.tenant_id, coalesce(nullif(trim(customers.code), ''), profile.debtor_code) as code,
    case when _document_type = 'proforma' then send_proforma else send_tax_invoice end as is_wanted
  into strict _run
  from subscription_billing_runs as run
  join tenant_subscriptions as subscription on subscription.id = run.tenant_subscription_id
  join customers on customers.id = subscription.tenant_id
  join debtor_billing_profiles as profile on profile.tenant_id = subscription.tenant_id
  where run.id = _run_id;
  -- What stands is brought up to the bill, for that is what he has to pay.
  update subscription_invoices set
    subtotal = (_run.bill ->> 'subtotal')::numeric, discount_amount = (_run.bill ->> 'discount')::numeric,
    tax_amount = (_run.bill ->> 'vat')::numeric, amount = _run.amount, bill = _run.bill,
    status = case status when 'cancelled' then 'issued' else status end,
    mail_wanted_at = case
      when (_mail_again or status = 'cancelled') and _run.is_wanted then now() else mail_wanted_at end
  where billing_run_id = _run_id and document_type = _document_type and status <> 'paid'
  returning * into _document;
  if _document.id is not null then
    return _document;
  end if;
  select * into _document from subscription_invoices where billing_run_id = _run_id and document_type = _document_type;
  if _document.id is not null then
    return _document;
  end if;
  -- Two companies may have the same code. They then share a counter.
  _prefix := case _document_type when 'proforma' then 'PRO-' else 'INV-' end || upper(_run.code);
  insert into subscription_invoices (
    tenant_id, tenant_subscription_id, billing_run_id, invoice_number, document_type, due_date,
    subtotal, discount_amount, tax_amount, amount, bill, status, paid_at, payment_link, mail_wanted_at)
  values (
    _run.tenant_id, _run.tenant_subscription_id, _run_id,
    _prefix || '-' || internal.padded(internal.next_number('subscription document ' || _prefix), 6), _document_type,
    _run.billing_date, (_run.bill ->> 'subtotal')::numeric, (_run.bill ->> 'discount')::numeric,
    (_run.bill ->> 'vat')::numeric, _run.amount, _run.bill,
    case when _run.paid_at is null then 'issued' else 'paid' end, _run.paid_at,
    case _document_type when 'proforma' then '/dashboard?tab=my-subscription' end, case when _run.is_wanted then now() end)
  returning * into _document;
  return _document;
end $$;

-- Counts a bill anew, unless it was asked for already. A plan whose price isn't agreed yet has none: it waits for that.
create function internal.recount_bill(_run_id uuid) returns subscription_billing_runs
language plpgsql set search_path = public as $$
declare
  _run subscription_billing_runs;
  _bill jsonb;
begin
  select * into strict _run from subscription_billing_runs where id = _run_id;
  if _run.tries > 0 or _run.asked_at is not null then
    return _run;
  end if;
  _bill := internal.subscription_bill(_run.tenant_subscription_id);
  if _bill ->> 'total' is null then
    perform internal.withdraw_bills(array[_run_id]);
  else
    update subscription_billing_runs set bill = _bill, amount = (_bill ->> 'total')::numeric where id = _run_id;
  end if;
  select * into strict _run from subscription_billing_runs where id = _run_id;
  return _run;
end $$;

-- The next bill to be collected, counted anew on the day on which it falls due. It is marked as asked for before anybody is
-- asked: who finds that mark later asks what became of it, and never charges again without knowing. Null when there is none.
create function internal.take_due_bill(_now timestamptz default now()) returns jsonb
language plpgsql set search_path = public as $$
declare
  _today date := internal.day_of(_now);
  _due record;
  _subscription internal.charged_subscriptions;
  _run subscription_billing_runs;
  _means text;
begin
  -- Nobody is woken by his bank.
  if _now < internal.start_of(_today) + interval '6 hours' then
    return null;
  end if;
  select run.id, tenant_subscription_id into _due
  from subscription_billing_runs as run join tenant_subscriptions as subscription on subscription.id = tenant_subscription_id
  where run.status in ('pending', 'failed') and next_try_on <= _today and asked_at is null
    and tenant_subscription_id in (select id from internal.charged_subscriptions)
    -- The operator may end the tries. Another day for the bill begins them anew.
    and (run.tries = 0
      or not exists (select from subscription_failed_charges where billing_run_id = run.id and resolved_at is not null))
  order by next_try_on, run.id
  limit 1
  for update of subscription skip locked;
  if _due.id is null then
    return null;
  end if;
  select * into _subscription from internal.charged_subscriptions where id = _due.tenant_subscription_id;
  select * into _run from subscription_billing_runs
  where id = _due.id and status in ('pending', 'failed') and asked_at is null and next_try_on <= _today;
  -- Somebody settled it while this waited for the lock.
  if _run.id is null or _subscription.id is null then
    return jsonb_build_object('means', 'settled');
  end if;

  if _run.tries = 0 then
    _run := internal.recount_bill(_run.id);
    if _run.status = 'cancelled' then
      return jsonb_build_object('means', 'settled');
    end if;
    update tenant_subscriptions
    set terminal_count = (_run.bill ->> 'terminals')::integer, kds_count = (_run.bill ->> 'screens')::integer
    where id = _subscription.id;
    perform internal.issue_subscription_document(_run.id, 'proforma');
  end if;
  if _run.amount = 0 then
    perform internal.settle_bill(_run.id, 'paid', 'Nothing to pay', _now);
    return jsonb_build_object('means', 'settled');
  end if;
  _means := case
    when _subscription.payment_method = 'payfast' and _subscription.payfast_token_active then 'card'
    when _subscription.payment_method = 'debit_order' and _subscription.debit_order_active then 'debit order' end;
  if _means is null then
    perform internal.note_unpaid(_run.id, null, _now);
    return jsonb_build_object('means', 'none');
  end if;
  update subscription_billing_runs set asked_at = _now, status = 'pending' where id = _run.id;
  return jsonb_build_object(
    'means', _means, 'reference', _run.id, 'amount', _run.amount, 'tenantId', _subscription.tenant_id,
    'token', case _means when 'card' then _subscription.payfast_token end);
end $$;

-- A try that brought no money, with the gateway's reason where one was asked. The shop goes on selling: it gets its pro forma
-- again, and two more tries.
create function internal.note_unpaid(_run_id uuid, _reason text, _now timestamptz default now()) returns void
language plpgsql set search_path = public as $$
declare
  _today date := internal.day_of(_now);
  _run subscription_billing_runs;
begin
  perform from tenant_subscriptions
  where id = (select tenant_subscription_id from subscription_billing_runs where id = _run_id) for update;
  update subscription_billing_runs set
    status = case when _reason is null then status else 'failed' end, notes = coalesce(_reason, notes), asked_at = null,
    tries = tries + 1, next_try_on = case when tries < 2 then _today + 2 end
  where id = _run_id and status in ('pending', 'failed')
  returning * into _run;
  if _run.id is null then
    return;
  end if;
  if _reason is not null then
    insert into subscription_failed_charges as charge
      (tenant_subscription_id, billing_run_id, amount, reason, failed_at)
    values (_run.tenant_subscription_id, _run_id, _run.amount, _reason, _now)
    on conflict (billing_run_id) do update
      set retry_count = charge.retry_count + 1, reason = excluded.reason, failed_at = excluded.failed_at,
        amount = excluded.amount, resolved_at = case when _run.tries > 1 then charge.resolved_at end;
  end if;
  update tenant_subscriptions set
    status = case when status in ('trial', 'active') then 'past_due' else status end,
    grace_deadline = coalesce(grace_deadline, internal.start_of(_today + 5))
  where id = _run.tenant_subscription_id and status <> 'cancelled';
  perform internal.issue_subscription_document(_run_id, 'proforma', true);
  perform internal.note_for_partner('failed_payment', tenant_id, jsonb_build_object('amount', _run.amount, 'reason', _reason))
  from tenant_subscriptions where id = _run.tenant_subscription_id and _reason is not null;
end $$;

-- Nobody knows of such a payment, so none was made, and the bill may be asked for again.
create function internal.forget_question(_run_id uuid) returns void language sql set search_path = public as $$
  update subscription_billing_runs set asked_at = null where id = _run_id and status in ('pending', 'failed')
$$;

-- The one way in which a bill is paid, whatever the money came by. False when it was paid before: then nothing changes.
create function internal.settle_bill(_run_id uuid, _status text, _notes text, _now timestamptz default now()) returns boolean
language plpgsql set search_path = public as $$
declare
  _subscription tenant_subscriptions;
  _run subscription_billing_runs;
  _start date;
begin
  select subscription.* into strict _subscription
  from subscription_billing_runs as run
  join tenant_subscriptions as subscription on subscription.id = run.tenant_subscription_id
  where run.id = _run_id for update of subscription;
  -- Who pays early has the days that were his, and who pays late begins that day.
  select greatest(billing_date, internal.day_of(_now)) into strict _start from subscription_billing_runs where id = _run_id;
  update subscription_billing_runs set
    status = _status, notes = _notes, paid_at = _now, asked_at = null, next_try_on = null, period_start = _start,
    period_end = internal.period_end(_subscription, _start)
  where id = _run_id and status not in ('paid', 'manual_confirmed')
  returning * into _run;
  if _run.id is null then
    return false;
  end if;
  update subscription_failed_charges set resolved_at = _now where billing_run_id = _run_id and resolved_at is null;
  update subscription_invoices set status = 'paid', paid_at = _now, mail_wanted_at = null
  where billing_run_id = _run_id and document_type = 'proforma';
  if _run.amount > 0 then
    perform internal.issue_subscription_document(_run_id, 'tax_invoice');
    update tenant_subscriptions set first_payment_date = coalesce(first_payment_date, internal.day_of(_now))
    where id = _subscription.id;
  end if;
  perform internal.begin_period(_subscription.id, _start);
  return true;
end $$;

create function internal.begin_period(_subscription_id uuid, _start date) returns void
language plpgsql set search_path = public as $$
declare
  _subscription tenant_subscriptions;
  _end date;
begin
  select * into strict _subscription from tenant_subscriptions where id = _subscription_id for update;
  if _subscription.status = 'cancelled' then
    return;
  end if;
  _end := internal.period_end(_subscription, _start);
  update tenant_subscriptions set
    status = 'active', suspended_at = null, grace_deadline = null,
    current_period_start = internal.start_of(_start), current_period_end = internal.start_of(_end), next_billing_date = _end
  where id = _subscription_id;
  if _subscription.status <> 'active' then
    perform internal.note_for_partner('subscription_active', _subscription.tenant_id, jsonb_build_object('until', _end));
  end if;
end $$;

-- Whoever goes to pay by card: what is due, under the bill's own id, so that the gateway takes it once. With nothing due he only
-- enters a card. Null where the service would go on by that alone although money is owed.
create function internal.open_checkout(_subscription_id uuid, _now timestamptz default now()) returns jsonb
language plpgsql set search_path = public as $$
declare
  _status text;
  _run subscription_billing_runs;
  _id uuid := gen_random_uuid();
begin
  select status into strict _status from tenant_subscriptions where id = _subscription_id for update;
  update subscription_billing_runs set asked_at = _now where id = (
    select id from subscription_billing_runs
    where tenant_subscription_id = _subscription_id and status in ('pending', 'failed')
      and billing_date <= internal.day_of(_now)
    order by billing_date limit 1)
  returning * into _run;
  if _run.id is not null then
    return jsonb_build_object('reference', _run.id, 'amount', _run.amount);
  end if;
  if _status in ('past_due', 'suspended') then
    return null;
  end if;
  insert into internal.card_checkouts (id, tenant_subscription_id) values (_id, _subscription_id);
  return jsonb_build_object('reference', _id, 'amount', 0);
end $$;

-- What the gateway says has been paid. False for a payment that isn't ours, or isn't the sum that was asked for.
create function internal.take_payment(_reference uuid, _amount numeric, _token text, _now timestamptz default now())
returns boolean language plpgsql set search_path = public as $$
declare
  _subscription_id uuid;
begin
  select tenant_subscription_id into _subscription_id from subscription_billing_runs
  where id = _reference and amount = _amount;
  if _subscription_id is not null then
    perform internal.settle_bill(_reference, 'paid', case when _token is null then 'Paid online' else 'Paid by card' end, _now);
  else
    update internal.card_checkouts set settled_at = coalesce(settled_at, _now) where id = _reference and _amount = 0
    returning tenant_subscription_id into _subscription_id;
  end if;
  if _subscription_id is null then
    return false;
  end if;
  if _token is not null then
    insert into internal.kept_cards values (_reference, _subscription_id) on conflict do nothing;
    if not found then
      return true;
    end if;
    update debtor_billing_profiles set payfast_token = _token, payfast_token_active = true, payment_method = 'payfast'
    where tenant_id = (select tenant_id from tenant_subscriptions where id = _subscription_id and status <> 'cancelled')
      and payfast_token is distinct from _token;
  end if;
  return true;
end $$;

-- The same for what is paid for an agreement that was made by hand.
create function internal.take_agreement_payment(_reference uuid, _amount numeric, _bank text) returns boolean
language sql set search_path = public as $$
  with paid as (
    update payment_transactions set status = 'complete', bank_name = coalesce(_bank, bank_name)
    where transaction_reference = _reference::text and amount = _amount
    returning 1)
  select exists (select from paid)
$$;

-- Who hasn't paid within his days of grace is marked on a day on which somebody can help him. Nothing stops for it: a person
-- decides. Gives how many were marked or have ended.
create function internal.end_subscriptions(_now timestamptz default now()) returns integer
language plpgsql set search_path = public as $$
declare
  _today date := internal.day_of(_now);
  _done integer;
  _marked integer := 0;
begin
  with ended as (
    update tenant_subscriptions set status = 'cancelled' where id in (
      select id from tenant_subscriptions
      where status <> 'cancelled' and cancellation_effective_date <= _today limit 50 for update skip locked)
    returning tenant_id),
  tokens as (
    update debtor_billing_profiles set payfast_token = null, payfast_token_active = false, debit_order_active = false
    where tenant_id in (select tenant_id from ended))
  select count(*) into _done from ended;
  if internal.business_days_after(_today - 1, 1) = _today then
    with marked as (
      update tenant_subscriptions set status = 'suspended', suspended_at = _now where id in (
        select id from tenant_subscriptions
        where status = 'past_due' and grace_deadline <= _now limit 50 for update skip locked)
      returning tenant_id),
    letters as (
      select
        tenant_id, coalesce(nullif(trim(billing_email), ''), contact_email) as recipient,
        'Your Tillora subscription is suspended' as subject,
        format(
          E'The subscription of %s has not been paid within its days of grace, and is suspended. Your tills go on selling.\n\n'
          'Please pay it under "My Subscription", or write to us if you have done so already.', customers.name) as body
      from marked join customers on customers.id = tenant_id left join debtor_billing_profiles using (tenant_id)),
    mailed as (
      insert into internal.outbox (kind, recipient, subject, body)
      select 'email', recipient, subject, body from letters where recipient <> ''),
    logged as (
      insert into email_audit_log (tenant_id, recipient_email, template_name, subject, status, error_message)
      select
        tenant_id, recipient, 'subscription_suspended', subject, case when recipient <> '' then 'sent' else 'failed' end,
        case when recipient <> '' then null else 'The company has no e-mail address' end
      from letters),
    told as (
      select internal.note_for_partner('churn_risk', tenant_id, jsonb_build_object('reason', 'unpaid')) from marked)
    select count(*) into _marked from marked left join told on true;
  end if;
  return _done + _marked;
end $$;

create function internal.note_for_partner(_type text, _tenant_id uuid, _payload jsonb) returns void
language sql set search_path = public as $$
  insert into integration_events (direction, event_type, source_system, target_system, tenant_id, payload, next_try_at)
  values ('outbound', _type, 'tillora', 'tqonline', _tenant_id, _payload, now())
$$;

-- For the page of who pays it, and for the operator.
create function subscription_bill(p_tenant_subscription_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  if not exists (
    select from tenant_subscriptions
    where id = p_tenant_subscription_id and (access.is_server() or tenant_id = any (access.tenants('admin'))))
  then
    raise exception 'permission denied for this subscription' using errcode = '42501';
  end if;
  return internal.subscription_bill(p_tenant_subscription_id);
end $$;
revoke execute on function subscription_bill from public, anon;

create function internal.operators_only() returns void language plpgsql stable as $$
begin
  if not access.is_server() and not access.is_operator() then
    raise exception 'permission denied for bills of the platform' using errcode = '42501';
  end if;
end $$;

-- An operator has seen the money. False when the period was paid before, by whoever was faster.
create function confirm_subscription_payment(p_tenant_subscription_id uuid) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  _subscription tenant_subscriptions;
  _run subscription_billing_runs;
begin
  perform internal.operators_only();
  select * into strict _subscription from tenant_subscriptions where id = p_tenant_subscription_id for update;
  if _subscription.status not in ('past_due', 'suspended') then
    return false;
  end if;
  select * into _run from subscription_billing_runs
  where tenant_subscription_id = p_tenant_subscription_id and status in ('pending', 'failed')
  order by billing_date limit 1;
  if _run.id is null then
    perform internal.begin_period(p_tenant_subscription_id, internal.day_of(now()));
    return true;
  end if;
  perform internal.refuse_while_asked(_run);
  return internal.settle_bill(_run.id, 'manual_confirmed', 'Manual confirmation by admin');
end $$;
revoke execute on function confirm_subscription_payment from public, anon;

-- The gateway may have the money already.
create function internal.refuse_while_asked(_run subscription_billing_runs) returns void language plpgsql as $$
begin
  if _run.asked_at is not null then
    raise exception 'This bill is being paid just now. Try again in a few minutes.' using errcode = '55006';
  end if;
end $$;

-- A pro forma is paid with its bill; documents without one, such as credit notes, stand for themselves.
create function mark_subscription_invoice_paid(p_invoice_id uuid) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  _run subscription_billing_runs;
begin
  perform internal.operators_only();
  select run.* into _run from subscription_invoices as invoice
  join subscription_billing_runs as run on run.id = invoice.billing_run_id where invoice.id = p_invoice_id;
  if _run.id is not null then
    perform from tenant_subscriptions where id = _run.tenant_subscription_id for update;
    select * into _run from subscription_billing_runs where id = _run.id;
    perform internal.refuse_while_asked(_run);
    return internal.settle_bill(_run.id, 'manual_confirmed', 'Manual confirmation by admin');
  end if;
  update subscription_invoices set status = 'paid', paid_at = now() where id = p_invoice_id and status <> 'paid';
  return found;
end $$;
revoke execute on function mark_subscription_invoice_paid from public, anon;
