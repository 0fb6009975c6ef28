alter table support_tickets add foreign key (created_by) references profiles on delete set null;
create index on support_tickets (created_at desc);
create index on support_tickets (created_by);
create index on support_tickets (ticket_number);
create index on support_tickets (created_at) where told_at is null;

alter table support_messages
  add foreign key (ticket_id) references support_tickets on delete cascade,
  add foreign key (user_id) references profiles on delete set null;
create index on support_messages (ticket_id, created_at);
create index on support_messages (user_id);

alter table internal.terminal_alerts
  add foreign key (terminal_id) references terminals on delete cascade,
  add foreign key (ticket_id) references support_tickets on delete cascade;
create index on internal.terminal_alerts (ticket_id);

alter table support_agents add foreign key (user_id) references profiles on delete cascade;

alter table chat_sessions
  add foreign key (user_id) references profiles on delete set null,
  add foreign key (admin_id) references profiles on delete set null;
create index on chat_sessions (started_at desc);
create index on chat_sessions (user_id);
create index on chat_sessions (admin_id);

alter table chat_messages
  add foreign key (session_id) references chat_sessions on delete cascade,
  add foreign key (user_id) references profiles on delete set null;
create index on chat_messages (session_id, created_at);
create index on chat_messages (user_id);

alter table support_screen_sessions
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (agent_user_id) references profiles on delete set null;
create index on support_screen_sessions (device_key, requested_at desc);
create index on support_screen_sessions (mode, requested_at desc);
create index on support_screen_sessions (tenant_id);
create index on support_screen_sessions (branch_id);
create index on support_screen_sessions (agent_user_id);

-- What an agent typed on someone's till stays on record, whatever becomes of the session.
alter table support_remote_input_log
  add foreign key (session_id) references support_screen_sessions on delete set null,
  add foreign key (agent_user_id) references profiles on delete set null;
create index on support_remote_input_log (session_id, created_at);
create index on support_remote_input_log (agent_user_id);

alter table zippie_help_sessions
  add foreign key (user_id) references profiles on delete cascade,
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (support_ticket_id) references support_tickets on delete set null;
create index on zippie_help_sessions (created_at desc);
create index on zippie_help_sessions (user_id, created_at desc);
create index on zippie_help_sessions (customer_id);
create index on zippie_help_sessions (branch_id);
create index on zippie_help_sessions (support_ticket_id);

alter table zippie_help_logs
  add foreign key (user_id) references profiles on delete set null,
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null;
create index on zippie_help_logs (created_at desc);
create index on zippie_help_logs (user_id);
create index on zippie_help_logs (customer_id);
create index on zippie_help_logs (branch_id);

alter table error_logs
  add foreign key (tenant_id) references customers on delete set null,
  add foreign key (resolved_by) references profiles on delete set null;
create index on error_logs (created_at desc);
create index on error_logs (timestamp desc);
create index on error_logs (error_type, created_at desc);
create index on error_logs (tenant_id);
create index on error_logs (ip_address, created_at desc);
create unique index on error_logs (cause, internal.day_of(created_at)) where not is_resolved;
create index on error_logs (resolved_by);

create index on performance_metrics (created_at desc);
create index on analytics_events (created_at desc);
create index on cookie_consent_log (created_at desc);
create index on login_attempts (created_at desc);
create index on login_attempts (email, created_at desc);
create index on login_attempts (ip_address, created_at desc);
create index on blocked_ips (ip_address) where is_active;
create index on email_send_log (created_at desc);
create index on email_send_log (message_id);
create index on ai_test_results (created_at desc);
create index on robot_test_runs (started_at desc);

alter table analytics_settings add foreign key (tenant_id) references customers on delete cascade;

alter table security_incidents add foreign key (resolved_by) references profiles on delete set null;
create index on security_incidents (created_at desc);
create index on security_incidents (resolved_by);

alter table security_audit_log
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null;
create index on security_audit_log (tenant_id, created_at desc);
create index on security_audit_log (branch_id, created_at desc);
create index on security_audit_log (tenant_id, amount);
create index on security_audit_log (branch_id, amount);

alter table popia_config add foreign key (tenant_id) references customers on delete cascade;

alter table dsar_requests add foreign key (tenant_id) references customers on delete cascade;
create index on dsar_requests (tenant_id, due_date desc);

alter table breach_notifications
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (reported_by) references profiles on delete set null;
create index on breach_notifications (tenant_id, created_at desc);
create index on breach_notifications (reported_by);

alter table data_retention_policies add foreign key (tenant_id) references customers on delete cascade;
create index on data_retention_policies (tenant_id, table_name);

alter table email_audit_log
  add foreign key (tenant_id) references customers on delete set null,
  add foreign key (branch_id) references branches on delete set null;
create index on email_audit_log (branch_id);
create index on email_audit_log (created_at desc);
create index on email_audit_log (tenant_id, created_at desc);
create index on email_audit_log (recipient_email, created_at desc);
create index on email_audit_log (resend_id);

alter table desktop_force_updates
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (terminal_id) references terminals on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on desktop_force_updates (customer_id, created_at desc);
create index on desktop_force_updates (branch_id);
create index on desktop_force_updates (terminal_id);
create index on desktop_force_updates (created_by);

alter table desktop_update_events
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (force_update_id) references desktop_force_updates on delete set null;
create index on desktop_update_events (created_at desc);
create index on desktop_update_events (terminal_id);
create index on desktop_update_events (force_update_id);

alter table sync_events
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (branch_id) references branches on delete cascade;
create index on sync_events (started_at desc);
create index on sync_events (terminal_id);
create index on sync_events (branch_id);

alter table terminal_activity_reports
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (uploaded_by) references profiles on delete set null;
create index on terminal_activity_reports (tenant_id, created_at desc);
create index on terminal_activity_reports (branch_id);
create index on terminal_activity_reports (terminal_id);
create index on terminal_activity_reports (uploaded_by);

alter table offline_pos_review_runs
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (reviewed_by) references profiles on delete set null;
create index on offline_pos_review_runs (tenant_id);
create index on offline_pos_review_runs (branch_id);
create index on offline_pos_review_runs (reviewed_by);

-- A backup outlives what it saved: that is what it is for.
alter table system_backups
  add foreign key (customer_id) references customers on delete set null,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (terminal_id) references terminals on delete set null;
create index on system_backups (created_at desc);
create index on system_backups (customer_id);
create index on system_backups (branch_id);
create index on system_backups (terminal_id);

alter table robot_test_results add foreign key (run_id) references robot_test_runs on delete cascade;
create index on robot_test_results (run_id);

alter table robot_test_defects add foreign key (run_id) references robot_test_runs on delete cascade;
create index on robot_test_defects (run_id);
