create table branch_trading_hours (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  day_of_week integer not null check (day_of_week between 0 and 6),
  is_closed boolean not null default false,
  opens_at time,
  closes_at time,
  created_at timestamptz not null default now(),
  unique (branch_id, day_of_week)
);

create table branch_online_order_settings (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null unique,
  is_enabled boolean not null default false,
  prep_time_minutes integer not null default 20 check (prep_time_minutes >= 0),
  cutoff_minutes integer not null default 15 check (cutoff_minutes >= 0),
  slot_interval_minutes integer not null default 15 check (slot_interval_minutes between 5 and 120),
  default_max_orders_per_slot integer not null default 5 check (default_max_orders_per_slot between 1 and 100),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table branch_collection_time_slots (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  day_of_week integer not null check (day_of_week between 0 and 6),
  starts_at time,
  ends_at time,
  is_enabled boolean not null default false,
  max_orders integer,
  created_at timestamptz not null default now()
);

create table branch_collection_blocked_ranges (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  day_of_week integer not null check (day_of_week between 0 and 6),
  starts_at time,
  ends_at time,
  label text,
  created_at timestamptz not null default now()
);

-- Orders from the members' app, the web and delivery services. customer_id is the company.
create table external_orders (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid,
  branch_id uuid not null,
  patron_id uuid,
  source text,
  order_number text,
  state text not null default 'pending',
  fulfilment_type text,
  payment_state text,
  currency text default 'ZAR',
  total numeric(12,2),
  customer_display_name text,
  customer_note text,
  promised_at timestamptz,
  received_at timestamptz default now(),
  sale_handoff_status text,
  tillora_sale_id uuid,
  created_at timestamptz not null default now()
);

create table external_order_items (
  id uuid primary key default gen_random_uuid(),
  external_order_id uuid not null,
  name text,
  sku text,
  quantity numeric,
  unit_price numeric(12,2),
  line_total numeric(12,2),
  modifiers jsonb,
  notes text,
  created_at timestamptz not null default now()
);

create table delivery_orders (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null,
  order_number text,
  status text not null default 'pending',
  customer_name text not null,
  customer_phone text,
  delivery_address text not null,
  delivery_notes text,
  driver_name text,
  driver_phone text,
  dispatched_at timestamptz,
  delivered_at timestamptz,
  created_at timestamptz not null default now()
);

create table delivery_platforms (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  platform text not null,
  is_active boolean not null default false,
  auto_accept boolean not null default false,
  default_prep_minutes integer default 20,
  -- Encrypted, for the server alone to read.
  webhook_secret text,
  config jsonb not null default '{}',
  created_at timestamptz not null default now(),
  unique (tenant_id, platform)
);

create table delivery_platform_stores (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  platform_id uuid not null,
  -- As its platform's row says.
  platform text,
  branch_id uuid not null,
  platform_store_id text not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (platform_id, branch_id),
  -- Of all companies: an order names nothing but its store.
  constraint delivery_platform_stores_linked_once unique (platform, platform_store_id)
);

create table delivery_menu_sync_logs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  sync_type text,
  status text,
  items_synced integer default 0,
  items_failed integer default 0,
  started_at timestamptz,
  created_at timestamptz not null default now()
);

create table platform_orders (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  platform text not null,
  platform_order_id text,
  status text not null default 'received',
  order_total numeric(12,2),
  platform_commission numeric(12,2),
  customer_name text,
  customer_phone text,
  delivery_address text,
  notes text,
  estimated_prep_minutes integer,
  created_at timestamptz not null default now(),
  -- Platforms repeat a call that they got no answer to, and number the orders of each store.
  unique (branch_id, platform, platform_order_id)
);

create table platform_order_items (
  id uuid primary key default gen_random_uuid(),
  order_id uuid not null,
  name text,
  quantity numeric,
  unit_price numeric(12,2),
  position integer not null default 0,
  created_at timestamptz not null default now()
);

create table woocommerce_stores (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null unique,
  store_url text,
  active boolean not null default true,
  publish_all_products boolean not null default false,
  auto_print_kitchen boolean not null default true,
  reserve_stock_on_order boolean not null default true,
  reservation_ttl_minutes integer not null default 30,
  out_of_stock_behaviour text not null default 'hide',
  ready_status_slug text not null default 'ready-for-pickup',
  supports_delivery boolean not null default false,
  sync_interval_minutes integer not null default 5,
  webhook_secret text,
  payment_method_map jsonb not null default '{}',
  status text not null default 'unconfigured',
  last_ok_at timestamptz,
  last_error text,
  last_error_at timestamptz,
  webhooks_registered_at timestamptz,
  -- What was ordered before the shop was first linked was dealt with elsewhere.
  orders_since timestamptz not null default now(),
  -- Up to when the shop has been asked for changed orders.
  orders_asked_until timestamptz,
  -- The shop takes prices without VAT and adds it. Unknown until it was asked.
  adds_vat boolean,
  -- When it was last told of all its goods, and up to which change of what the branch sells.
  goods_told_at timestamptz,
  catalogue_version bigint not null default 0,
  next_ask_at timestamptz not null default now(),
  -- Whoever works through its queue has until then; nobody else begins meanwhile.
  busy_until timestamptz,
  created_at timestamptz not null default now()
);

-- When a branch first took orders from a shop. It outlives the link, which may be cut and made anew.
create table internal.web_shop_beginnings (
  branch_id uuid not null,
  store_url text not null,
  began_at timestamptz not null default now(),
  -- Up to when the shop had been asked for orders when the link was cut.
  asked_until timestamptz,
  primary key (branch_id, store_url)
);

