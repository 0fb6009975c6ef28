-- The clients (debtors) of a tenant. tenant_id and customer_id both hold the tenant: screens filter on either.
create table fin_customers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  customer_id uuid not null,
  branch_id uuid,
  book_id uuid,
  client_code text,
  name text not null,
  display_name text,
  first_name text,
  last_name text,
  client_type text default 'cash',
  email text,
  phone text,
  address text,
  vat_number text,
  registration_number text,
  payment_terms_days integer default 30,
  credit_limit numeric(14,2) default 0,
  credit_status text default 'open',
  is_on_hold boolean not null default false,
  hold_reason text,
  price_level_id uuid,
  notes text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table quotes (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  client_id uuid,
  quote_number text,
  status text not null default 'draft',
  customer_name text not null,
  customer_email text,
  customer_phone text,
  valid_until date,
  subtotal numeric(14,2) not null default 0,
  vat_amount numeric(14,2) not null default 0,
  total_amount numeric(14,2) not null default 0,
  notes text,
  converted_sale_id uuid,
  created_by uuid,
  -- In the back office. A till that sells the goods accepts the quote without anybody's word.
  accepted_by uuid,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text,
  created_at timestamptz not null default now()
);

-- Unit prices keep all their decimals in every document: one without VAT is rarely a whole number of cents.
create table quote_items (
  id uuid primary key default gen_random_uuid(),
  quote_id uuid not null,
  line_no integer,
  product_id uuid,
  description text,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  discount_percent numeric not null default 0,
  vat_rate numeric,
  vat_amount numeric(14,2),
  subtotal numeric(14,2),
  line_total_excl numeric(14,2),
  priced_by uuid,
  created_at timestamptz not null default now()
);

create table sales_orders (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  book_id uuid,
  client_id uuid,
  quote_id uuid,
  order_number text,
  order_date date not null default internal.day_of(now()),
  required_date date,
  client_reference text,
  status text not null default 'draft',
  subtotal_excl numeric(14,2) not null default 0,
  vat_amount numeric(14,2) not null default 0,
  total_incl numeric(14,2) not null default 0,
  notes text,
  is_sandbox boolean not null default false,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text,
  created_at timestamptz not null default now()
);

create table sales_order_lines (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  sales_order_id uuid not null,
  line_no integer,
  product_id uuid,
  description text,
  unit_price_excl numeric not null default 0,
  discount_percent numeric not null default 0,
  vat_rate numeric,
  vat_amount numeric(14,2),
  line_total_excl numeric(14,2),
  quantity_ordered numeric not null default 0,
  quantity_allocated numeric not null default 0,
  quantity_picked numeric not null default 0,
  quantity_delivered numeric not null default 0,
  quantity_invoiced numeric not null default 0,
  quantity_cancelled numeric not null default 0,
  created_at timestamptz not null default now()
);

create table stock_allocations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  product_id uuid not null,
  unit_id uuid,
  quantity numeric not null default 1,
  source_type text not null default 'sales_order',
  source_id uuid,
  source_line_id uuid,
  is_sandbox boolean not null default false,
  released boolean not null default false,
  released_at timestamptz,
  release_reason text,
  created_at timestamptz not null default now()
);

create table picking_slips (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  sales_order_id uuid not null,
  slip_number text,
  status text not null default 'open',
  is_sandbox boolean not null default false,
  created_by uuid,
  picked_at timestamptz,
  picked_by uuid,
  cancelled_at timestamptz,
  cancelled_by uuid,
  cancel_reason text,
  created_at timestamptz not null default now()
);

create table picking_slip_lines (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  picking_slip_id uuid not null,
  sales_order_line_id uuid,
  line_no integer,
  product_id uuid,
  description text,
  qty_to_pick numeric not null default 0,
  qty_picked numeric not null default 0,
  picked_by uuid,
  picked_at timestamptz,
  is_sandbox boolean not null default false,
  created_at timestamptz not null default now()
);

create table picking_slip_line_units (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  picking_slip_id uuid not null,
  picking_slip_line_id uuid not null,
  unit_id uuid not null,
  quantity numeric not null default 1,
  is_sandbox boolean not null default false,
  created_at timestamptz not null default now()
);

create table delivery_notes (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  note_number text,
  customer_name text not null,
  delivery_address text,
  notes text,
  status text not null default 'created',
  recipient_name text,
  signature_data text,
  created_by uuid,
  dispatched_at timestamptz,
  delivered_at timestamptz,
  delivered_by uuid,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text,
  created_at timestamptz not null default now()
);

create table delivery_note_items (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  delivery_note_id uuid not null,
  sales_order_line_id uuid,
  line_no integer,
  product_id uuid,
  description text,
  quantity numeric not null default 0,
  quantity_ordered numeric,
  quantity_picked numeric,
  unit_price_excl numeric,
  vat_rate numeric,
  line_total_excl numeric(14,2),
  picked_by uuid,
  picked_at timestamptz,
  created_at timestamptz not null default now()
);

