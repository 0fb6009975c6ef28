-- Every company's stores and terminals, for the operator's lists. Asked once for all of them, as the fleet is.
create view internal.branch_places as
select
  branches.id, branches.name, branches.code, customer_id, customers.name as customer_name,
  concat_ws(', ', nullif(branches.contact_email, ''), nullif(branches.contact_phone, ''), nullif(branches.address, ''))
    as contact,
  (select count(*)::int from terminals where branch_id = branches.id) as terminal_count,
  branches.is_active, branches.is_demo, branches.deleting_since, branches.created_at
from branches join customers on customers.id = customer_id;

create function internal.branch_places_of_operator() returns setof internal.branch_places
language sql stable security definer set search_path = public, pg_temp as $$
  select * from internal.branch_places where (select access.is_operator())
$$;
create view branch_places with (security_invoker = true) as select * from internal.branch_places_of_operator();

create view internal.terminal_places as
select
  terminals.id, terminal_code, kind, username, terminals.is_active, last_activity, branch_id, branches.code as branch_code,
  branches.name as branch_name, branches.is_demo, customers.name as customer_name,
  -- Puts first who is in use, and of them who was heard of last.
  case when terminals.is_active then 10000000000 else 0 end
    + coalesce(extract(epoch from last_activity), 0)::bigint as use_order
from terminals join branches on branches.id = branch_id join customers on customers.id = branches.customer_id;

create function internal.terminal_places_of_operator() returns setof internal.terminal_places
language sql stable security definer set search_path = public, pg_temp as $$
  select * from internal.terminal_places where (select access.is_operator())
$$;
create view terminal_places with (security_invoker = true) as select * from internal.terminal_places_of_operator();

create view help_conversations with (security_invoker = true) as
select
  session.id, session.created_at, portal_type, rating, support_ticket_id,
  coalesce(nullif(full_name, ''), email, 'Unknown') as user_name,
  case when jsonb_typeof(messages) = 'array' then jsonb_array_length(messages) else 0 end as message_count,
  (
    select message ->> 'content' from jsonb_array_elements(
      case when jsonb_typeof(messages) = 'array' then messages else '[]' end) with ordinality as said(message, place)
    where message ->> 'role' = 'user' order by place limit 1) as preview,
  messages::text as said
from zippie_help_sessions as session left join profiles on profiles.id = session.user_id;

create view help_questions with (security_invoker = true) as
select
  log.id, log.created_at, question, answer, page_context,
  coalesce(nullif(full_name, ''), email, 'Unknown') as user_name
from zippie_help_logs as log left join profiles on profiles.id = log.user_id;

-- Every mail that was sent or has come in. The sending service writes a row for each thing that happens to a mail: the latest counts.
create view mail_log with (security_invoker = true) as
select
  id, created_at, template_name in ('inbound_email', 'inbound_reply') as is_received, template_name, recipient_email,
  case when template_name in ('inbound_email', 'inbound_reply')
    then coalesce(metadata ->> 'from', metadata ->> 'from_name', recipient_email) else recipient_email end as person,
  coalesce(subject, metadata ->> 'subject') as subject, status, error_message, metadata,
  concat_ws(' ', recipient_email, metadata) as details
from email_audit_log
union all
select
  id, created_at, false, template_name, recipient_email, recipient_email, metadata ->> 'subject', status, error_message,
  metadata, concat_ws(' ', recipient_email, metadata)
from email_send_log as log
where message_id is null or not exists (
  select from email_send_log as later
  where later.message_id = log.message_id and (later.created_at, later.id) > (log.created_at, log.id));
