-- The creditors of a book, also under the name "suppliers".
create table fin_suppliers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  book_id uuid,
  name text not null,
  is_active boolean not null default true,
  first_name text,
  last_name text,
  contact_person text,
  contact_info text,
  email text,
  phone text,
  website text,
  address text,
  address_line2 text,
  city text,
  state text,
  country text,
  postal_code text,
  vat_number text,
  account_number text,
  payment_terms text default '30 days',
  notes text,
  created_at timestamptz not null default now()
);

-- A product has a row where the branch keeps stock of it. Quantities may fall below zero: a till sells what
-- lies on the counter, whatever was counted.
create table branch_stock (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  product_id uuid not null,
  quantity numeric not null default 0,
  min_quantity numeric default 0,
  max_quantity numeric,
  last_restocked_at timestamptz,
  -- What one of them has cost, without VAT. Null until a cost is known. Only internal.change_on_hand writes it.
  average_cost numeric,
  -- The moment of the last posted count: what had moved by then is in it.
  counted_at timestamptz,
  created_at timestamptz not null default now(),
  unique (branch_id, product_id)
);

-- Every change of a quantity on hand. balance_after is null where the branch kept no stock of the product:
-- the movement is on record and never touched a quantity.
create table stock_movements (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  product_id uuid not null,
  movement_type text not null,
  quantity numeric not null,
  balance_after numeric,
  unit_cost numeric,
  -- What the goods that were on the shelf already, or were missing there, turned out to have cost more.
  revalued numeric not null default 0,
  reference_type text,
  reference_id uuid,
  notes text,
  created_by uuid,
  is_sandbox boolean not null default false,
  -- Until the books have it. Sales post their goods themselves.
  awaits_posting boolean not null default false,
  -- When the goods moved. The news of it may come later, from a till without a line.
  moved_at timestamptz not null default clock_timestamp(),
  -- The clock, not the transaction's start: the record card adds movements up in the order they happened.
  created_at timestamptz not null default clock_timestamp()
);

create table stock_adjustments (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  product_id uuid not null,
  quantity_change numeric not null default 0,
  adjustment_type text,
  reason_code text,
  notes text,
  adjusted_by uuid,
  -- Of goods with serial numbers: which of them.
  unit_ids uuid[],
  created_at timestamptz not null default now()
);

create table stock_issues (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  issue_number text,
  issue_type text,
  status text not null default 'draft' check (status in ('draft', 'issued')),
  notes text,
  issued_by uuid,
  created_at timestamptz not null default now()
);

create table stock_issue_items (
  id uuid primary key default gen_random_uuid(),
  stock_issue_id uuid not null,
  product_id uuid not null,
  quantity numeric,
  unit_cost numeric,
  reason text,
  created_at timestamptz not null default now()
);

create table purchase_orders (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  supplier_id uuid,
  po_number text,
  order_date date default (now() at time zone interval '2 hours')::date,
  expected_delivery_date date,
  status text not null default 'draft',
  total_amount numeric(12,2),
  total_vat numeric(12,2),
  notes text,
  created_by uuid,
  approved_by uuid,
  approved_at timestamptz,
  voided_by uuid,
  voided_at timestamptz,
  void_reason text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table purchase_order_items (
  id uuid primary key default gen_random_uuid(),
  purchase_order_id uuid not null,
  product_id uuid,
  description text not null,
  quantity numeric,
  unit_cost numeric,
  vat_amount numeric(12,2),
  subtotal numeric,
  quantity_received numeric,
  backorder_closed_at timestamptz,
  backorder_closed_by uuid,
  backorder_close_reason text,
  created_at timestamptz not null default now()
);

create table purchase_order_suggestions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  product_id uuid not null,
  supplier_id uuid,
  current_stock numeric,
  min_level numeric,
  avg_daily_sales numeric,
  suggested_qty numeric,
  reason text,
  status text not null default 'pending',
  created_at timestamptz not null default now()
);

create table reorder_levels (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  product_id uuid not null,
  min_level numeric default 0,
  max_level numeric default 0,
  reorder_qty numeric,
  lead_days numeric default 1,
  auto_po boolean not null default false,
  created_at timestamptz not null default now(),
  unique (branch_id, product_id)
);

create table grv_headers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  supplier_id uuid,
  purchase_order_id uuid,
  purchase_invoice_id uuid,
  grv_number text,
  supplier_invoice_number text,
  received_date timestamptz,
  received_by uuid,
  status text not null default 'draft' check (status in ('draft', 'received', 'posted', 'cancelled')),
  freight_amount numeric(12,2) default 0,
  notes text,
  voided_by uuid,
  voided_at timestamptz,
  void_reason text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- Quantities and unit costs are those of one stock unit, whatever pack the supplier delivers.
create table grv_lines (
  id uuid primary key default gen_random_uuid(),
  grv_id uuid not null,
  product_id uuid,
  product_name text,
  quantity_ordered numeric default 0,
  quantity_received numeric default 0,
  free_qty numeric default 0,
  backorder_qty numeric default 0,
  unit_cost numeric default 0,
  discount_percent numeric default 0,
  trade_disc numeric(12,2) default 0,
  rebate_disc numeric(12,2) default 0,
  other_disc numeric(12,2) default 0,
  vat_rate numeric default 15,
  tax_code text default 'Standard',
  batch_id uuid,
  -- How much the pack holds in which somebody said that he bought it: 1 for single ones.
  pack_quantity numeric,
  expiry_date date,
  notes text,
  sort_order integer default 0,
  created_at timestamptz not null default now()
);

