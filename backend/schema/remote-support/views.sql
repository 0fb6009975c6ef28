create view terminal_places with (security_invoker = true) as
select
  terminals.id, terminal_code, username, terminals.is_active, branch_id, branches.code as branch_code,
  branches.name as branch_name, customers.name as customer_name
from terminals join branches on branches.id = branch_id join customers on customers.id = branches.customer_id;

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