-- The shop's API keys, sealed under a key that the database doesn't have.
create table internal.web_shop_keys (
  store_id uuid primary key,
  sealed text not null,
  changed_at timestamptz not null default now()
);

-- Notices as the shops sent them. Each is sent once, so it is written down before anything is done about it.
create table woocommerce_webhook_events (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  topic text,
  payload jsonb not null,
  state text not null default 'waiting' check (state in ('waiting', 'done', 'dead')),
  attempts integer not null default 0,
  next_run_at timestamptz not null default now(),
  last_error text,
  created_at timestamptz not null default now()
);

create table woocommerce_orders (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  -- Empty once the shop was disconnected; its address then says whose order it was.
  store_id uuid,
  store_url text,
  wc_order_id bigint,
  wc_order_number text,
  wc_status text,
  state text not null default 'received',
  fulfilment_type text,
  paid_online boolean not null default false,
  payment_method text,
  currency text,
  total numeric(12,2),
  customer_name text,
  customer_email text,
  customer_phone text,
  customer_note text,
  tillora_sale_id uuid,
  received_at timestamptz not null default now(),
  loaded_at timestamptz,
  loaded_terminal_id uuid,
  ready_at timestamptz,
  completed_at timestamptz,
  cancelled_at timestamptz,
  cancel_reason text,
  -- Somebody here has cancelled it, and the shop's later notices change nothing.
  cancelled_here boolean not null default false,
  signed_by_name text,
  -- The shop's own time of its last change. An older notice changes nothing.
  modified_at timestamptz,
  -- Since when it is to be made: paid, or to be paid on collection.
  due_since timestamptz,
  -- A till has taken it upon itself to tell the kitchen, and then has. With 0 slips no paper shows it.
  kitchen_claimed_at timestamptz,
  kitchen_printed_at timestamptz,
  kitchen_slips integer,
  -- The till that has claimed it could not print it.
  kitchen_failed boolean not null default false,
  -- The same for the news that it was cancelled.
  kitchen_cancel_claimed_at timestamptz,
  kitchen_cancel_printed_at timestamptz,
  created_at timestamptz not null default now(),
  -- The storefront repeats a notice that it got no answer to.
  unique (store_id, wc_order_id)
);

create table woocommerce_order_items (
  id uuid primary key default gen_random_uuid(),
  order_id uuid not null,
  product_id uuid,
  wc_product_id bigint,
  wc_variation_id bigint,
  name text,
  sku text,
  quantity numeric,
  unit_price numeric(12,2),
  -- What was paid for it: with VAT, after coupons.
  line_total numeric(12,2),
  -- What the customer chose for it, such as "Size: Large".
  choices text[] not null default '{}',
  -- Delivery and fees: nobody cooks them.
  is_charge boolean not null default false,
  position integer not null default 0,
  created_at timestamptz not null default now()
);

-- How often what came in from outside has changed at a branch. Tills without a user hear of it by this count alone.
create table order_versions (
  branch_id uuid primary key,
  version bigint not null default 1,
  updated_at timestamptz not null default now()
);

create table woocommerce_product_links (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  store_id uuid not null,
  product_id uuid not null,
  wc_product_id bigint,
  -- Of a variation: the product that it is one of.
  wc_parent_id bigint,
  wc_sku text,
  sync_state text,
  published boolean,
  last_pushed_at timestamptz,
  created_at timestamptz not null default now(),
  unique (store_id, product_id)
);

create table woocommerce_sync_jobs (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  kind text,
  -- What it is about, such as a product: there is one open job for each.
  subject text,
  payload jsonb not null default '{}',
  state text not null default 'queued',
  attempts integer not null default 0,
  next_run_at timestamptz default now(),
  last_error text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table woocommerce_audit_log (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  operation text,
  status_code integer,
  latency_ms numeric,
  error text,
  created_at timestamptz not null default now()
);

create table integration_connections (
  id uuid primary key default gen_random_uuid(),
  partner_system text not null,
  -- Once the partner has claimed its code.
  is_active boolean not null default false,
  status text,
  paired_at timestamptz,
  created_at timestamptz not null default now()
);

-- What a connection opens with: a code that somebody types at the partner's, and then the key that he has got for it. What he
-- knows our events by is sealed, for it is used again.
create table internal.partner_keys (
  connection_id uuid primary key references integration_connections on delete cascade,
  code_digest text unique,
  code_expires_at timestamptz,
  key_digest text unique,
  sealed text
);

create table integration_entity_links (
  id uuid primary key default gen_random_uuid(),
  entity_type text,
  tillora_id text,
  tqonline_id text,
  shared_id text,
  source_system text,
  created_at timestamptz not null default now()
);

create table integration_events (
  id uuid primary key default gen_random_uuid(),
  direction text,
  event_type text,
  source_system text,
  target_system text,
  status text not null default 'pending',
  attempts integer not null default 0,
  payload jsonb,
  response jsonb,
  error_message text,
  -- Whom an outgoing event is about: it goes with its company.
  tenant_id uuid,
  -- What the partner calls an event of his, which he may send again.
  partner_event_id text unique,
  -- Null for what has arrived, or is given up.
  next_try_at timestamptz,
  created_at timestamptz not null default now()
);

create table integration_failures (
  id uuid primary key default gen_random_uuid(),
  event_id uuid,
  severity text,
  system text,
  failure_type text,
  error_message text,
  retry_count integer default 0,
  max_retries integer,
  status text not null default 'open',
  created_at timestamptz not null default now()
);
