create table support_tickets (
  id uuid primary key default gen_random_uuid(),
  -- Not unique: the console draws its numbers from a clock that comes round.
  ticket_number text,
  subject text,
  description text,
  priority text not null default 'medium',
  status text not null default 'open',
  category text,
  created_by uuid,
  attachments text[],
  source text,
  email_from text,
  -- When the support desk got its mail of it.
  told_at timestamptz,
  created_at timestamptz not null default now()
);

create table support_messages (
  id uuid primary key default gen_random_uuid(),
  ticket_id uuid not null,
  user_id uuid,
  message text,
  is_internal_note boolean not null default false,
  attachments text[],
  created_at timestamptz not null default now()
);

-- The ticket in which the alerts of a terminal are gathered, one for each thing that can be wrong with it.
create table internal.terminal_alerts (
  terminal_id uuid not null,
  subject text not null,
  ticket_id uuid not null,
  repeats integer not null default 0,
  primary key (terminal_id, subject)
);

create table support_agents (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique,
  max_concurrent_chats integer not null default 5,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table chat_sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid,
  admin_id uuid,
  status text not null default 'waiting',
  session_code text,
  started_at timestamptz not null default now(),
  ended_at timestamptz,
  created_at timestamptz not null default now()
);

create table chat_messages (
  id uuid primary key default gen_random_uuid(),
  session_id uuid not null,
  user_id uuid,
  message text,
  created_at timestamptz not null default now()
);

create table support_screen_sessions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid,
  device_key text not null,
  device_type text,
  device_label text,
  agent_user_id uuid,
  status text not null default 'requested',
  mode text not null default 'screen',
  remote_control_enabled boolean not null default false,
  requested_at timestamptz not null default now(),
  accepted_at timestamptz,
  ended_at timestamptz,
  decline_reason text,
  created_at timestamptz not null default now()
);

create table support_remote_input_log (
  id uuid primary key default gen_random_uuid(),
  session_id uuid,
  agent_user_id uuid,
  event_kind text not null,
  target_selector text,
  blocked boolean not null default false,
  block_reason text,
  payload jsonb,
  created_at timestamptz not null default now()
);

create table zippie_help_sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  customer_id uuid,
  branch_id uuid,
  portal_type text,
  messages jsonb not null default '[]',
  rating integer,
  support_ticket_id uuid,
  created_at timestamptz not null default now()
);

create table zippie_help_logs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid,
  customer_id uuid,
  branch_id uuid,
  -- Without what may be private, as a model gets it.
  question text,
  answer text,
  page_context text,
  created_at timestamptz not null default now()
);

create table error_logs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  error_type text not null,
  error_message text,
  severity text not null default 'medium',
  user_email text,
  stack_trace text,
  context jsonb,
  is_resolved boolean not null default false,
  resolved_at timestamptz,
  resolved_by uuid,
  notes text,
  -- What makes reports the same, hashed: one row stands for all of a day, until somebody has called it resolved. Null in a
  -- row that stands for itself.
  cause text,
  occurrences integer not null default 1,
  -- Whose reports of new causes are limited.
  ip_address text,
  created_at timestamptz not null default now(),
  -- When it was last reported.
  timestamp timestamptz not null default now()
);

create table performance_metrics (
  id uuid primary key default gen_random_uuid(),
  metric_type text not null,
  name text,
  duration_ms numeric,
  status_code integer,
  success boolean,
  route text,
  context jsonb,
  created_at timestamptz not null default now()
);

create table analytics_events (
  id uuid primary key default gen_random_uuid(),
  event_name text not null,
  visitor_id text,
  session_id text,
  path text,
  full_url text,
  referrer text,
  referrer_host text,
  language text,
  screen text,
  utm_source text,
  utm_medium text,
  utm_campaign text,
  utm_content text,
  utm_term text,
  fbclid text,
  gclid text,
  duration_ms integer,
  country text,
  city text,
  device_type text,
  browser text,
  os text,
  created_at timestamptz not null default now()
);

