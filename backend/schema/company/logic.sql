create trigger touch_updated_at before update on approval_requests
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on bi_report_recipient_groups
  for each row execute function touch_updated_at();

create trigger stamp_created_at before insert on approval_requests
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();
create trigger stamp_created_at before insert on approval_actions
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();
create trigger stamp_created_at before insert on audit_logs
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();
create trigger stamp_created_at before insert on events
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();
create trigger stamp_created_at before insert on terminal_access_logs
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();

-- Only who is registered may charge VAT. A branch that says nothing goes by its company.
create function internal.charges_vat(_branch_id uuid) returns boolean language sql stable set search_path = public as $$
  select coalesce(branches.is_vat_registered, customers.is_vat_registered)
  from branches join customers on customers.id = customer_id
  where branches.id = _branch_id
$$;

-- A new store can sell at once. Nobody is shown a password for this terminal: its user resets it.
create function add_first_terminal() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into terminals (branch_id, terminal_code) values (new.id, new.code || '-T1');
  return null;
end $$;
create trigger add_first_terminal after insert on branches
  for each row execute function add_first_terminal();

-- The editor saves settings by terminal, a till reads them by branch.
create function fill_branch_from_terminal() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  select branch_id into new.branch_id from terminals where id = new.terminal_id;
  return new;
end $$;
create trigger fill_branch_from_terminal before insert or update on terminal_settings
  for each row execute function fill_branch_from_terminal();

-- Who switches his second factor on goes on working: he was let in by all that was asked then.
create function let_in_by_new_factor() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into internal.second_factors (session_id, user_id)
  select (auth.jwt() ->> 'session_id')::uuid, new.user_id
  where auth.uid() = new.user_id and auth.jwt() ? 'session_id'
  on conflict do nothing;
  return null;
end $$;
create trigger let_in_by_new_factor after insert or update on user_mfa_settings
  for each row when (new.sms_mfa_enabled) execute function let_in_by_new_factor();

-- A code was texted to the old number, not to this one. Nobody sends the codes of his own second factor to a number that
-- he hasn't proved: one wrong digit would lock him out. An administrator does, for who has lost his phone.
create function forget_old_phone() returns trigger
language plpgsql set search_path = public as $$
begin
  if new.id = auth.uid() and exists (select from user_mfa_settings where user_id = new.id and sms_mfa_enabled) then
    raise exception 'Your sign-in codes go to this number. Enter the code that is sent to the new one first.'
      using errcode = '23514';
  end if;
  new.phone_mfa_verified_at := null;
  return new;
end $$;
create trigger forget_old_phone before update on profiles
  for each row when (
    old.phone is distinct from new.phone and old.phone_mfa_verified_at is not distinct from new.phone_mfa_verified_at)
  execute function forget_old_phone();

-- A browser was trusted together with the password, the phone and the setting of that day. Here it holds whoever changes
-- them; the sign-in service writes passwords by itself.
create function end_trust_in_browsers() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from internal.trusted_browsers
  where user_id = (
    to_jsonb(coalesce(new, old)) ->> case tg_table_name when 'user_mfa_settings' then 'user_id' else 'id' end)::uuid;
  return null;
end $$;
create trigger end_trust_in_browsers after update on auth.users
  for each row when (old.encrypted_password is distinct from new.encrypted_password)
  execute function end_trust_in_browsers();
create trigger end_trust_in_browsers after update on profiles
  for each row when (old.phone is distinct from new.phone) execute function end_trust_in_browsers();
create trigger end_trust_in_browsers after insert or update or delete on user_mfa_settings
  for each row execute function end_trust_in_browsers();

-- Whoever has lost his computer chooses another password, and means to shut it out. A face would go on opening it.
create function forget_faces() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from face_credentials where user_id = new.id;
  return null;
end $$;
create trigger forget_faces after update on auth.users
  for each row when (old.encrypted_password is distinct from new.encrypted_password)
  execute function forget_faces();

