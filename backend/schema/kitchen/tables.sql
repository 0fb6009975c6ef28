create table kitchen_stations (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  name text not null,
  station_type text not null default 'hot',
  is_active boolean not null default true,
  display_order integer not null default 0,
  workflow_order integer,
  kds_access_token text,
  kds_token_hash text,
  kds_token_created_at timestamptz,
  kds_token_expires_at timestamptz,
  created_at timestamptz not null default now()
);
comment on column kitchen_stations.workflow_order is 'Place in the hand-over chain; null for stations where dishes begin. Without a station 1 they are done there.';
comment on column kitchen_stations.kds_access_token is 'Whoever has it can open the station''s screen: for managers only.';

create table order_items (
  id uuid primary key default gen_random_uuid(),
  sale_id uuid not null,
  product_id uuid,
  kitchen_station_id uuid,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  subtotal numeric(12, 2) not null default 0,
  notes text,
  status text not null default 'pending',
  prepared_at timestamptz,
  prepared_by uuid,
  order_line uuid,
  is_taken_off boolean not null default false,
  is_sandbox boolean not null default false,
  created_at timestamptz not null default now()
);
comment on table order_items is 'What the kitchen makes for a sale. Changes are followed live by every kitchen screen.';
comment on column order_items.kitchen_station_id is 'Null shows the line on every station.';
comment on column order_items.order_line is 'The line of the open order that it was sent from. Payment gives the order new lines, so there is no key.';
comment on column order_items.is_taken_off is 'Nobody pays for it any more. What nobody had begun is cancelled with it.';

create table kitchen_events (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  created_at timestamptz not null default now()
);

create table branch_printers (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  name text not null,
  printer_type text,
  assigned_station_id uuid,
  assigned_terminal_id uuid,
  connection_type text,
  ip_address text,
  port integer,
  model text,
  qz_printer_name text,
  usb_vendor_id text,
  client_kind text,
  receipt_copies integer not null default 1,
  is_active boolean not null default true,
  status text,
  last_heartbeat timestamptz,
  created_at timestamptz not null default now()
);
comment on column branch_printers.assigned_station_id is 'Null for the kitchen printer of stations without one.';
comment on column branch_printers.assigned_terminal_id is 'Null serves every terminal of the branch.';
comment on column branch_printers.last_heartbeat is 'The last successful print.';

create table print_jobs (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  printer_id uuid,
  job_type text,
  payload jsonb,
  status text not null default 'queued',
  attempts integer not null default 0,
  max_attempts integer not null default 3,
  error_message text,
  next_attempt_at timestamptz not null default now(),
  claimed_by uuid,
  claimed_until timestamptz,
  may_be_copy boolean not null default false,
  order_number text,
  created_at timestamptz not null default now()
);
comment on column print_jobs.order_number is 'As people call the order when its slip does not print.';
comment on column print_jobs.created_at is 'When it was ordered, which is earlier than the row where a till had no line.';
comment on column print_jobs.claimed_by is 'The page that printed it last, or means to. Others take over when it is late.';
comment on column print_jobs.claimed_until is 'Set while an attempt is under way.';
comment on column print_jobs.may_be_copy is 'An attempt ended without a word, and may have reached the paper.';

create table receipt_templates (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  template_name text not null,
  is_default boolean not null default false,
  business_name text not null,
  business_address text,
  business_phone text,
  business_email text,
  tax_number text,
  registration_number text,
  vat_rate numeric default 15,
  header_text text,
  footer_text text,
  logo_url text,
  show_logo boolean not null default false,
  show_barcode boolean not null default false,
  show_qr_code boolean not null default false,
  show_loyalty_qr boolean,
  paper_width integer default 80,
  font_size integer default 12,
  created_at timestamptz not null default now()
);
comment on column receipt_templates.branch_id is 'Null holds for every branch without a template of its own.';
comment on column receipt_templates.show_loyalty_qr is 'Null counts as on.';

create table print_document_templates (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  doc_type text not null,
  name text,
  blocks jsonb not null default '[]',
  paper_width integer,
  is_default boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  unique nulls not distinct (customer_id, branch_id, doc_type)
);
comment on column print_document_templates.updated_at is 'Says whether somebody else has changed the blocks since they were read.';

create table customer_display_media (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  image_url text not null,
  caption text,
  sort_order integer not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);
comment on column customer_display_media.image_url is 'A path in the storage bucket customer-display-media, not an address.';
