-- The log of administrators is read newest first, and is a few of very many rows.
create index admin_actions_by_company on audit_logs (customer_id, created_at) where action_type like 'admin\_%';
create index admin_actions_by_branch on audit_logs (branch_id, created_at) where action_type like 'admin\_%';
