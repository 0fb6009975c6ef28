-- Deleting a branch or a terminal takes its settings along. What it sold, counted or logged stays: rows of
-- a branch hold it back, a terminal's or a person's rows lose the reference.

alter table customers
  add foreign key (demo_tenant_id) references customers on delete set null;
create index on customers (demo_tenant_id);

alter table franchisees add foreign key (customer_id) references customers on delete cascade;
create index on franchisees (customer_id, name);

alter table regions add foreign key (customer_id) references customers on delete cascade;
create index on regions (customer_id, name);

alter table branches
  add foreign key (customer_id) references customers,
  add foreign key (franchisee_id) references franchisees on delete set null,
  add foreign key (region_id) references regions on delete set null,
  add foreign key (book_id) references accounting_books on delete set null;
create index on branches (franchisee_id);
create index on branches (region_id);
create index on branches (book_id);

alter table profiles
  add foreign key (customer_id) references customers on delete set null,
  add foreign key (branch_id) references branches on delete set null;
create index on profiles (customer_id);
create index on profiles (branch_id);
create index on profiles (trim(waiter_code)) where waiter_code <> '';

alter table user_assignments
  add foreign key (user_id) references profiles on delete cascade,
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on user_assignments (customer_id, branch_id);
create index on user_assignments (branch_id);

alter table user_roles add foreign key (user_id) references profiles on delete cascade;

alter table user_permissions
  add foreign key (user_id) references profiles on delete cascade,
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on user_permissions (customer_id);
create index on user_permissions (branch_id);

alter table permission_templates add foreign key (tenant_id) references customers on delete cascade;
create index on permission_templates (tenant_id, name);

alter table user_mfa_settings add foreign key (user_id) references profiles on delete cascade;

alter table webauthn_credentials add foreign key (user_id) references profiles on delete cascade;
create index on webauthn_credentials (user_id, created_at);

alter table face_credentials add foreign key (user_id) references profiles on delete cascade;
create index on face_credentials (user_id, created_at);

alter table biometric_audit_log add foreign key (user_id) references profiles on delete set null;
create index on biometric_audit_log (user_id);

alter table legal_acceptances add foreign key (user_id) references profiles on delete set null;
create index on legal_acceptances (user_id, accepted_at);

alter table terminals add foreign key (branch_id) references branches on delete cascade;

alter table terminal_settings
  add foreign key (terminal_id) references terminals on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on terminal_settings (branch_id);

alter table terminal_heartbeats
  add foreign key (terminal_id) references terminals on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (customer_id) references customers on delete cascade;
create index on terminal_heartbeats (branch_id);
create index on terminal_heartbeats (customer_id);

alter table terminal_trusted_devices
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (revoked_by) references profiles on delete set null;
create index on terminal_trusted_devices (branch_id);
create index on terminal_trusted_devices (revoked_by);

alter table terminal_access_logs
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (admin_user_id) references profiles on delete set null;
create index on terminal_access_logs (terminal_id);
create index on terminal_access_logs (admin_user_id);

alter table company_options
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on company_options (branch_id);

alter table module_visibility_settings
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on module_visibility_settings (branch_id);

alter table tenant_themes add foreign key (tenant_id) references customers on delete cascade;
create index on tenant_themes (tenant_id, created_at);

alter table sharing_rules add foreign key (customer_id) references customers on delete cascade;

alter table sharing_rule_overrides
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on sharing_rule_overrides (branch_id);

alter table approval_requests
  add foreign key (tenant_id) references customers,
  add foreign key (store_id) references branches on delete set null,
  add foreign key (requested_by) references profiles on delete set null;
create index on approval_requests (tenant_id, status, created_at);
-- The operator reads those of all companies, newest first.
create index on approval_requests (created_at);
create index on approval_requests (store_id);
create index on approval_requests (requested_by);

alter table approval_actions
  add foreign key (request_id) references approval_requests on delete cascade,
  add foreign key (acted_by) references profiles on delete set null;
create index on approval_actions (request_id);
create index on approval_actions (acted_by);

alter table audit_logs
  add foreign key (customer_id) references customers,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (user_id) references profiles on delete set null;
create index on audit_logs (customer_id, created_at);
create index on audit_logs (branch_id, created_at);
create index on audit_logs (user_id);
create index on audit_logs (record_id);
create index on audit_logs (created_at);
create index on audit_logs (created_at) where table_name = 'user_directory';

alter table events
  add foreign key (tenant_id) references customers,
  add foreign key (store_id) references branches on delete set null,
  add foreign key (actor_user_id) references profiles on delete set null;
create index on events (tenant_id, created_at);
create index on events (created_at);
create index on events (store_id);
create index on events (actor_user_id);

alter table notifications
  add foreign key (user_id) references profiles on delete cascade,
  add foreign key (tenant_id) references customers on delete cascade;
create index on notifications (user_id, created_at);
create index on notifications (tenant_id);
create unique index on notifications (broadcast_id, user_id);

alter table bi_saved_views add foreign key (user_id) references profiles on delete cascade;
create index on bi_saved_views (user_id, created_at);

alter table bi_report_recipient_groups
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (user_id) references profiles on delete set null;
create index on bi_report_recipient_groups (customer_id, name);
create index on bi_report_recipient_groups (user_id);

alter table bi_report_schedules
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (user_id) references profiles on delete set null;
create index on bi_report_schedules (customer_id, created_at);
create index on bi_report_schedules (branch_id);
create index on bi_report_schedules (user_id);

alter table bi_report_schedule_runs
  add foreign key (schedule_id) references bi_report_schedules on delete set null,
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on bi_report_schedule_runs (branch_id);
create index on bi_report_schedule_runs (due_at) where status = 'running';
create index on bi_report_schedule_runs (finished_at) where audited_at is null;
create index on bi_report_schedule_runs (customer_id, started_at);