-- The switch in somebody's profile and his legal record say the same. What he consents to when he signs up is recorded
-- there, together with all else that he accepts.
create function record_marketing_consent() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.marketing_consent then
    new.marketing_consent_at := now();
    insert into legal_acceptances (user_id, document_type, document_version, accepted_at)
    values (new.id, 'marketing', new.marketing_consent_version, now());
  else
    new.marketing_consent_at := null;
    update legal_acceptances
    set withdrawn_at = now(), withdrawn_reason = case when auth.uid() = new.id then 'user_requested' end
    where user_id = new.id and document_type = 'marketing' and withdrawn_at is null;
  end if;
  return new;
end $$;
create trigger record_marketing_consent before update on profiles
  for each row when (old.marketing_consent <> new.marketing_consent)
  execute function record_marketing_consent();

-- Who may sign in by a passkey or a face changes here, whoever changes it.
create function note_biometrics() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _row constant jsonb := to_jsonb(coalesce(new, old));
begin
  insert into biometric_audit_log (user_id, email, method, event, device_label, user_agent)
  select
    id, email, case tg_table_name when 'face_credentials' then 'face_camera' else 'webauthn' end,
    case tg_op when 'INSERT' then 'enroll' else 'delete' end,
    coalesce(_row ->> 'device_label', _row ->> 'device_name'), case tg_op when 'INSERT' then _row ->> 'user_agent' end
  from profiles where id = (_row ->> 'user_id')::uuid;
  return null;
end $$;
create trigger note_biometrics after insert or delete on webauthn_credentials
  for each row execute function note_biometrics();
create trigger note_biometrics after insert or delete on face_credentials
  for each row execute function note_biometrics();

-- Whoever blocks a till does it in his own name.
create function sign_revocation() returns trigger
language plpgsql set search_path = public as $$
begin
  new.revoked_by := coalesce(auth.uid(), new.revoked_by);
  return new;
end $$;
create trigger sign_revocation before update on terminal_trusted_devices
  for each row when (new.revoked_at is not null) execute function sign_revocation();

-- A role holds wherever its person works: an owner who helps out next door would be its administrator. Only the
-- operator links a person to two companies.
create function keep_to_one_company() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  -- Two companies may take somebody in at the same moment.
  perform from profiles where id = new.user_id for no key update;
  if exists (select from user_assignments where user_id = new.user_id and customer_id <> new.customer_id)
    and not access.is_operator()
  then
    raise exception 'This person works for another company already.' using errcode = '23514';
  end if;
  return null;
end $$;
create trigger keep_to_one_company after insert or update of user_id, customer_id on user_assignments
  for each row execute function keep_to_one_company();

-- Nobody is left to let others in when the last administrator goes. One who never signed in doesn't count, for his
-- invitation may have gone astray, and neither does one who was locked out. Each loss is noted at once, while role and
-- assignment can still be read, and judged at the end, so that a successor may come in the same transaction.
create view internal.administrators as
  select a.customer_id, a.user_id
  from user_assignments a
  join user_roles r on r.user_id = a.user_id and r.role = 'customer_admin'
  join auth.users u on u.id = a.user_id and u.last_sign_in_at is not null
    and coalesce(u.banned_until, '-infinity') <= now()
  where a.branch_id is null;

create table internal.lost_administrators (
  id bigint generated always as identity primary key,
  customer_id uuid not null
);

create function note_lost_administrator() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into internal.lost_administrators (customer_id)
  select customer_id from internal.administrators
  where user_id = (to_jsonb(old) ->> case when tg_table_schema = 'auth' then 'id' else 'user_id' end)::uuid;
  return case tg_op when 'DELETE' then old else new end;
end $$;
create trigger note_lost_administrator before delete or update on user_roles
  for each row execute function note_lost_administrator();
create trigger note_lost_administrator before delete or update on user_assignments
  for each row execute function note_lost_administrator();
create trigger note_lost_administrator before delete on auth.users
  for each row execute function note_lost_administrator();

create function keep_an_administrator() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from internal.lost_administrators where id = new.id;
  -- One of two who are demoted at the same moment waits here for the other, and then sees that he was the last.
  perform from customers where id = new.customer_id for no key update;
  if found and not exists (select from internal.administrators where customer_id = new.customer_id) then
    raise exception 'This is the last administrator of the company. Make somebody else an administrator first.'
      using errcode = '23514';
  end if;
  return null;
end $$;
create constraint trigger keep_an_administrator after insert on internal.lost_administrators
  deferrable initially deferred for each row execute function keep_an_administrator();

