create table sales (
  id uuid primary key default gen_random_uuid(),
  client_sale_id text,
  branch_id uuid,
  terminal_id uuid,
  user_id uuid,
  waiter_id uuid,
  cash_session_id uuid,
  shift_id uuid,
  order_number text,
  invoice_number text,
  order_type text,
  table_id uuid,
  table_number text,
  guest_count integer default 1,
  patron_id uuid,
  customer_name text,
  notes text,
  subtotal numeric(12, 2) not null default 0,
  tax_amount numeric(12, 2) not null default 0,
  discount_amount numeric(12, 2) not null default 0,
  discount_reason text,
  tip_amount numeric(12, 2) not null default 0,
  total_amount numeric(12, 2) not null default 0,
  loyalty_points_earned numeric not null default 0,
  loyalty_points_redeemed numeric not null default 0,
  loyalty_discount_amount numeric(12, 2) not null default 0,
  payment_method text,
  payment_status text not null default 'pending',
  status text generated always as (payment_status) stored,
  order_status text not null default 'completed',
  trading_date date,
  effective_trading_date date,
  is_historical_capture boolean not null default false,
  hdc_session_id uuid,
  hdc_activated_by uuid,
  hdc_reason text,
  offline_sync_status text,
  offline_synced_at timestamptz,
  is_sandbox boolean not null default false,
  is_historical boolean not null default false,
  legacy_id text,
  legacy_source text,
  import_batch_id uuid,
  created_at timestamptz not null default now(),
  sale_date timestamptz generated always as (created_at) stored,
  updated_at timestamptz not null default now()
);
-- Tills look for this name in the reply: it means that the sale has arrived before.
create unique index idx_sales_client_sale_id_unique on sales (client_sale_id);
comment on column sales.branch_id is 'Null only for imported sales without a branch.';
comment on column sales.patron_id is 'A row of patrons or, for a sale on account, of fin_customers: so there is no key.';
comment on column sales.hdc_session_id is 'Server or device id of the capture session: so there is no key.';
comment on column sales.subtotal is 'Without VAT.';
comment on column sales.total_amount is 'With VAT and without the tip taken at payment.';
comment on column sales.trading_date is 'Set on insert; closing the day moves sales rung after midnight or after the last closure to the day they were counted in.';
comment on column sales.effective_trading_date is 'Only for sales captured later for a past day: the day they belong to.';
comment on column sales.offline_sync_status is '"discarded" for a sale that was given up on its device: voided, but what was paid for it stayed in the drawer.';
comment on column sales.is_historical is 'Imported history: moves no stock, posts nothing and earns no points.';

create table sale_items (
  id uuid primary key default gen_random_uuid(),
  sale_id uuid not null,
  product_id uuid,
  combo_id uuid,
  product_name text,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  discount_amount numeric(12, 2),
  subtotal numeric(12, 2) not null default 0,
  total_price numeric(12, 2) generated always as (subtotal) stored,
  is_historical boolean not null default false,
  -- What the line has brought and cost when its sale was completed: the VAT type, the price and the recipe of a product may
  -- change afterwards.
  net_amount numeric(12, 2),
  vat_amount numeric(12, 2),
  vat_code text,
  cost_amount numeric(12, 2),
  cart_line jsonb,
  -- The clock, not the transaction's start: a tab shows its lines in the order in which they were written.
  created_at timestamptz not null default clock_timestamp()
);
comment on column sale_items.cart_line is 'Of an open order: the line as the till had it, with all that these columns have no place for. Written by internal.write_order_lines alone.';
comment on column sale_items.vat_code is 'A code of the books: STD, ZER or EXM. Null where no VAT was charged, because the seller charges none.';
comment on column sale_items.quantity is 'In single units, also when a pack was sold; unit_price is that of one unit.';
comment on column sale_items.combo_id is 'The combo''s own line has no product; the products chosen for it follow as lines at price 0.';

