create table accounting_books (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  franchisee_id uuid,
  branch_id uuid,
  name text not null,
  scope_type text not null default 'customer',
  currency text not null default 'ZAR',
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table accounts (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  account_code text not null,
  name text not null,
  account_type text not null check (account_type in ('asset', 'liability', 'equity', 'revenue', 'expense')),
  sub_type text,
  parent_id uuid,
  is_vat_account boolean not null default false,
  -- In the account's natural direction: debits less credits for assets and expenses, the reverse for the rest.
  balance numeric(14,2) not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (book_id, account_code)
);

create table tax_codes (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  code text not null,
  rate numeric not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (book_id, code)
);

create table fiscal_periods (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  name text not null,
  start_date date not null,
  end_date date not null,
  is_closed boolean not null default false,
  created_at timestamptz not null default now(),
  constraint fiscal_periods_in_order check (start_date <= end_date)
);

create table finance_classes (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  code text not null,
  name text not null,
  created_at timestamptz not null default now(),
  unique (book_id, code)
);

create table finance_projects (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  code text not null,
  name text not null,
  budget_amount numeric(14,2),
  status text not null default 'active',
  created_at timestamptz not null default now(),
  unique (book_id, code)
);

create table journal_entries (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  branch_id uuid,
  entry_number text,
  entry_date date not null default internal.day_of(now()),
  description text,
  reference text,
  is_posted boolean not null default true,
  source_module text,
  source_type text,
  -- Text, because settlements and day ends name their source by a reference instead of a row.
  source_id text,
  -- The entry that this one takes back. Each is reversed once.
  reverses_id uuid unique,
  created_by uuid,
  balances_applied boolean not null default false,
  created_at timestamptz not null default now()
);
-- Writers recognise "already posted" by this name. Every run of a recurring journal has the same source.
create unique index journal_entries_source_unique_posted on journal_entries (book_id, source_module, source_id)
  where is_posted and source_id is not null and source_module <> 'recurring';

create table journal_lines (
  id uuid primary key default gen_random_uuid(),
  journal_entry_id uuid not null,
  account_id uuid not null,
  debit numeric(14,2) not null default 0,
  credit numeric(14,2) not null default 0,
  description text,
  tax_code text,
  class_id uuid,
  project_id uuid,
  -- The line of a bank statement that says the same.
  bank_transaction_id uuid,
  created_at timestamptz not null default now(),
  constraint journal_lines_one_side check (debit >= 0 and credit >= 0 and (debit = 0 or credit = 0))
);
comment on column journal_lines.tax_code is 'A code of the book''s tax_codes, not an id';

-- What the books should hold and could not take. Without a reason: what is posted when the transaction ends.
create table internal.unposted_sources (
  source_module text not null,
  source_id text not null,
  reason text,
  noted_at timestamptz not null default now(),
  primary key (source_module, source_id)
);

create table recurring_journals (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  name text not null,
  description text,
  frequency text not null default 'monthly',
  next_run_date date not null,
  -- The day that a monthly one keeps through shorter months, from its first run on.
  day_of_month smallint,
  last_run_date date,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table recurring_journal_lines (
  id uuid primary key default gen_random_uuid(),
  recurring_journal_id uuid not null,
  account_id uuid not null,
  debit numeric(14,2) not null default 0,
  credit numeric(14,2) not null default 0,
  description text,
  created_at timestamptz not null default now()
);

create table bank_accounts (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  name text not null,
  bank_name text,
  account_number text,
  branch_code text,
  linked_gl_account_id uuid,
  -- What it held before the first line that was imported.
  opening_balance numeric(14,2) not null default 0,
  current_balance numeric(14,2) not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table bank_rules (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  name text not null,
  match_type text not null default 'contains',
  match_value text not null,
  gl_account_id uuid not null,
  priority integer not null default 100,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table bank_transactions (
  id uuid primary key default gen_random_uuid(),
  bank_account_id uuid not null,
  transaction_date date not null default internal.day_of(now()),
  description text,
  amount numeric(14,2) not null default 0,
  transaction_type text,
  reference text,
  imported_raw_text text,
  suggested_gl_account_id uuid,
  applied_rule_id uuid,
  is_reconciled boolean not null default false,
  matched_journal_entry_id uuid,
  created_at timestamptz not null default now()
);
comment on column bank_transactions.amount is 'Signed: money into the account is positive';

create table petty_cash_accounts (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  name text not null,
  float_amount numeric(14,2) not null default 0,
  current_balance numeric(14,2) not null default 0,
  linked_gl_account_id uuid,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table petty_cash_transactions (
  id uuid primary key default gen_random_uuid(),
  petty_cash_account_id uuid not null,
  transaction_date timestamptz not null default now(),
  description text,
  amount numeric(14,2) not null default 0,
  transaction_type text not null default 'expense',
  expense_account_id uuid,
  receipt_number text,
  vat_amount numeric(14,2) not null default 0,
  tax_code text,
  created_by uuid,
  created_at timestamptz not null default now()
);
comment on column petty_cash_transactions.amount is 'The type gives the direction; below zero it takes back an earlier one';

create table expense_claims (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  description text,
  expense_date date not null default internal.day_of(now()),
  amount numeric(14,2) not null,
  vat_amount numeric(14,2) default 0,
  tax_code text default 'STD',
  account_id uuid,
  supplier_id uuid,
  receipt_url text,
  status text not null default 'pending',
  journal_entry_id uuid,
  created_by uuid,
  created_at timestamptz not null default now(),
  constraint expense_claims_vat_within check (vat_amount between 0 and amount)
);
comment on column expense_claims.amount is 'With VAT';

create table fixed_assets (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  asset_code text,
  name text not null,
  description text,
  purchase_date date,
  purchase_cost numeric(14,2) not null default 0,
  residual_value numeric(14,2) not null default 0,
  useful_life_months integer not null default 60,
  depreciation_method text not null default 'straight_line',
  accumulated_depreciation numeric(14,2) not null default 0,
  is_disposed boolean not null default false,
  disposed_date date,
  disposed_amount numeric(14,2),
  created_at timestamptz not null default now()
);

create table depreciation_runs (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  period_end_date date not null,
  assets_count integer not null default 0,
  total_depreciation numeric(14,2) not null default 0,
  created_at timestamptz not null default now()
);

create table budgets (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  fiscal_period_id uuid not null,
  account_id uuid not null,
  amount numeric(14,2) not null default 0,
  created_at timestamptz not null default now(),
  unique (book_id, fiscal_period_id, account_id)
);

create table exchange_rates (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  rate_date date not null,
  from_currency text not null,
  to_currency text not null,
  rate numeric not null,
  source text not null default 'manual',
  created_at timestamptz not null default now(),
  unique (book_id, rate_date, from_currency, to_currency)
);

-- These numbers are not all those of the form's boxes: field_13 is the input tax, which stands in box 19 there.
create table vat_returns (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  period_start date not null,
  period_end date not null,
  status text not null default 'draft',
  field_1 numeric(14,2) not null default 0,
  field_1a numeric(14,2) not null default 0,
  field_2 numeric(14,2) not null default 0,
  field_3 numeric(14,2) not null default 0,
  field_4 numeric(14,2) not null default 0,
  field_5 numeric(14,2) not null default 0,
  field_6 numeric(14,2) not null default 0,
  field_13 numeric(14,2) not null default 0,
  field_14 numeric(14,2) not null default 0,
  field_15 numeric(14,2) not null default 0,
  field_20 numeric(14,2) not null default 0,
  created_by uuid,
  created_at timestamptz not null default now(),
  constraint vat_returns_in_order check (period_start <= period_end)
);

create table royalty_calculations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  store_id uuid,
  period_start date not null,
  period_end date not null,
  gross_sales numeric(14,2) not null default 0,
  royalty_amount numeric(14,2) not null default 0,
  status text,
  created_at timestamptz not null default now()
);