-- By his code alone a till knows who stands there, so it names one person wherever two of them might meet. The key on
-- `profiles` sees those whose company it names; somebody may also be linked to another one.
create function keep_staff_codes_apart() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _user_id constant uuid := to_jsonb(new) ->> case tg_table_name when 'profiles' then 'id' else 'user_id' end;
  _code constant text := (select nullif(trim(waiter_code), '') from profiles where id = _user_id);
  _companies constant uuid[] := array(select distinct customer_id from user_assignments where user_id = _user_id);
begin
  if _code is null or _companies = '{}' then
    return null;
  end if;
  -- Two people may be given the same code at the same moment.
  perform from customers where id = any (_companies) order by id for no key update;
  -- `profiles` itself is a view that judges who sees a code, and no index finds one through it.
  if exists (
    select from access.profiles other
    where trim(waiter_code) = _code and id <> _user_id and waiter_code <> ''
      and exists (select from user_assignments where user_id = other.id and customer_id = any (_companies)))
  then
    raise exception 'PIN % is already in use. Please choose another.', _code
      using errcode = '23505', constraint = 'profiles_waiter_code_key';
  end if;
  return null;
end $$;
create trigger keep_staff_codes_apart after insert or update of waiter_code on profiles
  for each row when (new.waiter_code <> '') execute function keep_staff_codes_apart();
create trigger keep_staff_codes_apart after insert or update of user_id, customer_id on user_assignments
  for each row execute function keep_staff_codes_apart();

-- The row is the decision: it settles the request and what waits for it, or is refused. Of two who decide in the same
-- moment the second waits here for the first.
create function decide_request() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _request approval_requests;
begin
  -- Both new rows hold the request's key already: a lock on that too would have each wait for the other.
  select * into _request from approval_requests where id = new.request_id for no key update;
  if _request.status <> 'pending' then
    raise exception 'This request has been decided already.' using errcode = '23514';
  end if;
  if new.acted_by = _request.requested_by and exists (
    select from internal.administrators where customer_id = _request.tenant_id and user_id <> new.acted_by)
  then
    raise exception 'This is your own request. Another administrator of the company decides it.'
      using errcode = '23514';
  end if;
  update approval_requests set status = new.action where id = _request.id;

  if _request.entity_type = 'store_request' then
    update store_requests set status = new.action
    where id::text = _request.entity_id and tenant_id = _request.tenant_id;
  end if;
  if new.action = 'rejected' or _request.entity_id is not null then
    update refunds set
      status = case new.action when 'approved' then 'processed' else 'rejected' end,
      approved_by = case new.action when 'approved' then new.acted_by else approved_by end
    where approval_request_id = _request.id and tenant_id = _request.tenant_id and _request.request_type = 'refund';
    update voids set
      status = new.action,
      approved_by = case new.action when 'approved' then new.acted_by else approved_by end
    where approval_request_id = _request.id and tenant_id = _request.tenant_id and _request.request_type = 'void';
  end if;

  insert into events (tenant_id, store_id, event_type, entity_type, entity_id, payload, actor_user_id)
  values (
    _request.tenant_id, _request.store_id, 'approval_' || new.action, 'approval_request', _request.id,
    jsonb_strip_nulls(jsonb_build_object('request_type', _request.request_type, 'reason', new.reason)), new.acted_by);
  return null;
end $$;
create trigger decide_request after insert on approval_actions
  for each row execute function decide_request();

-- Does a store count in the figures of its company? One that is there for trying things doesn't, except where the whole company
-- is. A store that trades stays what it is while somebody tries things there.
create function internal.counts_in_figures(_branch branches) returns boolean
language sql stable set search_path = public as $$
  select (not _branch.is_sandbox or exists (select from sales where branch_id = _branch.id and not is_sandbox))
    and (not _branch.is_demo or exists (select from customers where id = _branch.customer_id and is_demo))
$$;

-- Test sales show where a store is looked at by itself, and count nowhere beside other stores.
create function internal.counts_among(_is_sandbox boolean, _branch_ids uuid[]) returns boolean
language sql immutable parallel safe as $$
  select not _is_sandbox or cardinality(_branch_ids) = 1
$$;
