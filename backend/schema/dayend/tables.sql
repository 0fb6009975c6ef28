create table branch_trading_schedules (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null unique,
  closed_weekdays integer[] not null default '{}',
  closed_dates date[] not null default '{}',
  closed_ranges jsonb not null default '[]',
  timezone text not null default 'Africa/Johannesburg',
  notes text,
  created_at timestamptz not null default now()
);
comment on column branch_trading_schedules.closed_weekdays is '0 is Sunday.';
comment on column branch_trading_schedules.timezone is 'Kept for whoever reads the data elsewhere: trading days are calendar days at UTC+2 everywhere.';

create table trading_day_overrides (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null,
  terminal_id uuid,
  trading_date date not null,
  opened_by uuid,
  manager_user_id uuid,
  reason text,
  created_at timestamptz not null default now()
);

create table cash_register_sessions (
  id uuid primary key default gen_random_uuid(),
  client_session_id text unique,
  branch_id uuid not null,
  terminal_id uuid,
  user_id uuid,
  session_number text,
  opening_balance numeric(12, 2) not null default 0,
  closing_balance numeric(12, 2),
  expected_balance numeric(12, 2),
  variance numeric(12, 2),
  status text not null default 'open',
  notes text,
  opened_at timestamptz not null default now(),
  closed_at timestamptz,
  reconciled_at timestamptz,
  trading_date date,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
comment on column cash_register_sessions.trading_date is 'The day with which its cash is banked, as chosen at the float. A shift of an earlier release has none and belongs to the day on which it was opened.';

create table cash_reconciliations (
  id uuid primary key default gen_random_uuid(),
  client_recon_id text unique,
  session_id uuid,
  reconciled_by uuid,
  reconciled_at timestamptz,
  cash_in_drawer numeric(12, 2),
  expected_cash numeric(12, 2),
  variance numeric(12, 2),
  card_counted numeric(12, 2),
  total_sales numeric(12, 2),
  total_cash_sales numeric(12, 2),
  total_card_sales numeric(12, 2),
  total_refunds numeric(12, 2),
  notes text,
  created_at timestamptz not null default now()
);

create table cash_counts (
  id uuid primary key default gen_random_uuid(),
  session_id uuid not null,
  count_type text,
  denomination numeric(12, 2) not null,
  quantity integer not null default 0,
  subtotal numeric(12, 2) not null default 0,
  created_at timestamptz not null default now()
);

create table terminal_floats (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  terminal_id uuid,
  trading_date date not null,
  opening_float numeric(12, 2) not null default 0,
  notes text,
  created_at timestamptz not null default now()
);

create table drawer_payouts (
  id uuid primary key default gen_random_uuid(),
  client_payout_id text unique,
  branch_id uuid not null,
  terminal_id uuid,
  trading_date date not null,
  kind text not null default 'petty',
  amount numeric(12, 2) not null check (amount > 0),
  reason text,
  reference text,
  supplier_id uuid,
  petty_cash_account_id uuid,
  expense_account_id uuid,
  banking_destination text default 'safe',
  banking_bag_number text,
  manager_approval_id uuid,
  -- When the cash left, where a till has told of it later.
  made_at timestamptz,
  created_at timestamptz not null default now()
);

-- Pay-outs that were taken back, as they were. The till that made one may have heard nothing and send it again.
create table internal.voided_payouts (
  id uuid primary key default gen_random_uuid(),
  client_payout_id text unique,
  branch_id uuid not null,
  payout jsonb,
  voided_by uuid,
  voided_at timestamptz not null default now()
);

comment on column drawer_payouts.manager_approval_id is 'The manager who allowed it, where the backend had his word.';

create table terminal_shift_closures (
  id uuid primary key default gen_random_uuid(),
  client_closure_id text unique,
  tenant_id uuid,
  branch_id uuid not null,
  terminal_id uuid,
  terminal_label text,
  trading_date date not null,
  shift_number integer,
  shift_label text,
  closed_by uuid,
  closed_by_name text,
  closed_at timestamptz,
  opening_float numeric(12, 2) not null default 0,
  cash_counted numeric(12, 2) not null default 0,
  cash_expected numeric(12, 2) not null default 0,
  cash_variance numeric(12, 2) not null default 0,
  card_counted numeric(12, 2) not null default 0,
  card_expected numeric(12, 2) not null default 0,
  card_variance numeric(12, 2) not null default 0,
  total_revenue numeric(12, 2) not null default 0,
  transaction_count integer not null default 0,
  drawer_payouts_total numeric(12, 2) not null default 0,
  notes text,
  status text not null default 'synced',
  closure_status text not null default 'closed',
  excluded_reason text,
  excluded_by uuid,
  excluded_at timestamptz,
  offline_sync_status text,
  offline_synced_at timestamptz,
  cash_session_id uuid,
  day_end_id uuid,
  created_at timestamptz not null default now()
);
comment on column terminal_shift_closures.cash_session_id is 'The drawer that was counted. A session has one Z-read: a second count takes the place of the first.';
comment on column terminal_shift_closures.day_end_id is 'The day end that has banked this drawer. Written by the server alone.';
comment on table terminal_shift_closures is 'One row for each shift closed at a terminal, or for a terminal that a manager left out of the day end.';
comment on column terminal_shift_closures.status is 'Of the upload: a row here has arrived. Whether the shift was closed or left out is closure_status.';

create table day_end_closures (
  id uuid primary key default gen_random_uuid(),
  client_closure_id text unique,
  tenant_id uuid,
  branch_id uuid not null,
  trading_date date not null,
  status text not null default 'closed',
  closed_by uuid,
  closed_at timestamptz,
  opening_float numeric(12, 2) not null default 0,
  cash_counted numeric(12, 2),
  cash_expected numeric(12, 2),
  variance numeric(12, 2),
  card_counted numeric(12, 2),
  card_variance numeric(12, 2),
  total_revenue numeric(12, 2) not null default 0,
  cash_sales numeric(12, 2) not null default 0,
  card_sales numeric(12, 2) not null default 0,
  transaction_count integer not null default 0,
  notes text,
  is_combined_window boolean not null default false,
  covered_dates date[],
  reopened_at timestamptz,
  reopen_reason text,
  offline_sync_status text,
  offline_synced_at timestamptz,
  other_days_cash numeric(12, 2),
  tills_counted numeric(12, 2),
  settled_at timestamptz,
  created_at timestamptz not null default now(),
  unique (branch_id, trading_date)
);
comment on column day_end_closures.status is 'A reopened day is not closed: its row only waits for the next closure, which replaces it. An amended one holds late sales that a manager has added.';
comment on column day_end_closures.other_days_cash is 'What the counted drawers took for sales of other days, such as those after midnight.';
comment on column day_end_closures.tills_counted is 'What the tills had counted, where whoever closed the day has counted all cash anew. `cash_counted` is then the new count.';
comment on column day_end_closures.settled_at is 'When its sales were filed and summed and its drawers banked. Written by the server alone.';

create table day_end_closure_tombstones (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null,
  trading_date date not null,
  closure_id uuid,
  client_closure_id text,
  action text,
  reason text,
  actor_label text,
  created_at timestamptz not null default now()
);
comment on table day_end_closure_tombstones is 'Removed or reopened day ends, so that no device brings back its copy.';

create table day_end_audit_log (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid,
  terminal_id uuid,
  cash_session_id text,
  trading_date date,
  action text not null,
  performed_by uuid,
  performed_by_name text,
  notes text,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
comment on column day_end_audit_log.cash_session_id is 'Also the id that a device gave a session opened offline, so there is no key.';

create table late_sales_reconciliation_queue (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null,
  terminal_id uuid,
  terminal_label text,
  original_trading_date date not null,
  sale_id uuid,
  client_sale_id text,
  amount numeric(12, 2) not null default 0,
  payment_method text,
  reason text,
  status text not null default 'awaiting_review',
  notes text,
  resolved_by uuid,
  resolved_at timestamptz,
  created_at timestamptz not null default now()
);

create table hdc_sessions (
  id uuid primary key default gen_random_uuid(),
  client_session_id uuid unique,
  tenant_id uuid,
  branch_id uuid not null,
  terminal_id uuid,
  effective_trading_date date not null,
  activated_by uuid,
  activated_by_name text,
  activated_at timestamptz not null default now(),
  expires_at timestamptz,
  reason text,
  ended_at timestamptz,
  end_reason text,
  sales_count integer not null default 0,
  sales_total numeric(12, 2) not null default 0,
  created_at timestamptz not null default now()
);
comment on table hdc_sessions is 'Times in which a till captured the sales of a past day (historical day capture).';

-- Z-reads that a manager has cleared. The terminal that made one still holds its copy and would send it again.
create table internal.cleared_shift_closures (
  client_closure_id text primary key
);

-- Who is closing a drawer of the office right now.
create table internal.cash_session_claims (
  session_id uuid primary key,
  claimed_by uuid,
  claimed_at timestamptz not null default now()
);
