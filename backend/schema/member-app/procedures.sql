-- What a member's wallet holds.
create function internal.wallet_balance(_wallet_id uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce(sum(amount), 0) from patron_wallet_transactions where wallet_id = _wallet_id and status = 'posted'
$$;

-- Whether a number is this one, however each of them was written.
create function internal.is_same_phone(_one text, _other text) returns boolean language sql immutable as $$
  select length(one) = 9 and one = other
  from (
    select right(regexp_replace(_one, '\D', '', 'g'), 9) as one, right(regexp_replace(_other, '\D', '', 'g'), 9) as other
  ) as digits
$$;

-- Forgets one member who asked for it, once his day has come and nobody owes the other anything. Ids, the member code and
-- amounts stay, and so do invoices, which the law wants kept. Returns how many were forgotten.
create function internal.forget_member() returns integer
language plpgsql set search_path = public as $$
declare
  _request patron_deletion_requests;
  _member patrons;
  _phone text;
begin
  -- A sale that arrived while its member was being forgotten knew nothing of it.
  update sales set customer_name = null
  where id in (
    select sales.id from patron_deletion_requests as request join sales using (patron_id)
    where request.status = 'completed' and completed_at > now() - interval '1 day' and customer_name is not null
    for no key update of sales skip locked);

  select request.* into _request from patron_deletion_requests as request
  where status = 'pending' and estimated_completion_at <= now()
    and not exists (select from patron_accounts where patron_id = request.patron_id and balance <> 0)
    and not exists (
      select from patron_wallets as wallet join patron_app_profiles as profile on profile.id = wallet.patron_id
      where profile.patron_id = request.patron_id and internal.wallet_balance(wallet.id) <> 0)
    -- Without his number nobody could send him that money any more.
    and not exists (
      select from internal.voucher_links as link join refund_vouchers as voucher on voucher.id = voucher_id
      where request_id = request.id and delivery_status = 'failed' and voucher.status = 'active')
  order by estimated_completion_at limit 1
  for no key update skip locked;
  if _request.id is null then return 0; end if;

  -- In the order in which sales lock them.
  update sales set customer_name = null where patron_id = _request.patron_id and customer_name is not null;
  update external_orders set customer_display_name = null, customer_note = null where patron_id = _request.patron_id;
  update patron_accounts set status = 'closed', closed_at = coalesce(closed_at, now())
  where patron_id = _request.patron_id;
  select * into _member from patrons where id = _request.patron_id for no key update;
  foreach _phone in array array(
    select number from (
      select _member.phone_number as number
      union select phone from patron_app_profiles where patron_id = _member.id) as known
    where not starts_with(number, 'legacy-'))
  loop
    delete from internal.member_codes where tenant_id = _member.customer_id and internal.is_same_phone(phone, _phone);
    delete from internal.member_sessions where tenant_id = _member.customer_id and internal.is_same_phone(phone, _phone);
    update reservations set customer_name = 'Deleted member', customer_phone = null, notes = null
    where tenant_id = _member.customer_id and internal.is_same_phone(customer_phone, _phone);
    update delivery_orders
    set customer_name = 'Deleted member', customer_phone = null, delivery_address = '', delivery_notes = null
    where tenant_id = _member.customer_id and internal.is_same_phone(customer_phone, _phone);
    update platform_orders set customer_name = null, customer_phone = null, delivery_address = null, notes = null
    where branch_id in (select id from branches where customer_id = _member.customer_id)
      and internal.is_same_phone(customer_phone, _phone);
    update woocommerce_orders set customer_name = null, customer_email = null, customer_phone = null, customer_note = null
    where branch_id in (select id from branches where customer_id = _member.customer_id)
      and internal.is_same_phone(customer_phone, _phone);
  end loop;
  -- What was declined, voided or deleted stands there as it was.
  update audit_logs set
    old_data = old_data - '{customer_name,customer_display_name,customer_note}'::text[],
    new_data = new_data - '{customer_name,customer_display_name,customer_note}'::text[]
  where customer_id = _member.customer_id and _member.id::text in (old_data ->> 'patron_id', new_data ->> 'patron_id');
  delete from internal.app_devices
  where profile_id in (select id from patron_app_profiles where patron_id = _member.id);
  update patron_app_profiles set full_name = null, phone = null, email = null, status = 'deleted'
  where patron_id = _member.id;
  update patrons set
    name = 'Deleted member', phone_number = 'deleted-' || id, email = null, date_of_birth = null, is_active = false
  where id = _member.id;
  update patron_deletion_requests set status = 'completed', completed_at = now() where id = _request.id;
  return 1;
end $$;