create table grv_line_units (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  grv_line_id uuid not null,
  unit_id uuid not null,
  created_at timestamptz not null default now(),
  unique (grv_line_id, unit_id)
);

create table transfer_headers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  from_branch_id uuid not null,
  to_branch_id uuid not null,
  transfer_number text,
  status text not null default 'draft' check (status in ('draft', 'in_transit', 'received', 'cancelled')),
  notes text,
  dispatched_at timestamptz,
  received_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (from_branch_id <> to_branch_id)
);

create table transfer_lines (
  id uuid primary key default gen_random_uuid(),
  transfer_id uuid not null,
  product_id uuid not null,
  quantity_sent numeric,
  quantity_received numeric,
  created_at timestamptz not null default now()
);

-- A dispatch note without lines; it moves no stock.
create table commissary_transfer_headers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  commissary_branch_id uuid,
  destination_branch_id uuid,
  transfer_number text,
  status text not null default 'draft',
  notes text,
  dispatched_at timestamptz,
  received_at timestamptz,
  created_at timestamptz not null default now()
);

create table stock_locations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  name text not null,
  code text,
  kind text,
  is_default_sales boolean not null default false,
  is_default_grv boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table stock_location_inventory (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  location_id uuid not null,
  product_id uuid not null,
  qty_on_hand numeric not null default 0,
  min_level numeric,
  par_level numeric,
  max_level numeric,
  created_at timestamptz not null default now(),
  unique (location_id, product_id)
);

create table stock_location_transfers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  reference text,
  from_location_id uuid not null,
  to_location_id uuid not null,
  status text not null default 'draft',
  sent_at timestamptz,
  created_at timestamptz not null default now()
);

create table stock_location_transfer_lines (
  id uuid primary key default gen_random_uuid(),
  transfer_id uuid not null,
  product_id uuid not null,
  qty_sent numeric not null,
  created_at timestamptz not null default now()
);

create table stock_points (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null,
  name text,
  location_type text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table stocktakes (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  stocktake_number text,
  status text not null default 'in_progress' check (
    status in ('in_progress', 'draft', 'counting', 'review', 'completed', 'posted', 'cancelled')
  ),
  scope_type text,
  scope_details jsonb,
  notes text,
  started_at timestamptz not null default now(),
  stocktake_date date generated always as ((started_at at time zone interval '2 hours')::date) stored,
  completed_at timestamptz,
  posted_at timestamptz,
  total_variance_value numeric(12,2),
  capture_photos jsonb default '[]',
  counted_by uuid,
  approved_by uuid,
  created_at timestamptz not null default now()
);

create table stocktake_items (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid,
  stocktake_id uuid not null,
  product_id uuid not null,
  system_qty numeric,
  counted_qty numeric,
  variance_qty numeric,
  cost_price numeric default 0,
  variance_value numeric,
  notes text,
  counted_by uuid,
  -- A count is true for this moment alone, and so is the system's quantity beside it.
  counted_at timestamptz,
  created_at timestamptz not null default now(),
  unique (stocktake_id, product_id)
);

create table stocktake_events (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid,
  stocktake_id uuid not null,
  item_id uuid,
  event_type text,
  actor_id uuid,
  details jsonb,
  created_at timestamptz not null default now()
);

-- The address that holds the token is shown once; only its hash is kept.
create table stocktake_count_links (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  stocktake_id uuid not null,
  token_hash text not null unique,
  pin text,
  recipient_name text not null,
  recipient_contact text,
  channel text default 'link',
  expires_at timestamptz not null default now() + interval '48 hours',
  revoked_at timestamptz,
  last_used_at timestamptz,
  sms_sends integer not null default 0,
  wrong_pins integer not null default 0,
  is_sandbox boolean not null default false,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table stock_import_logs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  file_name text,
  total_rows integer,
  success_count integer,
  error_count integer,
  errors jsonb,
  imported_by uuid,
  created_at timestamptz not null default now()
);

create table production_batches (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  product_id uuid not null,
  batch_number text,
  production_date date default ((now() at time zone interval '2 hours')::date),
  status text not null default 'in_progress',
  quantity_produced numeric,
  unit text,
  expected_yield numeric,
  actual_yield numeric,
  yield_variance_pct numeric,
  cost_per_unit numeric,
  total_ingredient_cost numeric,
  expiry_date date,
  notes text,
  produced_by uuid,
  created_at timestamptz not null default now()
);

create table production_batch_ingredients (
  id uuid primary key default gen_random_uuid(),
  batch_id uuid not null,
  product_id uuid not null,
  expected_qty numeric,
  actual_qty numeric,
  unit text,
  unit_cost numeric,
  variance_pct numeric generated always as (
    case when coalesce(expected_qty, 0) = 0 then 0 else (actual_qty - expected_qty) / expected_qty * 100 end
  ) stored,
  notes text,
  created_at timestamptz not null default now()
);

create table prep_sheets (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  sheet_type text,
  created_at timestamptz not null default now()
);

create table prep_sheet_items (
  id uuid primary key default gen_random_uuid(),
  prep_sheet_id uuid not null,
  product_id uuid not null,
  opening_qty numeric,
  prepared_qty numeric,
  issued_qty numeric,
  wasted_qty numeric,
  closing_qty numeric,
  unit_cost numeric,
  created_at timestamptz not null default now(),
  -- What kitchens note beside the quantities; nothing is worked out from it.
  group_code text,
  is_pcon boolean,
  is_bstk boolean,
  usage_factor numeric,
  hourly_estimate numeric
);