create table analytics_settings (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  meta_pixel_id text,
  ga4_measurement_id text,
  plausible_domain text,
  google_ads_conversion_id text,
  google_ads_conversion_label text,
  meta_capi_enabled boolean not null default false,
  created_at timestamptz not null default now(),
  -- The row without a tenant is the public site's own, and there is one of it.
  unique nulls not distinct (tenant_id)
);

create table platform_settings (
  id boolean primary key default true check (id),
  allow_robot_seeding boolean not null default false,
  -- Subscriptions that fall due from this day on are charged by the clock; without it none is.
  billing_from date,
  created_at timestamptz not null default now()
);
insert into platform_settings default values;

create table login_attempts (
  id uuid primary key default gen_random_uuid(),
  email text,
  ip_address text,
  success boolean not null,
  failure_reason text,
  created_at timestamptz not null default now()
);

create table blocked_ips (
  id uuid primary key default gen_random_uuid(),
  ip_address text not null,
  reason text,
  auto_blocked boolean not null default false,
  is_active boolean not null default true,
  blocked_at timestamptz not null default now(),
  released_at timestamptz,
  created_at timestamptz not null default now()
);

create table security_incidents (
  id uuid primary key default gen_random_uuid(),
  incident_type text not null,
  ip_address text,
  severity text not null default 'medium',
  status text not null default 'open',
  resolved_by uuid,
  resolved_at timestamptz,
  created_at timestamptz not null default now()
);

create table security_audit_log (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  action_type text not null,
  -- As people read it, and look for it.
  action_words text generated always as (initcap(replace(action_type, '_', ' '))) stored,
  entity_type text,
  user_name text,
  amount numeric(14,2),
  reason text,
  risk_level text not null default 'low',
  created_at timestamptz not null default now()
);

-- What the security log tells of, and how much each weighs. What a till writes down and is not named here is "medium",
-- so that a newer till's entries are not lost.
create table internal.security_risks (
  action_type text primary key,
  risk_level text not null check (risk_level in ('critical', 'high', 'medium', 'low'))
);
insert into internal.security_risks values
  ('queued_sale_discarded', 'critical'),
  ('paid_sale_deleted', 'critical'),
  ('branch_deleted', 'critical'),
  ('paid_sale_changed', 'high'),
  ('void_after_payment', 'high'),
  ('money_back_without_refund', 'high'),
  ('other_cash_expected', 'high'),
  ('web_order_differs', 'high'),
  ('cash_count_corrected', 'high'),
  ('day_closed_without_line', 'high'),
  ('sale_voided', 'medium'),
  ('sale_refunded', 'medium'),
  ('order_settled_for_less', 'medium'),
  ('order_reduced', 'medium'),
  ('open_order_deleted', 'medium'),
  ('open_order_forgotten', 'medium'),
  ('table_force_closed', 'medium'),
  ('pos_hard_reset', 'high'),
  ('till_opened', 'medium'),
  ('user_renamed', 'medium'),
  ('till_open_denied', 'medium'),
  ('scan_to_sell_override', 'low');

