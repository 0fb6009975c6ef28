-- The staff of a branch who have a code for its tills, with what counts at a till of their roles and grants. A demonstration's
-- tills know everybody who trains there.
create function internal.till_staff(_customer_id uuid, _branch_id uuid)
returns table (
  id uuid,
  full_name text,
  waiter_code text,
  phone text,
  phone_mfa_verified_at timestamptz,
  roles text[],
  manager_permissions text[]
)
language sql stable set search_path = public as $$
  select
    id, full_name, waiter_code, phone, phone_mfa_verified_at,
    array(select role from user_roles where user_id = person.id),
    array(
      select distinct permission from user_permissions
      where user_id = person.id
        and permission in (
          'add_no_charge', 'allocate_zero_price', 'allow_selling_via_lookup', 'exit_pos', 'manage_branches',
          'manage_settings', 'manage_staff', 'manage_terminals', 'manage_users', 'open_drawer_anytime',
          'override_max_discount', 'print_waiter_report', 'process_refunds', 'reopen_closed_invoice',
          'resend_order', 'return_item', 'setup_cashregister', 'view_analytics', 'void_transactions')
        and (customer_id is null or customer_id = home_id)
        and (branch_id is null or branch_id = _branch_id or home_id <> _customer_id)
      order by permission)
  from profiles as person cross join access.home_of(_customer_id) as home_id
  where nullif(trim(waiter_code), '') is not null
    and blocked_at is null
    and exists (
      select from access.workplaces
      where user_id = person.id and customer_id = _customer_id and (branch_id is null or branch_id = _branch_id)
    )
  order by full_name, id
$$;

-- As what somebody may allow the action that a right guards, and null for whoever may not. A grant allows only what it
-- names; where no right is named, it takes a manager. A till that is offline judges by the same roles and grants.
create function internal.manager_level(_roles text[], _manager_permissions text[], _permission text default null)
returns text
language sql immutable as $$
  select case
    when _roles && '{global_admin,super_admin}' then 'Admin'
    when _roles && '{customer_admin}' then 'Customer Admin'
    when _roles && '{branch_manager}' then 'Branch Manager'
    when _roles && '{regional_manager,franchisee_admin,finance_manager,brand_manager,hr_admin,hr_manager}'
      or _permission = any (_manager_permissions) then 'Manager'
  end
$$;

-- Whether somebody who stands at a till of the branch may do what the right guards, without anybody's PIN: who holds it
-- there, and every manager. A till only says who that is; here it is whoever has entered his code there last.
create function internal.may_allow(
  _person_id uuid, _permission text, _tenant_id uuid, _branch_id uuid, _terminal_id uuid
) returns boolean
language plpgsql stable set search_path = public as $$
begin
  return internal.known_staff(_person_id, _branch_id) is not null and (
    _terminal_id is null
    or exists (select from internal.people_at_tills where terminal_id = _terminal_id and user_id = _person_id)
  ) and (
    has_permission(_person_id, _permission, _tenant_id, _branch_id)
    or exists (
      select from internal.till_staff(_tenant_id, _branch_id) as staff
      where staff.id = _person_id and internal.manager_level(roles, manager_permissions, _permission) is not null));
end $$;

-- Takes somebody's word for an action that the right guards. It counts once, where it was given. Null when there is none.
create function internal.take_approval(
  _approval_id uuid, _manager_id uuid, _branch_id uuid, _terminal_id uuid, _permission text
) returns uuid language sql set search_path = public as $$
  delete from internal.manager_approvals
  where id = _approval_id and manager_id = _manager_id and branch_id = _branch_id
    and terminal_id is not distinct from _terminal_id and permission is not distinct from _permission
    and expires_at >= now()
  returning manager_id
$$;

-- Counts an attempt at a code before it is looked up, so that a hundred guesses sent at once are counted too. While the
-- pad is closed it counts none, and returns for how many seconds more: 30 after the fifth wrong code, and twice as long
-- after each further one, up to 15 minutes. Whoever stands before it must not be able to stop a shop. After a hundred in
-- a day each one closes it for 15 minutes, which leaves a guesser some 200 a day and a manager never more than that wait.
-- A waiter who tries at home on his own phone stops no shop, and nobody sees him: he has twenty a day.
create function internal.try_code(_guesser text) returns integer
language plpgsql set search_path = public as $$
declare
  _longest constant interval := '15 minutes';
  _is_alone constant boolean := exists (
    select from user_roles
    where user_id = case when _guesser ~ '^[0-9a-f-]{36}$' then _guesser::uuid end and role not in ('super_admin', 'global_admin')
      and not access.reaches(role, 'manager'));
  _is_suspect boolean;
  _wait interval;
