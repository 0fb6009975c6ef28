create table subscription_plans (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  slug text unique,
  description text,
  monthly_price numeric(14,2),
  yearly_price numeric(14,2),
  max_stores integer,
  max_terminals_per_store integer,
  is_active boolean not null default true,
  is_hidden boolean not null default false,
  sort_order integer not null default 0,
  created_at timestamptz not null default now()
);
comment on column subscription_plans.monthly_price is 'Without VAT';
comment on column subscription_plans.yearly_price is 'Without VAT';

create table subscription_addons (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  description text,
  addon_type text,
  monthly_price numeric(14,2) not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
comment on column subscription_addons.monthly_price is 'For one branch, without VAT';

create table tenant_subscriptions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  plan_id uuid,
  status text not null default 'trial' check (status in ('trial', 'active', 'past_due', 'suspended', 'cancelled')),
  billing_cycle text not null default 'monthly' check (billing_cycle in ('monthly', 'yearly')),
  payment_method text,
  terminal_count integer default 1,
  kds_count integer default 0,
  price_override_monthly numeric(14,2) check (price_override_monthly >= 0),
  price_override_yearly numeric(14,2) check (price_override_yearly >= 0),
  discount_percent numeric default 0 check (discount_percent between 0 and 100),
  discount_amount numeric(14,2) default 0 check (discount_amount >= 0),
  next_billing_date date,
  first_payment_date date,
  current_period_start timestamptz,
  current_period_end timestamptz,
  grace_deadline timestamptz,
  suspended_at timestamptz,
  cancellation_requested_at timestamptz,
  cancellation_effective_date date,
  cancellation_reason text,
  admin_notes text,
  created_at timestamptz not null default now()
);
comment on column tenant_subscriptions.price_override_monthly is 'With VAT, unlike the plan''s price';
comment on column tenant_subscriptions.price_override_yearly is 'With VAT, unlike the plan''s price';
comment on column tenant_subscriptions.discount_amount is 'With VAT, once a bill; taken off after the percentage';
comment on column tenant_subscriptions.terminal_count is 'As counted when the last bill fell due, as is kds_count';

create table tenant_subscription_addons (
  id uuid primary key default gen_random_uuid(),
  tenant_subscription_id uuid not null,
  addon_id uuid not null,
  branch_id uuid,
  -- A branch has an add-on or not, and pays for it once.
  quantity integer not null default 1 check (quantity = 1),
  deactivated_at timestamptz,
  created_at timestamptz not null default now()
);

-- One bill for each period, from its pro forma to its payment. The gateway knows it by its id.
create table subscription_billing_runs (
  id uuid primary key default gen_random_uuid(),
  tenant_subscription_id uuid not null,
  -- The day on which it falls due.
  billing_date date not null,
  amount numeric(14,2) not null default 0 check (amount >= 0),
  status text not null default 'pending'
    check (status in ('pending', 'failed', 'paid', 'manual_confirmed', 'cancelled')),
  notes text,
  -- How the amount came about, as `internal.subscription_bill` tells it.
  bill jsonb not null,
  period_start date,
  period_end date,
  tries integer not null default 0,
  -- Null once there is no further try.
  next_try_on date,
  -- Money was asked for then, and nobody knows yet whether it came.
  asked_at timestamptz,
  paid_at timestamptz,
  created_at timestamptz not null default now()
);

-- Who went to enter a card with nothing to pay, and whether he has.
create table internal.card_checkouts (
  id uuid primary key,
  tenant_subscription_id uuid not null,
  created_at timestamptz not null default now(),
  settled_at timestamptz
);

-- Payments whose card was kept. Their notice may come again when the company pays by another one.
create table internal.kept_cards (
  reference uuid primary key,
  tenant_subscription_id uuid not null
);

create table subscription_failed_charges (
  id uuid primary key default gen_random_uuid(),
  tenant_subscription_id uuid not null,
  billing_run_id uuid unique,
  amount numeric(14,2) not null default 0,
  reason text,
  failed_at timestamptz not null default now(),
  retry_count integer not null default 0,
  resolved_at timestamptz,
  created_at timestamptz not null default now()
);

create table subscription_invoices (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  tenant_subscription_id uuid,
  billing_run_id uuid,
  invoice_number text unique,
  document_type text not null default 'tax_invoice',
  status text not null default 'issued',
  issued_at timestamptz not null default now(),
  due_date date,
  subtotal numeric(14,2) not null default 0,
  discount_amount numeric(14,2) not null default 0,
  tax_amount numeric(14,2) not null default 0,
  amount numeric(14,2) not null default 0,
  payment_link text,
  paid_at timestamptz,
  -- The lines behind the sums.
  bill jsonb,
  -- It has to be mailed, again if it was before; null once it is.
  mail_wanted_at timestamptz,
  created_at timestamptz not null default now()
);
comment on column subscription_invoices.amount is 'The total, with VAT';
comment on column subscription_invoices.discount_amount is 'Without VAT';

