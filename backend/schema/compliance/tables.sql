create table client_addresses (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  client_id uuid not null,
  address_type text default 'billing',
  line1 text,
  line2 text,
  city text,
  province text,
  postal_code text,
  country text default 'ZA',
  is_default boolean not null default false,
  delivery_instructions text,
  created_at timestamptz not null default now()
);

create table client_contacts (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  client_id uuid not null,
  full_name text not null,
  role text,
  email text,
  phone text,
  is_primary boolean not null default false,
  created_at timestamptz not null default now()
);

create table client_documents (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  client_id uuid not null,
  document_type text,
  document_name text,
  mime_type text,
  size_bytes integer,
  checksum_sha256 text,
  issued_on date,
  expires_on date,
  lawful_basis text,
  storage_provider text,
  storage_region text,
  storage_path text,
  uploaded_at timestamptz,
  created_at timestamptz not null default now()
);

create table client_notes (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  client_id uuid not null,
  body text not null,
  note_type text default 'general',
  created_at timestamptz not null default now()
);

-- party_id is a company, a branch or a client, as party_type says.
create table party_identifiers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  party_type text not null,
  party_id uuid not null,
  identifier_type text not null,
  identifier_value text not null,
  document_label text,
  issuing_authority text,
  issued_at date,
  expires_at date,
  is_verified boolean not null default false,
  print_on_documents boolean not null default false,
  print_order integer default 0,
  notes text,
  created_at timestamptz not null default now()
);

create table stock_batches (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  product_id uuid not null,
  batch_number text not null,
  expiry_date date,
  received_at timestamptz,
  quantity_received numeric,
  quantity_remaining numeric,
  cost_per_unit numeric,
  supplier_id uuid,
  grv_line_id uuid,
  status text not null default 'active',
  created_at timestamptz not null default now()
);

-- client_id is a member when the till sold the unit and a finance client otherwise; sale_id likewise is a
-- till sale or an invoice.
create table stock_units (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  product_id uuid not null,
  unit_number text,
  serial_number text,
  status text not null default 'in_stock',
  condition text,
  cost numeric,
  received_at timestamptz,
  supplier_id uuid,
  grv_line_id uuid,
  batch_id uuid,
  current_location_id uuid,
  sales_order_line_id uuid,
  sold_at timestamptz,
  sale_id uuid,
  client_id uuid,
  warranty_starts_at date,
  warranty_expires_at date,
  notes text,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table stock_unit_identifiers (
  id uuid primary key default gen_random_uuid(),
  unit_id uuid not null,
  identifier_type text,
  identifier_value text,
  is_primary boolean not null default false,
  created_at timestamptz not null default now()
);

create table stock_unit_events (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  unit_id uuid not null,
  event_type text,
  previous_status text,
  new_status text,
  source_type text,
  source_id uuid,
  source_line_id uuid,
  to_branch_id uuid,
  actor_id uuid,
  notes text,
  is_sandbox boolean not null default false,
  -- The clock, not the transaction's start: what happens to a unit in one transaction stays in its order.
  occurred_at timestamptz not null default clock_timestamp(),
  created_at timestamptz not null default now()
);

-- One row for the whole company (without a branch) and one for each branch that differs.
create table fc_dealer_settings (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  is_active boolean not null default false,
  dealer_licence_no text,
  dealer_licence_issued_at date,
  dealer_licence_expires_at date,
  licensed_premises_address text,
  holds_gunsmith_licence boolean not null default false,
  gunsmith_licence_no text,
  holds_s20_business_licence boolean not null default false,
  s20_licence_no text,
  is_accredited_range boolean not null default false,
  range_accreditation_no text,
  dfo_office_name text,
  dfo_contact text,
  cfr_return_mode text default 'weekly_exempt',
  cfr_return_email text,
  ammo_per_transaction_cap integer default 200,
  retention_years integer default 10,
  created_at timestamptz not null default now(),
  unique nulls not distinct (tenant_id, branch_id)
);

create table fc_register_entries (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  register_type text not null
    check (register_type in ('stock_firearms', 'stock_ammunition', 'safe_custody', 'personnel', 'parts')),
  entry_seq integer,
  page_no integer,
  entry_date date not null,
  -- When it happened, of what was learnt after that day's month was certified or its week returned.
  happened_on date,
  direction text check (direction in ('debit', 'credit')),
  make text,
  model text,
  calibre text,
  stock_number text,
  serial_numbers text[],
  ammo_calibre text,
  ammo_make text,
  ammo_quantity numeric,
  party_full_names text,
  party_surname text,
  party_id_number text,
  party_registration_no text,
  recorded_by_name text,
  signature_mode text default 'wet_ink',
  supersedes_entry_id uuid,
  correction_reason text,
  -- The event of a serial unit, or the stock movement of ammunition.
  source_event_id uuid,
  -- Who was signed in; recorded_by_name is what he has typed. No key: the row's hash holds it for ever.
  created_by uuid,
  prev_hash text,
  row_hash text,
  created_at timestamptz not null default now(),
  unique (tenant_id, branch_id, register_type, entry_seq),
  -- A movement enters a register once, however often the entries are generated.
  unique (source_event_id, branch_id, register_type)
);

create table fc_certification_packs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  register_type text not null,
  period_start date not null,
  period_end date not null,
  first_entry_seq integer,
  last_entry_seq integer,
  -- Printed on the paper that the officer signs: it proves all rows up to the last one.
  last_row_hash text,
  page_count integer,
  status text default 'generated',
  created_at timestamptz not null default now(),
  unique (tenant_id, branch_id, register_type, period_start)
);

create table fc_cfr_returns (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  return_type text,
  period_start date,
  period_end date,
  is_nil boolean,
  entry_count integer,
  submitted_at timestamptz,
  submitted_to text,
  submission_method text,
  acknowledgement_ref text,
  acknowledged_at timestamptz,
  created_at timestamptz not null default now()
);
