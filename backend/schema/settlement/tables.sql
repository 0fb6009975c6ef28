-- What members have paid at stores with money that head office holds for them, or that it took in the app. Rows are only ever
-- added, and dated when they became known here: a sale that comes late, or money that goes back, belongs to the period that
-- is still open, and what a store was paid for stays as it was.
create table internal.app_redemptions (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  kind text not null check (kind in ('wallet', 'app_order')),
  -- The sale that was paid by wallet, the redemption of a voucher, or the order.
  source_id uuid not null,
  patron_id uuid,
  reference text,
  -- Below 0 it went back.
  amount numeric(12, 2) not null,
  occurred_at timestamptz not null default now()
);

create table internal.settlement_settings (
  customer_id uuid primary key,
  fee_percent numeric(5, 2) not null default 0 check (fee_percent between 0 and 100),
  fee_fixed numeric(12, 2) not null default 0 check (fee_fixed >= 0),
  auto_email_enabled boolean not null default false,
  email_schedule text not null default 'weekly_and_monthly'
    check (email_schedule in ('weekly', 'monthly', 'weekly_and_monthly', 'off')),
  extra_recipient text not null default '',
  -- Statements that were due before somebody asked for them aren't sent.
  emails_since timestamptz not null default now()
);

-- Which statements went out by themselves, each once.
create table internal.settlement_statements (
  customer_id uuid not null,
  kind text not null check (kind in ('weekly', 'monthly')),
  period_from date not null,
  -- A store, or the company for the copy that tells of all of them.
  recipient_id uuid not null,
  error text,
  created_at timestamptz not null default now(),
  primary key (customer_id, kind, period_from, recipient_id)
);