create table subscription_usage_logs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  user_id uuid,
  metric text not null,
  feature text,
  count numeric default 1,
  caller_ip text,
  metadata jsonb,
  recorded_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);

-- What the operator agreed with a client by hand, apart from the plans above.
create table platform_subscriptions (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  plan_name text not null default 'Standard',
  amount numeric(14,2) not null default 0 check (amount >= 0),
  billing_cycle text not null default 'monthly',
  next_billing_date date,
  status text not null default 'active',
  created_at timestamptz not null default now()
);
comment on column platform_subscriptions.amount is 'For one billing cycle';

create table payment_transactions (
  id uuid primary key default gen_random_uuid(),
  subscription_id uuid,
  -- The day from which on it pays for the agreement.
  billing_date date,
  transaction_reference text unique,
  amount numeric(14,2) not null default 0,
  bank_name text,
  status text not null default 'pending',
  metadata jsonb,
  created_at timestamptz not null default now()
);

create table debtor_billing_profiles (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null unique,
  debtor_code text not null unique,
  billing_email text,
  billing_contact_name text,
  billing_phone text,
  billing_address text,
  vat_number text,
  payment_method text default 'payfast',
  bank_name text,
  bank_branch_code text,
  bank_account_number text,
  bank_account_holder text,
  bank_account_type text,
  debit_order_day integer,
  debit_order_active boolean not null default false,
  payfast_token text,
  payfast_token_active boolean not null default false,
  send_proforma boolean not null default true,
  send_tax_invoice boolean not null default true,
  notes text,
  created_at timestamptz not null default now()
);

create table revenue_snapshots (
  id uuid primary key default gen_random_uuid(),
  snapshot_date date not null unique,
  mrr numeric(14,2) not null default 0,
  arr numeric(14,2) not null default 0,
  active_subscriptions integer not null default 0,
  trial_count integer not null default 0,
  created_at timestamptz not null default now()
);

create table product_usage_signals (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  signal_type text not null,
  signal_value numeric,
  utilisation_pct numeric,
  plan_limit_value numeric,
  recorded_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);

create table upgrade_recommendations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  recommended_plan_id uuid,
  status text not null default 'pending',
  reason_code text,
  reason_text text,
  urgency_score numeric not null default 0,
  actioned_at timestamptz,
  dismissed_at timestamptz,
  created_at timestamptz not null default now()
);

create table signup_onboarding_checklist (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique,
  tenant_id uuid,
  add_product boolean not null default false,
  add_staff boolean not null default false,
  configure_payments boolean not null default false,
  add_stock boolean not null default false,
  make_first_sale boolean not null default false,
  watch_setup_video boolean not null default false,
  completed_at timestamptz,
  created_at timestamptz not null default now()
);

-- Names are copied: the record must outlive the user and the tenant.
create table onboarding_completion_audit (
  id uuid primary key default gen_random_uuid(),
  user_id uuid,
  tenant_id uuid,
  user_email text,
  user_full_name text,
  action text not null,
  completed_steps integer,
  total_steps integer,
  remaining_steps text[],
  source text,
  user_agent text,
  created_at timestamptz not null default now()
);

create table demo_activity_log (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  module text,
  created_at timestamptz not null default now()
);

create table demo_seed_audit (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  user_id uuid,
  business_type text,
  mode text,
  status text not null default 'started',
  phase text,
  error_message text,
  error_stack text,
  readiness jsonb,
  log jsonb,
  duration_ms integer,
  created_at timestamptz not null default now()
);

create table marketing_email_templates (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  category text not null default 'trial_drip',
  subject text not null,
  body_html text not null,
  trial_day integer,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table releases (
  id uuid primary key default gen_random_uuid(),
  version text not null,
  title text not null,
  summary text not null,
  notes text,
  is_published boolean not null default false,
  published_at timestamptz,
  created_at timestamptz not null default now()
);

create table academy_categories (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  description text,
  icon text default 'BookOpen',
  sort_order integer not null default 0,
  portal_levels text[] not null default '{global,customer,branch}',
  created_at timestamptz not null default now()
);

create table academy_articles (
  id uuid primary key default gen_random_uuid(),
  category_id uuid not null,
  title text not null,
  slug text,
  summary text,
  content text,
  article_type text not null default 'guide',
  read_time_minutes integer default 3,
  sort_order integer not null default 0,
  portal_levels text[] not null default '{global,customer,branch}',
  tags text[] not null default '{}',
  is_published boolean not null default true,
  video_url text,
  created_at timestamptz not null default now()
);

create table academy_progress (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  article_id uuid not null,
  completed boolean not null default false,
  completed_at timestamptz,
  created_at timestamptz not null default now(),
  unique (user_id, article_id)
);
