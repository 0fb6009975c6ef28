-- What was done to the books, with the names by which people look for it.
create view finance_events with (security_invoker = true) as
select
  audit_logs.id,
  audit_logs.customer_id,
  audit_logs.created_at,
  audit_logs.action_type,
  coalesce(audit_logs.new_data ->> 'reference', audit_logs.new_data ->> 'source_id') as reference,
  coalesce(profiles.full_name, '—') as user_name,
  coalesce(profiles.email, left(audit_logs.user_id::text, 8)) as user_email,
  case audit_logs.table_name when 'journal_entries' then audit_logs.record_id end as entry_id
from audit_logs
left join profiles on profiles.id = audit_logs.user_id
where audit_logs.action_type like 'finance.%';