create table sales_invoices (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  branch_id uuid,
  customer_id uuid,
  invoice_number text,
  invoice_date date not null default internal.day_of(now()),
  due_date date,
  delivery_date date,
  delivery_address text,
  client_reference text,
  notes text,
  status text not null default 'issued',
  subtotal numeric(14,2) not null default 0,
  vat_amount numeric(14,2) not null default 0,
  total_amount numeric(14,2) not null default 0,
  amount_paid numeric(14,2) not null default 0,
  created_by uuid,
  client_sale_id text unique,
  paper jsonb,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text,
  created_at timestamptz not null default now()
);
comment on column sales_invoices.client_sale_id is 'The sale of a till that the client took on account. It has moved the goods and written the journal';
comment on column sales_invoices.paper is 'All that was printed on it when it was issued: a client who moves changes no invoice that he has';
comment on column sales_invoices.amount_paid is 'What payments and posted credit notes have settled of it';
comment on column sales_invoices.customer_id is 'The finance client (fin_customers), not the tenant: the book names the tenant';

create table sales_invoice_lines (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  invoice_id uuid not null,
  sales_order_line_id uuid,
  delivery_note_item_id uuid,
  line_no integer,
  product_id uuid,
  description text,
  quantity numeric not null default 1,
  unit_price_excl numeric not null default 0,
  discount_percent numeric not null default 0,
  vat_rate numeric,
  vat_amount numeric(14,2),
  line_total_excl numeric(14,2),
  created_at timestamptz not null default now()
);

create table payments_received (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  customer_id uuid not null,
  invoice_id uuid,
  amount numeric(14,2) not null,
  method text,
  reference text,
  payment_date date not null default internal.day_of(now()),
  created_by uuid,
  created_at timestamptz not null default now()
);
comment on column payments_received.customer_id is 'The finance client (fin_customers), not the tenant: the book names the tenant';

create table payment_allocations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  payment_id uuid not null,
  invoice_id uuid not null,
  amount numeric(14,2) not null,
  created_at timestamptz not null default now()
);

-- A credit note counts once it is posted, and has its number from then on.
create table credit_notes (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  branch_id uuid,
  customer_id uuid,
  original_invoice_id uuid,
  credit_note_number text,
  credit_date date not null default internal.day_of(now()),
  status text not null default 'draft',
  amount numeric(14,2) not null default 0,
  vat_amount numeric(14,2) not null default 0,
  notes text,
  goods_came_back boolean not null default false,
  journal_entry_id uuid,
  created_by uuid,
  voided_at timestamptz,
  voided_by uuid,
  void_reason text,
  created_at timestamptz not null default now()
);
comment on column credit_notes.customer_id is 'The finance client (fin_customers), not the tenant: the book names the tenant';
comment on column credit_notes.amount is 'With VAT';

create table credit_note_items (
  id uuid primary key default gen_random_uuid(),
  credit_note_id uuid not null,
  line_no integer,
  product_id uuid,
  description text,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  vat_rate numeric,
  vat_amount numeric(14,2),
  subtotal numeric(14,2),
  line_total_excl numeric(14,2),
  created_at timestamptz not null default now()
);

create table client_statements (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  debtor_id uuid not null,
  statement_date date not null default internal.day_of(now()),
  opening_balance numeric(14,2) not null default 0,
  total_invoiced numeric(14,2) not null default 0,
  total_paid numeric(14,2) not null default 0,
  closing_balance numeric(14,2) not null default 0,
  line_items jsonb not null default '[]',
  emailed_at timestamptz,
  created_at timestamptz not null default now()
);

create table purchase_invoices (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  supplier_id uuid,
  invoice_number text,
  invoice_date date not null default internal.day_of(now()),
  total_cost numeric(14,2) not null default 0,
  vat_amount numeric(14,2) not null default 0,
  tax_code text,
  shipping_cost numeric(14,2) not null default 0,
  amount_paid numeric(14,2) not null default 0,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table creditor_payments (
  id uuid primary key default gen_random_uuid(),
  book_id uuid not null,
  supplier_id uuid not null,
  amount numeric(14,2) not null,
  method text,
  reference text,
  payment_date date not null default internal.day_of(now()),
  created_by uuid,
  created_at timestamptz not null default now()
);

-- The serial units and batches picked on the lines of any sales document.
create table document_line_units (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  doc_type text not null,
  doc_id uuid not null,
  doc_line_id uuid not null,
  unit_id uuid,
  batch_id uuid,
  quantity numeric not null default 1,
  is_sandbox boolean not null default false,
  created_at timestamptz not null default now(),
  check (num_nonnulls(unit_id, batch_id) = 1)
);

create table document_layouts (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  doc_type text not null,
  name text,
  is_default boolean not null default false,
  seller_identifier_types text[] not null default '{}',
  buyer_identifier_types text[] not null default '{}',
  bank_account_id uuid,
  logo_url text,
  accent_colour text default '#2a78d6',
  header_note text,
  footer_note text,
  terms_text text,
  show_banking boolean not null default true,
  show_unit_serials boolean not null default true,
  show_batch_expiry boolean not null default true,
  vat_mode text default 'exclusive',
  created_at timestamptz not null default now()
);

create table sales_reps (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  code text not null,
  commission_rate numeric not null default 0,
  commission_type text not null default 'percentage',
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
