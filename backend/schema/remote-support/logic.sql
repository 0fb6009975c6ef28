-- Support sees a screen, and steers one that stands by itself. That is a door into every shop: only the agent of a session gets
-- in, and a device has no other name than the one that it can prove (`functions/screens/screen.ts`).

-- A terminal's key ends with its id, and a kitchen screen's with that of its station. Thousands are asked for at once, so each is
-- found by its index.
create function internal.id_in_device_key(_key text) returns uuid language sql immutable as $$
  select case when right(_key, 36) ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then right(_key, 36)::uuid end
$$;

-- Which screen a key names. Where it stands comes from here, whatever it says of itself.
create function internal.support_device(_key text) returns table (tenant_id uuid, branch_id uuid, kind text, label text)
language sql stable set search_path = public as $$
  select branches.customer_id, branches.id, split_part(_key, ':', 1),
    case split_part(_key, ':', 1) when 'kiosk' then 'Kiosk' else 'POS' end || ' · ' || terminal_code
  from terminals join branches on branches.id = terminals.branch_id
  where terminals.id = internal.id_in_device_key(_key) and _key in ('pos:' || terminals.id, 'kiosk:' || terminals.id)
  union all
  select branches.customer_id, branches.id, 'customer_display', 'Customer Display · ' || terminal_code
  from terminals join branches on branches.id = terminals.branch_id
  where starts_with(_key, 'display:') and customer_display_code = substr(_key, 9)
  union all
  select branches.customer_id, branches.id, 'kds', 'KDS · ' || kitchen_stations.name
  from kitchen_stations join branches on branches.id = kitchen_stations.branch_id
  where kitchen_stations.id = internal.id_in_device_key(_key)
    and _key = 'kds:' || branches.id || ':' || kitchen_stations.id
$$;

-- Where the screens stand that say that they are there. Keys that name none are left out.
create function support_devices(_keys text[])
returns table (device_key text, device_type text, label text, customer_name text, branch_name text)
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for screens of other companies' using errcode = '42501';
  end if;
  return query
    select keys.key, device.kind, device.label, customers.name, branches.name
    from (select distinct unnest(_keys) as key) as keys
    cross join lateral internal.support_device(keys.key) as device
    join customers on customers.id = device.tenant_id join branches on branches.id = device.branch_id;
end $$;

create function name_support_device() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.requested_at := now();
  new.status := 'requested';
  select device.tenant_id, device.branch_id, device.kind, device.label
  into new.tenant_id, new.branch_id, new.device_type, new.device_label
  from internal.support_device(new.device_key) as device;
  return new;
end $$;
create trigger name_device before insert on support_screen_sessions
  for each row when (current_user in ('anon', 'authenticated')) execute function name_support_device();

-- A session goes forward only: one that is over would else open its channel again.
create function keep_support_session_over() returns trigger language plpgsql as $$
begin
  raise exception 'This session is over' using errcode = 'TL004';
end $$;
create trigger keep_over after update on support_screen_sessions for each row
  when (old.status not in ('requested', 'active') and new.status is distinct from old.status
    or old.status = 'active' and new.status = 'requested')
  execute function keep_support_session_over();

-- What an agent did on a screen stays as it was written, with the session that names the screen. The device's verdict comes
-- later, and once.
create trigger refuse_removal before delete on support_screen_sessions
  for each row execute function refuse_change();
create trigger refuse_removal before delete on support_remote_input_log
  for each row execute function refuse_change();
create trigger refuse_change before update on support_remote_input_log for each row
  when (old.blocked or old.block_reason is not null
    or to_jsonb(old) - '{blocked,block_reason}'::text[] is distinct from to_jsonb(new) - '{blocked,block_reason}'::text[])
  execute function refuse_change();

-- Whether the caller belongs to the session whose channel this is: its agent, or the device whose token names it.
create function access.joins_support_session(_topic text, _device text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (
    select from support_screen_sessions
    where case mode when 'mirror' then 'support-mirror:' else 'support-screen:' end || id = _topic
      and status in ('requested', 'active')
      and (device_key = _device or agent_user_id = access.caller() and access.is_operator()))
$$;

-- An open channel lets its agent go on for as long as his token is good. So when he may do nothing any more, the screen is told
-- to leave, as he would tell it himself.
create function internal.end_support_by(_agent_id uuid) returns void
language sql set search_path = public as $$
  with ended as (
    update support_screen_sessions set status = 'ended', ended_at = now()
    where agent_user_id = _agent_id and status in ('requested', 'active')
    returning id, mode)
  select case mode
    when 'mirror' then realtime.send('{}', 'bye', 'support-mirror:' || id, true)
    else realtime.send('{"kind": "bye"}', 'signal', 'support-screen:' || id, true)
  end
  from ended
$$;

-- Screens say that they are there, and only operators hear of it: a display's name is its pairing code.
create policy support_devices_joined on realtime.messages for select to anon
  using (realtime.topic() = 'support-screen-presence' and auth.jwt() ? 'device' and extension = 'broadcast');
create policy support_devices_told on realtime.messages for insert to anon
  with check (realtime.topic() = 'support-screen-presence' and auth.jwt() ? 'device' and extension = 'presence');
create policy support_devices_heard on realtime.messages for select to authenticated
  using (realtime.topic() = 'support-screen-presence' and (select access.is_operator()));

-- Operators ask a screen on its own channel.
create policy support_requests on realtime.messages to authenticated
  using ((realtime.topic() like 'support-screen-req:%' or realtime.topic() like 'support-mirror-req:%')
    and (select access.is_operator()));

create policy support_sessions_of_devices on realtime.messages to anon
  using ((realtime.topic() like 'support-screen:%' or realtime.topic() like 'support-mirror:%')
    and (select access.joins_support_session(realtime.topic(), auth.jwt() ->> 'device')));
create policy support_sessions_of_agents on realtime.messages to authenticated
  using ((realtime.topic() like 'support-screen:%' or realtime.topic() like 'support-mirror:%')
    and (select access.joins_support_session(realtime.topic(), null)));

-- A call in a chat: its user and whoever helps him.
create function access.joins_support_call(_topic text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select access.is_operator() or exists (
    select from chat_sessions where 'call-' || id = _topic and user_id = access.caller() and ended_at is null)
$$;
create policy support_calls on realtime.messages to authenticated
  using (realtime.topic() like 'call-%' and (select access.joins_support_call(realtime.topic())));

-- Only the server writes who a mailed ticket came from: an answer goes there.
create function stamp_ticket_sender() returns trigger language plpgsql as $$
begin
  if new.source = 'email' then
    new.source := null;
  end if;
  new.email_from := null;
  return new;
end $$;
create trigger stamp_sender before insert on support_tickets
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_ticket_sender();

-- How the help assistant did in the last days. Read as rows, a busy month would be cut.
create function help_figures(_days integer) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_operator() then
    raise exception 'permission denied for what other companies ask' using errcode = '42501';
  end if;
  return (
    select jsonb_build_object(
      'conversations', count(*), 'users', count(distinct user_id), 'rating', round(avg(rating), 1),
      'tickets', count(support_ticket_id))
    from zippie_help_sessions where created_at >= now() - _days * interval '1 day');
end $$;