create table sale_modifiers (
  id uuid primary key default gen_random_uuid(),
  sale_item_id uuid not null,
  modifier_item_id uuid,
  name text,
  price_adjustment numeric(12, 2) not null default 0,
  quantity numeric not null default 1,
  created_at timestamptz not null default now()
);

create table order_discounts (
  id uuid primary key default gen_random_uuid(),
  sale_id uuid not null,
  discount_type text,
  discount_value numeric(12, 2) not null default 0,
  reason text,
  applied_by uuid,
  created_at timestamptz not null default now()
);

create table pos_payments (
  id uuid primary key default gen_random_uuid(),
  sale_id uuid not null,
  client_leg_id text,
  payment_method text,
  amount numeric(12, 2) not null,
  tendered numeric(12, 2),
  tip_amount numeric(12, 2),
  is_sandbox boolean not null default false,
  created_at timestamptz not null default now(),
  unique (sale_id, client_leg_id)
);
comment on column pos_payments.amount is 'Without the tip. Split payments have one row for each tender.';

create table held_orders (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  terminal_id uuid,
  table_id uuid,
  customer_name text,
  order_type text,
  cart_data jsonb,
  source text,
  voucher_code text,
  voucher_expires_at timestamptz,
  status text not null default 'held',
  held_by uuid,
  held_at timestamptz not null default now(),
  recalled_at timestamptz,
  sale_id uuid,
  created_at timestamptz not null default now()
);
comment on column held_orders.sale_id is 'As which it was paid. Without a line two tills may take it, and the guest is billed twice.';

create table refunds (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  refund_number text,
  original_sale_id uuid,
  total_amount numeric(12, 2) not null default 0,
  payment_method text,
  reason text,
  notes text,
  status text not null default 'processed',
  refunded_by uuid,
  approved_by uuid,
  approval_request_id uuid,
  paid_sale_id uuid,
  created_at timestamptz not null default now()
);
comment on column refunds.total_amount is 'What was given back, as a positive amount.';
comment on column refunds.paid_sale_id is 'The sale below zero that paid it out. Null while the customer has got nothing.';

create table refund_lines (
  id uuid primary key default gen_random_uuid(),
  refund_id uuid not null,
  sale_item_id uuid,
  product_id uuid,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  line_total numeric(12, 2) not null default 0,
  created_at timestamptz not null default now()
);

create table refund_vouchers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  voucher_code text not null,
  original_amount numeric(12, 2) not null,
  remaining_balance numeric(12, 2) not null check (remaining_balance >= 0),
  status text not null default 'active',
  parent_voucher_id uuid,
  issued_by uuid,
  redeemed_by uuid,
  redeemed_at timestamptz,
  -- As the printed slip says.
  expires_at timestamptz default now() + interval '90 days',
  created_at timestamptz not null default now(),
  unique (tenant_id, voucher_code)
);

create table voucher_redemptions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  voucher_id uuid,
  refund_voucher_id uuid,
  patron_id uuid,
  sale_id uuid,
  discount_amount numeric(12, 2) not null default 0,
  redeemed_by uuid,
  redeemed_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);
comment on column voucher_redemptions.voucher_id is 'Tills send the id of a refund voucher here too; it is moved to refund_voucher_id.';

create table voids (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  sale_id uuid,
  void_type text,
  reason text,
  status text,
  voided_by uuid,
  approved_by uuid,
  approval_request_id uuid,
  created_at timestamptz not null default now()
);

create table branch_payment_methods (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  payment_method text not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (branch_id, payment_method)
);

create table yoco_config (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
create unique index yoco_config_active_key on yoco_config (tenant_id) where is_active;

create table zapper_config (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
create unique index zapper_config_active_key on zapper_config (tenant_id) where is_active;

-- The last number given out under each name.
create table internal.number_counters (
  name text primary key,
  last_number bigint not null
);
