-- What administrators did, with the names by which people look for it.
create view admin_actions with (security_invoker = true) as
select
  audit_logs.id,
  audit_logs.customer_id,
  audit_logs.branch_id,
  audit_logs.created_at,
  audit_logs.action_type,
  audit_logs.table_name,
  audit_logs.record_id,
  coalesce(profiles.full_name, profiles.email, left(audit_logs.user_id::text, 8)) as actor,
  branches.name as branch_name,
  audit_logs.new_data::text as details
from audit_logs
left join profiles on profiles.id = audit_logs.user_id
left join branches on branches.id = audit_logs.branch_id
where audit_logs.action_type like 'admin\_%';
