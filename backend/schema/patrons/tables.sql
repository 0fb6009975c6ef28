create table patrons (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  name text,
  phone_number text not null,
  email text,
  date_of_birth date,
  price_level_id uuid,
  loyalty_points numeric not null default 0,
  lifetime_points numeric not null default 0,
  cumulative_spend numeric(12, 2) not null default 0,
  tier text,
  is_active boolean not null default true,
  last_visit timestamptz,
  legacy_id text,
  legacy_source text,
  legacy_lifetime_spend numeric(12, 2) not null default 0,
  legacy_visit_count integer not null default 0,
  import_batch_id uuid,
  created_at timestamptz not null default now(),
  unique (customer_id, phone_number)
);
comment on table patrons is 'The customers of a company: its loyalty members. customer_id is the company.';
comment on column patrons.phone_number is 'Imports without a number write "legacy-" and their own id.';

create table loyalty_settings (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null unique,
  is_enabled boolean not null default true,
  program_type text not null default 'points_per_rand',
  loyalty_scope text not null default 'national',
  welcome_points numeric not null default 0,
  birthday_bonus_points integer not null default 0,
  points_per_dollar numeric not null default 1,
  redemption_rate numeric not null default 0.1,
  min_points_to_redeem integer not null default 100,
  points_expiry_days integer,
  item_points_earn numeric not null default 1,
  item_points_redeem integer not null default 10,
  stamp_target_count integer not null default 10,
  stamp_reward_type text not null default 'free_item',
  stamp_reward_value numeric not null default 0,
  bucket_tiers jsonb not null default '[]',
  bronze_threshold integer not null default 0,
  silver_threshold integer not null default 1000,
  gold_threshold integer not null default 5000,
  platinum_threshold integer not null default 10000,
  created_at timestamptz not null default now()
);
comment on column loyalty_settings.points_per_dollar is 'Points for each rand spent.';
comment on column loyalty_settings.redemption_rate is 'What a point is worth, in rand.';
comment on column loyalty_settings.points_expiry_days is 'Null keeps points for ever.';

-- What a sale earned before the company changed its programme. A till without a line goes on selling by it.
create table internal.former_loyalty_rates (
  customer_id uuid not null,
  program_type text not null,
  points_per_dollar numeric not null,
  item_points_earn numeric not null,
  ended_at timestamptz not null default now()
);
create index on internal.former_loyalty_rates (customer_id, ended_at);

create table loyalty_transactions (
  id uuid primary key default gen_random_uuid(),
  patron_id uuid not null,
  sale_id uuid,
  transaction_type text not null,
  points_change numeric not null,
  points_balance_after numeric,
  stamps_change integer not null default 0,
  description text,
  created_by uuid,
  created_at timestamptz not null default now()
);
comment on column loyalty_transactions.stamps_change is 'What came on a stamp card or went off it without a sale. A card itself says what sales brought.';
comment on column loyalty_transactions.created_by is 'Who moved them by hand.';

create table loyalty_stamp_cards (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  patron_id uuid not null,
  stamps_collected integer not null default 0,
  stamps_required integer,
  is_redeemed boolean not null default false,
  redeemed_at timestamptz,
  redeemed_sale_id uuid,
  created_at timestamptz not null default now()
);