begin
  perform pg_advisory_xact_lock(hashtextextended('code ' || _guesser, 0));
  _is_suspect := exists (
    select from internal.failed_attempts
    where key = 'codes today ' || _guesser and failures > case when _is_alone then 20 else 100 end
      and last_at > clock_timestamp() - interval '1 day');
  select max(opens_at) - clock_timestamp() into _wait from (
    select last_at + case
        when _is_suspect and _is_alone then interval '1 day'
        when _is_suspect then _longest
        else least(_longest, interval '30 seconds' * 2 ^ least(failures - 5, 5))
      end as opens_at
    from internal.failed_attempts where key = 'code ' || _guesser and (failures >= 5 or _is_suspect)
    union all
    -- A right code forgives the wrong ones before it. Whoever tries a manager's between his own is stopped here.
    select last_at + _longest from internal.failed_attempts where key = 'codes ' || _guesser and failures >= 15
  ) as closed;
  if _wait > interval '0' then
    return ceil(extract(epoch from _wait));
  end if;
  insert into internal.failed_attempts as past (key, failures, last_at)
  values ('code ' || _guesser, 1, clock_timestamp())
  on conflict (key) do update set
    failures = case when past.last_at < clock_timestamp() - _longest then 1 else past.failures + 1 end,
    last_at = clock_timestamp();
  insert into internal.failed_attempts as past (key, failures, last_at)
  values ('codes ' || _guesser, 1, clock_timestamp())
  on conflict (key) do update set
    failures = case when past.last_at < clock_timestamp() - _longest then 1 else past.failures + 1 end,
    last_at = case when past.last_at < clock_timestamp() - _longest then clock_timestamp() else past.last_at end;
  insert into internal.failed_attempts as past (key, failures, last_at)
  values ('codes today ' || _guesser, 1, clock_timestamp())
  on conflict (key) do update set
    failures = case when past.last_at < clock_timestamp() - interval '1 day' then 1 else past.failures + 1 end,
    last_at = case when past.last_at < clock_timestamp() - interval '1 day' then clock_timestamp() else past.last_at end;
  return 0;
end $$;

create function internal.forgive_codes(_guesser text) returns void language sql as $$
  delete from internal.failed_attempts where key = 'code ' || _guesser;
  update internal.failed_attempts set failures = failures - 1
  where key in ('codes ' || _guesser, 'codes today ' || _guesser)
$$;

-- For people who are signed in; a terminal without anybody asks in its own name. Codes repeat between companies,
-- and whoever may ask for any could find them all by trying.
create function lookup_waiter_by_code(
  p_waiter_code text, p_branch_id uuid default null, p_customer_id uuid default null
) returns table (id uuid, full_name text, waiter_code text, phone text, phone_mfa_verified_at timestamptz)
language plpgsql volatile security definer set search_path = public as $$
#variable_conflict use_column
declare
  _me constant text := coalesce(auth.uid()::text, 'server');
begin
  if not access.serves(p_branch_id) then
    raise exception 'permission denied for the staff of this branch' using errcode = '42501';
  end if;
  if internal.try_code(_me) > 0 then
    return;
  end if;
  return query
    select staff.id, staff.full_name, staff.waiter_code, staff.phone, staff.phone_mfa_verified_at
    from branches, internal.till_staff(branches.customer_id, branches.id) as staff
    where branches.id = p_branch_id
      and (p_customer_id is null or branches.customer_id = p_customer_id)
      and trim(staff.waiter_code) = trim(p_waiter_code);
  if found then
    perform internal.forgive_codes(_me);
  end if;
end $$;

