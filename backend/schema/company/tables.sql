create table customers (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  code text,
  business_display_name text,
  trading_as text,
  registered_name text,
  registration_number text,
  is_vat_registered boolean not null default false,
  vat_number text,
  paye_reference text,
  uif_reference text,
  contact_email text,
  contact_phone text,
  email text generated always as (contact_email) stored,
  phone text generated always as (contact_phone) stored,
  address text,
  logo_url text,
  complaint_contact_name text,
  complaint_contact_email text,
  complaint_contact_phone text,
  business_type text,
  menu_control_level text,
  is_active boolean not null default true,
  is_demo boolean not null default false,
  demo_tenant_id uuid,
  deleting_since timestamptz,
  created_at timestamptz not null default now(),
  -- Part of what it had is gone by then.
  check (deleting_since is null or not is_active)
);
comment on table customers is 'The companies that use the system (tenants), not their customers: those are in patrons and fin_customers.';
comment on column customers.demo_tenant_id is 'The demo company made for this one, or for a demo company the one it demonstrates for.';

create table franchisees (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  name text not null,
  contact_email text,
  contact_phone text,
  address text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table regions (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  tenant_id uuid generated always as (customer_id) stored,
  name text not null,
  code text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table branches (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  name text not null,
  code text not null,
  franchisee_id uuid,
  region_id uuid,
  book_id uuid,
  ownership_type text,
  business_display_name text,
  trading_as text,
  registered_name text,
  registration_number text,
  is_vat_registered boolean,
  vat_number text,
  contact_email text,
  contact_phone text,
  address text,
  latitude double precision,
  longitude double precision,
  logo_url text,
  complaint_contact_name text,
  complaint_contact_email text,
  complaint_contact_phone text,
  stock_enforcement text not null default 'warn',
  stock_management_type text not null default 'branch_managed',
  uses_kds boolean,
  is_active boolean not null default true,
  is_demo boolean not null default false,
  is_sandbox boolean not null default false,
  deleting_since timestamptz,
  created_at timestamptz not null default now(),
  unique (customer_id, code),
  -- Part of its sales is gone by then.
  check (deleting_since is null or not is_active)
);
comment on column branches.franchisee_id is 'Null for a store of the company itself.';
comment on column branches.is_vat_registered is 'Null takes the company''s value, as do the empty registration, VAT and complaint columns.';
comment on column branches.uses_kds is 'Null means that the branch uses kitchen displays when it has active kitchen stations.';

create table profiles (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid,
  branch_id uuid,
  email text,
  email_confirmed boolean not null default false,
  full_name text,
  phone text,
  phone_mfa_verified_at timestamptz,
  waiter_code text,
  avatar_url text,
  marketing_consent boolean not null default false,
  marketing_consent_at timestamptz,
  marketing_consent_version text,
  terms_accepted_at timestamptz,
  terms_version text,
  popia_accepted_at timestamptz,
  popia_version text,
  address_line_1 text,
  address_line_2 text,
  city text,
  province text,
  postal_code text,
  country text default 'South Africa',
  emergency_contact_name text,
  emergency_contact_phone text,
  emergency_contact_relationship text,
  blocked_at timestamptz,
  created_at timestamptz not null default now()
);
-- Only an account proves whose an address is, and there each is unique.
create unique index profiles_email_key on profiles (customer_id, email) nulls not distinct where email is not null;
create unique index profiles_waiter_code_key on profiles (customer_id, waiter_code) where waiter_code <> '';
comment on table profiles is 'Every person who works with the system. The id is that of the sign-in account; staff who only enter a code at the till have none, so there is no key to it.';
comment on column profiles.phone_mfa_verified_at is 'The last code texted to the phone and entered; clocking out clears it.';
comment on column profiles.blocked_at is 'Since when the operator lets this person do nothing, with an account or by his code.';

create table user_assignments (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  customer_id uuid not null,
  branch_id uuid,
  created_at timestamptz not null default now(),
  unique nulls not distinct (user_id, customer_id, branch_id)
);
comment on column user_assignments.branch_id is 'Null stands for every branch of the tenant.';

create table user_roles (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique,
  role text not null,
  created_at timestamptz not null default now()
);

create table user_permissions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  permission text not null,
  customer_id uuid,
  branch_id uuid,
  created_at timestamptz not null default now(),
  unique nulls not distinct (user_id, permission, customer_id, branch_id)
);
comment on column user_permissions.customer_id is 'Null grants the permission in every tenant, a null branch_id in every branch.';

create table permission_templates (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  permissions text[] not null default '{}',
  created_at timestamptz not null default now()
);

create table user_mfa_settings (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique,
  sms_mfa_enabled boolean not null default false,
  enrolled_at timestamptz,
  created_at timestamptz not null default now()
);

create table webauthn_credentials (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  credential_id text not null unique,
  public_key text not null,
  counter bigint not null default 0,
  device_name text,
  user_agent text,
  last_used_at timestamptz,
  created_at timestamptz not null default now()
);

create table face_credentials (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  embedding jsonb not null,
  browser_digest text,
  confirmed_at timestamptz,
  sample_count integer,
  device_label text,
  user_agent text,
  last_used_at timestamptz,
  created_at timestamptz not null default now()
);

comment on column face_credentials.browser_digest is 'Of the secret that was left in the browser where the face was enrolled: it opens no other.';
comment on column face_credentials.confirmed_at is 'When the person has shown that it is his own. One that an administrator has enrolled waits for his password.';

create table biometric_audit_log (
  id uuid primary key default gen_random_uuid(),
  user_id uuid,
  email text,
  method text,
  event text,
  device_label text,
  user_agent text,
  created_at timestamptz not null default now()
);

create table legal_acceptances (
  id uuid primary key default gen_random_uuid(),
  user_id uuid,
  document_type text not null,
  document_version text,
  document_hash text,
  accepted_at timestamptz not null default now(),
  ip_address text,
  user_agent text,
  withdrawn_at timestamptz,
  withdrawn_reason text
);

create table terminals (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  terminal_code text not null,
  name text generated always as (terminal_code) stored,
  kind text not null default 'pos',
  username text unique,
  customer_display_code text not null unique default upper(left(replace(gen_random_uuid()::text, '-', ''), 10)),
  platform text,
  is_active boolean not null default true,
  off_with_branch boolean not null default false,
  last_activity timestamptz,
  last_login_at timestamptz,
  catalogue_version bigint,
  created_at timestamptz not null default now(),
  unique (branch_id, terminal_code)
);
comment on column terminals.catalogue_version is 'Of the prices that it was given last, as `catalogue_versions` counts them.';
comment on column terminals.customer_display_code is 'Whoever knows it can open the customer display of this till.';
comment on column terminals.off_with_branch is 'Switched off because its branch was, so it comes back with the branch.';

-- Apart from the terminals, which every member of the company may read.
create table internal.terminal_credentials (
  terminal_id uuid primary key references terminals on delete cascade,
  password_hash text not null
);

-- Of devices on which a manager has opened the terminal without its password. They open it on that device alone.
create table internal.device_credentials (
  terminal_id uuid not null references terminals on delete cascade,
  device_id text not null,
  password_hash text not null,
  primary key (terminal_id, device_id)
);

-- What tills get to check a code by while they are offline. Deriving takes long on purpose, so it is kept here
-- until the person gets another code.
create table internal.waiter_code_verifiers (
  user_id uuid primary key references profiles on delete cascade,
  waiter_code text not null,
  salt text not null,
  iterations integer not null,
  verifier text not null
);

-- The word of somebody who may allow an action at a till. Only the PIN gives it, so whoever has it stood there with him.
create table internal.manager_approvals (
  id uuid primary key default gen_random_uuid(),
  manager_id uuid not null,
  branch_id uuid not null,
  terminal_id uuid,
  -- The right that was asked for; null where only a manager will do.
  permission text,
  expires_at timestamptz not null
);

create table terminal_settings (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid not null unique,
  branch_id uuid,
  settings jsonb not null default '{}',
  created_at timestamptz not null default now()
);

create table terminal_heartbeats (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid not null unique,
  branch_id uuid,
  customer_id uuid,
  status text,
  metrics jsonb,
  app_version text,
  is_online boolean,
  offline_since timestamptz,
  offline_alert_level text not null default 'none',
  queue_depth integer,
  last_sync_at timestamptz,
  updated_at timestamptz not null default now(),
  created_at timestamptz generated always as (updated_at) stored
);
comment on column terminal_heartbeats.updated_at is 'When the terminal was last heard of: written with each heartbeat and by nothing else.';

create table terminal_trusted_devices (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid,
  branch_id uuid,
  device_id text not null,
  label text,
  user_agent text,
  ip_last text,
  first_seen_at timestamptz not null default now(),
  last_seen_at timestamptz not null default now(),
  revoked_at timestamptz,
  revoked_by uuid,
  revoked_reason text,
  unique (terminal_id, device_id)
);

create table terminal_access_logs (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid,
  admin_user_id uuid,
  action text not null,
  created_at timestamptz not null default now()
);

create table company_options (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  option_key text not null,
  enabled boolean not null,
  created_at timestamptz not null default now(),
  unique nulls not distinct (tenant_id, branch_id, option_key)
);
comment on column company_options.branch_id is 'Null holds for the whole tenant; a row of the branch wins over it.';

create table module_visibility_settings (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  module_key text not null,
  scope text not null,
  visible boolean not null default true,
  required_permission text,
  created_at timestamptz not null default now(),
  unique nulls not distinct (tenant_id, module_key, scope, branch_id)
);

create table tenant_themes (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  theme_name text not null default 'default',
  is_active boolean not null default true,
  primary_hsl text,
  secondary_hsl text,
  accent_hsl text,
  destructive_hsl text not null default '0 72% 45%',
  success_hsl text,
  warning_hsl text,
  background_hsl text,
  foreground_hsl text,
  card_hsl text,
  border_hsl text,
  sidebar_hsl text,
  radius text,
  font_heading text,
  font_body text,
  dark_primary_hsl text,
  dark_background_hsl text,
  dark_foreground_hsl text,
  dark_card_hsl text,
  created_at timestamptz not null default now()
);

create table sharing_rules (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  entity_type text not null,
  default_mode text not null default 'shared',
  created_at timestamptz not null default now(),
  unique (customer_id, entity_type)
);

create table sharing_rule_overrides (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid not null,
  entity_type text not null,
  mode text not null,
  created_at timestamptz not null default now(),
  unique (customer_id, branch_id, entity_type)
);

create table approval_requests (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  store_id uuid,
  request_type text not null,
  entity_type text,
  entity_id text,
  payload jsonb not null default '{}',
  requested_by uuid,
  status text not null default 'pending',
  expires_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
-- A listener that follows one status must also hear of the request that leaves it.
alter table approval_requests replica identity full;

create table approval_actions (
  id uuid primary key default gen_random_uuid(),
  request_id uuid not null,
  action text not null check (action in ('approved', 'rejected')),
  acted_by uuid,
  reason text,
  created_at timestamptz not null default now()
);

create table audit_logs (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid,
  branch_id uuid,
  user_id uuid,
  action_type text not null,
  table_name text,
  record_id text,
  old_data jsonb,
  new_data jsonb,
  created_at timestamptz not null default now()
);
comment on column audit_logs.customer_id is 'The tenant; null for what concerns the whole platform.';
comment on column audit_logs.record_id is 'The id of a row of any table, so there is no key.';

create table events (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  brand_id uuid,
  store_id uuid,
  event_type text not null,
  entity_type text not null,
  entity_id text,
  payload jsonb not null default '{}',
  actor_user_id uuid,
  actor_device_id text,
  status text not null default 'pending',
  created_at timestamptz not null default now()
);

create table notifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  tenant_id uuid,
  title text not null,
  body text,
  type text,
  action_url text,
  -- What went to many people at once has one.
  broadcast_id uuid,
  read_at timestamptz,
  created_at timestamptz not null default now()
);

create table bi_saved_views (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  name text not null,
  dashboard_key text,
  filters jsonb not null default '{}',
  is_default boolean not null default false,
  created_at timestamptz not null default now()
);

create table bi_report_recipient_groups (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  user_id uuid,
  name text not null,
  emails text[] not null check (cardinality(emails) > 0),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table bi_report_schedules (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  user_id uuid,
  name text,
  report_key text not null,
  schedule_cron text not null,
  timezone text not null default 'Africa/Johannesburg',
  recipients text[] not null default '{}',
  recipient_group_ids uuid[] not null default '{}',
  filters jsonb not null default '{}',
  is_active boolean not null default true,
  last_run_at timestamptz,
  last_status text,
  last_error text,
  failure_count integer not null default 0,
  created_at timestamptz not null default now()
);

create table bi_report_schedule_runs (
  id uuid primary key default gen_random_uuid(),
  schedule_id uuid,
  customer_id uuid not null,
  branch_id uuid,
  report_key text not null,
  -- When it was to go out. Each time gives one run.
  due_at timestamptz not null default now(),
  claimed_at timestamptz,
  started_at timestamptz not null default now(),
  finished_at timestamptz,
  status text not null default 'running',
  recipients text[],
  recipient_results jsonb,
  error text,
  pdf_bytes integer,
  triggered_by text,
  -- When its mails were looked up in the log of mails.
  audited_at timestamptz,
  unique (schedule_id, due_at)
);