create table loyalty_campaigns (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  campaign_type text not null default 'loyalty',
  start_date date,
  end_date date,
  is_active boolean not null default true,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table patron_accounts (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  patron_id uuid not null unique,
  account_number text,
  balance numeric(12, 2) not null default 0,
  credit_limit numeric(12, 2) not null default 0,
  payment_terms_days integer not null default 30,
  status text not null default 'active',
  closed_at timestamptz,
  created_at timestamptz not null default now()
);
comment on column patron_accounts.balance is 'What the patron owes; below 0 he has credit.';
comment on column patron_accounts.credit_limit is 'At 0 nothing is sold on account.';

create table patron_account_transactions (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null,
  transaction_type text not null,
  amount numeric(12, 2) not null,
  balance_after numeric(12, 2),
  reference text,
  description text,
  payment_method text,
  branch_id uuid,
  created_by uuid,
  created_at timestamptz not null default now()
);
comment on column patron_account_transactions.branch_id is 'The store whose book took a payment. Null for the company''s first book; a charge belongs where its sale does.';
comment on column patron_account_transactions.amount is 'Charges are positive, payments negative.';
comment on column patron_account_transactions.balance_after is 'Worked out when the movement is written; writers leave it out.';

create table customer_app_settings (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null unique,
  tenant_slug text unique,
  app_display_name text,
  app_description text,
  app_status text not null default 'draft',
  logo_url text,
  splash_image_url text,
  primary_color text default '#3b82f6',
  secondary_color text default '#f1f5f9',
  accent_color text default '#0bb8d4',
  wallet_label text default 'Quollet',
  loyalty_label text default 'Loyalty Points',
  terms_url text,
  privacy_url text,
  support_email text,
  support_phone text,
  loyalty_enabled boolean not null default true,
  qr_member_code_enabled boolean not null default true,
  dependent_profiles_enabled boolean not null default false,
  online_ordering_enabled boolean not null default false,
  enabled_branch_ids uuid[] not null default '{}',
  payments_enabled boolean not null default false,
  push_notifications_enabled boolean not null default false,
  marketing_push_enabled boolean not null default false,
  support_tickets_enabled boolean not null default false,
  community_enabled boolean not null default false,
  wallet_enabled boolean not null default false,
  wallet_balance_enabled boolean not null default false,
  wallet_topups_enabled boolean not null default false,
  wallet_support_enabled boolean not null default false,
  wallet_payment_authorization_enabled boolean not null default false,
  wallet_topup_min_cents integer,
  wallet_topup_max_cents integer,
  wallet_topup_daily_cap_cents integer,
  wallet_topup_amount_options_cents jsonb,
  created_at timestamptz not null default now()
);
comment on column customer_app_settings.enabled_branch_ids is 'The branches that take orders from the app.';

create table patron_app_profiles (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  patron_id uuid,
  full_name text,
  member_code text,
  phone text,
  email text,
  status text not null default 'active',
  created_at timestamptz not null default now()
);

create table patron_wallets (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  patron_id uuid not null,
  currency text not null default 'ZAR',
  status text not null default 'active',
  created_at timestamptz not null default now(),
  unique (customer_id, patron_id)
);
comment on column patron_wallets.patron_id is 'The member''s app profile, not his row in patrons.';

create table patron_wallet_transactions (
  id uuid primary key default gen_random_uuid(),
  wallet_id uuid not null,
  amount numeric(12, 2) not null,
  status text not null default 'posted',
  transaction_type text not null,
  reason text,
  idempotency_key text,
  metadata jsonb,
  created_by uuid,
  created_at timestamptz not null default now(),
  unique (wallet_id, idempotency_key)
);
comment on table patron_wallet_transactions is 'A wallet holds the sum of its posted rows. Rows are only ever added.';

create table patron_wallet_topups (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  merchant_reference text unique,
  amount_cents integer not null,
  currency text not null default 'ZAR',
  status text not null default 'created',
  provider_mode text,
  provider_reference text,
  ledger_transaction_id uuid,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table patron_support_tickets (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  ticket_number text,
  member_code text,
  subject text,
  message text,
  category text,
  context_type text,
  topup_id uuid,
  provider_status_code text,
  app_version text,
  status text not null default 'open',
  resolved_at timestamptz,
  closed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table patron_support_ticket_events (
  id uuid primary key default gen_random_uuid(),
  ticket_id uuid not null,
  event_type text not null,
  actor_user_id uuid,
  from_status text,
  to_status text,
  note text,
  created_at timestamptz not null default now()
);

create table patron_deletion_requests (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  patron_id uuid not null,
  member_code text,
  status text not null default 'pending' check (status in ('pending', 'completed', 'cancelled')),
  requested_at timestamptz not null default now(),
  estimated_completion_at timestamptz not null default now() + interval '30 days',
  completed_at timestamptz
);
comment on table patron_deletion_requests is 'Members who asked in their app to be forgotten.';

-- The phones that a member's app is on, for messages to them.
create table internal.app_devices (
  id uuid primary key default gen_random_uuid(),
  profile_id uuid not null,
  token text not null unique,
  platform text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
