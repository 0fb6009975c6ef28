-- The tables whose changes screens follow live. One that keeps columns from some of its readers stays out:
-- a change carries the whole row.
alter publication supabase_realtime add table
  approval_requests,
  blocked_ips,
  branch_stock,
  branches,
  catalogue_versions,
  chat_messages,
  chat_sessions,
  customers,
  delivery_orders,
  desktop_force_updates,
  desktop_update_events,
  email_audit_log,
  email_send_log,
  error_logs,
  events,
  external_orders,
  login_attempts,
  order_items,
  order_versions,
  platform_orders,
  sales,
  security_incidents,
  support_agents,
  support_messages,
  support_tickets,
  sync_events,
  tenant_themes,
  terminal_heartbeats,
  terminals,
  woocommerce_orders;

-- A decided request must reach the channel of the undecided ones, which only its old row still matches.
alter table approval_requests replica identity full;

-- Who may hear (select) and send on (insert) a private channel, by its name. A channel that its members don't
-- join as private is open to everybody who knows its name.
create policy direct_messages_heard on realtime.messages for select to authenticated
  using (realtime.topic() like 'zippi-dm-%'
    and (realtime.topic() = 'zippi-dm-' || (select access.caller()) or (select access.is_operator())));
create policy direct_messages_sent on realtime.messages for insert to authenticated
  with check (realtime.topic() like 'zippi-dm-%' and (select access.is_operator()));

-- Every signed-in person says that he is there, and only the platform's operators see who is. No rule can check whom
-- somebody names, so what is shown of a person comes from the database.
create policy online_people_heard on realtime.messages for select to authenticated
  using (realtime.topic() = 'marketing-presence' and (select access.caller()) is not null
    and (extension = 'broadcast' or (select access.is_operator())));
create policy online_people_told on realtime.messages for insert to authenticated
  with check (realtime.topic() = 'marketing-presence' and (select access.caller()) is not null and extension = 'presence');

-- Tills, customer displays and kitchen screens have no user. Their token names the channels that it opens, and nothing
-- else: for all other purposes its holder is a stranger.
create policy named_channels_heard on realtime.messages for select to anon
  using (auth.jwt() -> 'hears' ? realtime.topic());
create policy named_channels_sent on realtime.messages for insert to anon
  with check (auth.jwt() -> 'sends' ? realtime.topic());

-- The office asks a till for something. Only who may hear a channel can join it, to speak there.
create policy terminals_called on realtime.messages to authenticated
  using (realtime.topic() like 'pos-cmd:%' and exists (
    select from public.terminals
    where 'pos-cmd:' || id = realtime.topic() and branch_id = any ((select access.branches('manager'))::uuid[])));

-- Kitchen screens that nobody signs in on follow no table. They are told that there is something to read.
create function internal.tell_kitchen(_branch_ids uuid[]) returns void
language sql security definer set search_path = public as $$
  select realtime.send('{}', 'changed', 'kitchen:' || branch_id, true)
  from (
    select distinct branch_id from kitchen_stations
    where branch_id = any (_branch_ids) and kds_token_expires_at > now()) as watched
$$;

create function tell_kitchen_of_dishes() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.tell_kitchen(array(select branch_id from changed join sales on sales.id = sale_id));
  return null;
end $$;
create trigger tell_kitchen_of_new after insert on order_items
  referencing new table as changed for each statement execute function tell_kitchen_of_dishes();
create trigger tell_kitchen after update on order_items
  referencing new table as changed for each statement execute function tell_kitchen_of_dishes();

create function tell_kitchen_of_order() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.tell_kitchen(array[new.branch_id]);
  return null;
end $$;
create trigger tell_kitchen after update of table_number, payment_status on sales for each row
  when (new.table_number is distinct from old.table_number
    or new.payment_status = 'voided' and old.payment_status is distinct from 'voided')
  execute function tell_kitchen_of_order();