-- What a terminal is used as. Its settings can make a price checker of a till.
create function internal.terminal_kind(_terminal terminals) returns text
language sql stable set search_path = public as $$
  select case
    when exists (
      select from terminal_settings
      where terminal_id = _terminal.id and settings #>> '{terminal_mode,mode}' = 'lookup') then 'lookup'
    else _terminal.kind
  end
$$;

-- Whoever has seen the old code hears nothing more, once the till has been told.
create function renew_customer_display_code(_terminal_id uuid) returns text
language plpgsql security definer set search_path = public as $$
declare
  _code text;
begin
  if not access.serves((select branch_id from terminals where id = _terminal_id), 'manager') then
    raise exception 'permission denied for the customer displays of this branch' using errcode = '42501';
  end if;
  update terminals set customer_display_code = default where id = _terminal_id
  returning customer_display_code into _code;
  return _code;
end $$;

-- What came in since the person looked stays unread.
create function mark_notifications_read(_until timestamptz) returns void
language sql security definer set search_path = public as $$
  update notifications set read_at = now()
  where user_id = (select access.caller()) and read_at is null and created_at <= _until
$$;
revoke execute on function mark_notifications_read from public, anon;

-- A notice for everybody who can sign in, or who works for one of `_tenants`. Sent again under the same id, it reaches
-- nobody twice. Gives how many have it.
create function internal.notify_people(
  _broadcast_id uuid, _title text, _body text, _type text, _action_url text, _tenants uuid[] default null)
returns integer
language plpgsql set search_path = public as $$
begin
  insert into notifications (broadcast_id, user_id, tenant_id, title, body, type, action_url)
  select _broadcast_id, person.id, customer_id, _title, _body, _type, _action_url
  from profiles as person join auth.users as account on account.id = person.id
  where coalesce(banned_until, '-infinity') <= now()
    and (_tenants is null or person.id in (
      select user_id from user_assignments where customer_id = any (_tenants)))
    and not exists (select from notifications where broadcast_id = _broadcast_id)
  on conflict (broadcast_id, user_id) do nothing;
  return (select count(*) from notifications where broadcast_id = _broadcast_id);
end $$;

-- Whom the caller may administer, so that a list of people offers him nothing that would be refused.
create function administered_people() returns uuid[] language sql stable as $$
  select access.people()
$$;
revoke execute on function administered_people() from public, anon;

-- Without a Super Admin nobody could let in another one. Of two who shut each other out in the same moment the second waits
-- here, and then is the last.
create function internal.keep_a_super_admin(_leaver_id uuid) returns void
language plpgsql set search_path = public as $$
begin
  if not exists (select from user_roles where user_id = _leaver_id and role = 'super_admin') then
    return;
  end if;
  perform pg_advisory_xact_lock(hashtext('super admins'));
  if not exists (
    select from user_roles join auth.users as account on account.id = user_id
    where role = 'super_admin' and user_id <> _leaver_id
      and email_confirmed_at is not null and coalesce(banned_until, '-infinity') <= now())
  then
    raise exception 'This is the last Super Admin who can sign in.' using errcode = '23514';
  end if;
end $$;

-- Dismisses somebody. Old sales and those that still wait on a till are his, so the profile keeps his name; everything
-- that lets him in or says how to reach him goes, and his address is free for whoever is invited next.
create function internal.dismiss(_user_id uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform internal.keep_a_super_admin(_user_id);
  delete from auth.users where id = _user_id;
  delete from user_roles where user_id = _user_id;
  delete from user_permissions where user_id = _user_id;
  delete from user_assignments where user_id = _user_id;
  delete from face_credentials where user_id = _user_id;
  delete from webauthn_credentials where user_id = _user_id;
  delete from user_mfa_settings where user_id = _user_id;
  delete from internal.trusted_browsers where user_id = _user_id;
  delete from internal.second_factors where user_id = _user_id;
  delete from internal.waiter_code_verifiers where user_id = _user_id;
  delete from internal.manager_approvals where manager_id = _user_id;
  perform internal.end_support_by(_user_id);
  update profiles set
    email = null, email_confirmed = false, waiter_code = null, avatar_url = null,
    phone = null, phone_mfa_verified_at = null, marketing_consent = false,
    address_line_1 = null, address_line_2 = null, city = null, province = null, postal_code = null, country = null,
    emergency_contact_name = null, emergency_contact_phone = null, emergency_contact_relationship = null
  where id = _user_id;
end $$;

-- Shuts somebody out everywhere, until he is let in again: his account opens no session and renews none, and every request
-- with a token that is still good asks `access.caller()`. Tills leave him out of their staff, and what he has allowed there
-- but nobody has done yet counts no more.
create function internal.block(_user_id uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform internal.keep_a_super_admin(_user_id);
  update profiles set blocked_at = coalesce(blocked_at, now()) where id = _user_id;
  update auth.users set banned_until = now() + interval '100 years' where id = _user_id;
  delete from auth.sessions where user_id = _user_id;
  delete from internal.manager_approvals where manager_id = _user_id;
  perform internal.end_support_by(_user_id);
end $$;

create function internal.unblock(_user_id uuid) returns void
language plpgsql set search_path = public as $$
begin
  update profiles set blocked_at = null where id = _user_id;
  update auth.users set banned_until = null where id = _user_id;
end $$;