create table popia_config (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null unique,
  information_officer_name text,
  information_officer_email text,
  information_officer_phone text,
  company_registration text,
  is_published boolean not null default false,
  privacy_policy_text text,
  privacy_policy_version text default '1.0',
  cookie_policy_text text,
  terms_of_service_text text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table dsar_requests (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  requester_name text,
  requester_email text,
  request_type text,
  description text,
  status text not null default 'pending',
  -- The law gives a company thirty days to answer.
  due_date timestamptz not null default now() + interval '30 days',
  completed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table breach_notifications (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  description text,
  severity text not null default 'medium',
  breach_date timestamptz,
  data_subjects_affected integer default 0,
  data_types_affected text[],
  reported_by uuid,
  status text not null default 'open',
  regulator_notified boolean not null default false,
  created_at timestamptz not null default now()
);

create table data_retention_policies (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  table_name text not null,
  description text,
  retention_days integer not null,
  is_active boolean not null default true,
  last_purged_at timestamptz,
  created_at timestamptz not null default now()
);

-- Written by visitors, so nothing here may be longer than a page makes it.
create table cookie_consent_log (
  id uuid primary key default gen_random_uuid(),
  session_id text check (length(session_id) <= 100),
  consent_given boolean,
  essential boolean not null default true,
  analytics boolean not null default false,
  marketing boolean not null default false,
  consent_version text check (length(consent_version) <= 20),
  created_at timestamptz not null default now()
);

create table email_audit_log (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid,
  recipient_email text,
  template_name text,
  subject text,
  status text,
  provider text,
  resend_id text,
  error_message text,
  metadata jsonb,
  created_at timestamptz not null default now()
);

create table email_send_log (
  id uuid primary key default gen_random_uuid(),
  message_id text,
  template_name text,
  recipient_email text,
  status text,
  error_message text,
  metadata jsonb,
  created_at timestamptz not null default now()
);

create table desktop_force_updates (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  terminal_id uuid,
  target_version text,
  reason text,
  countdown_seconds integer not null default 300,
  active boolean not null default true,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table desktop_update_events (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid,
  phase text,
  from_version text,
  to_version text,
  status text,
  detail text,
  forced boolean not null default false,
  created_at timestamptz not null default now(),
  force_update_id uuid
);
comment on column desktop_update_events.force_update_id is 'The order that the terminal follows.';

create table sync_events (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid,
  branch_id uuid,
  direction text,
  entity text,
  row_count integer not null default 0,
  status text,
  error text,
  bundle_id uuid,
  started_at timestamptz not null default now(),
  finished_at timestamptz,
  created_at timestamptz not null default now()
);

create table terminal_activity_reports (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  terminal_id uuid,
  terminal_name text,
  uploaded_by uuid,
  uploaded_by_name text,
  entry_count integer,
  error_count integer,
  first_entry_at timestamptz,
  last_entry_at timestamptz,
  note text,
  payload jsonb,
  created_at timestamptz not null default now()
);

create table offline_pos_review_runs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid,
  terminal_identifier text not null,
  reviewed_by uuid,
  reviewed_at timestamptz,
  catalog_reload_result text not null default 'not_tested',
  queued_sale_sync_result text not null default 'not_tested',
  kds_result text not null default 'not_tested',
  recall_result text not null default 'not_tested',
  idempotency_result text not null default 'not_tested',
  failure_state_notes text,
  checklist_state jsonb,
  sign_off_status text not null default 'draft',
  created_at timestamptz not null default now()
);

create table system_backups (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid,
  branch_id uuid,
  terminal_id uuid,
  -- What it covers, by the name that this had then: a backup outlives it.
  place text,
  company text,
  -- All of `record_counts`.
  records bigint,
  backup_name text,
  backup_scope text,
  tables_included text[],
  table_count integer generated always as (coalesce(cardinality(tables_included), 0)) stored,
  record_counts jsonb,
  size_bytes bigint,
  compressed_bytes bigint,
  status text,
  notes text,
  storage_bucket text,
  storage_path text,
  restored_at timestamptz,
  created_at timestamptz not null default now()
);

create table ai_test_results (
  id uuid primary key default gen_random_uuid(),
  test_scope text,
  test_type text,
  status text,
  results jsonb,
  created_at timestamptz not null default now()
);

create table robot_test_runs (
  id uuid primary key default gen_random_uuid(),
  mode text,
  stability_score integer,
  pass_count integer not null default 0,
  fail_count integer not null default 0,
  warning_count integer not null default 0,
  critical_count integer not null default 0,
  started_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);

create table robot_test_results (
  id uuid primary key default gen_random_uuid(),
  run_id uuid not null,
  module text,
  test_name text,
  status text,
  expected_result text,
  actual_result text,
  error_log text,
  created_at timestamptz not null default now()
);

create table robot_test_defects (
  id uuid primary key default gen_random_uuid(),
  run_id uuid not null,
  severity text,
  module text,
  issue text,
  root_cause text,
  proposed_fix text,
  route text,
  status text not null default 'open',
  auto_fixed boolean not null default false,
  created_at timestamptz not null default now()
);
