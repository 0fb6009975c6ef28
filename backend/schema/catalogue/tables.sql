create table department_groups (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  parent_id uuid,
  name text not null,
  description text,
  image_url text,
  button_color text,
  button_icon text,
  show_on_pos boolean not null default true,
  is_active boolean not null default true,
  sort_order integer default 0,
  created_at timestamptz not null default now()
);

create table product_categories (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  name text not null,
  description text,
  color text,
  is_active boolean not null default true,
  display_order integer default 0,
  legacy_id text,
  legacy_source text,
  import_batch_id uuid,
  created_at timestamptz not null default now()
);

create table product_groups (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

-- Stock is counted, sold and costed in sold_unit. base_unit and pack_qty_base belong to recipes: how many
-- grams, millilitres or pieces one such unit yields.
create table products (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  tenant_id uuid generated always as (customer_id) stored,
  sku text not null,
  code text generated always as (sku) stored,
  name text not null,
  description text,
  is_active boolean not null default true,
  -- Showing a department's goods again brings back only what hiding them took away.
  off_with_department boolean not null default false,
  product_type text,
  category_id uuid,
  category text,
  department_group_id uuid,
  product_group_id uuid,
  kitchen_station_id uuid,
  supplier_id uuid,
  display_order integer,
  image_url text,

  barcode text,
  plu_code text,
  item_code text,
  part_number text,
  bin_location text,

  -- Without VAT. Not cut to cents: the price with VAT must come out of it again to the cent.
  base_price numeric,
  retail_incl numeric(12,2),
  price numeric(12,2) generated always as (retail_incl) stored,
  wholesale1_incl numeric(12,2),
  wholesale2_incl numeric(12,2),
  wholesale3_incl numeric(12,2),
  rrp1 numeric(12,2),
  rrp2 numeric(12,2),
  special_price numeric(12,2),
  special_cost numeric,
  vat_type text default 'standard',
  cost_excl numeric,
  cost_price numeric,
  base_gp_percent numeric,
  target_gp_percent numeric,
  min_markup_percent numeric,
  discount_percent numeric,
  max_discount_percent numeric,

  sold_unit text default 'each',
  unit text,
  allow_decimal_qty boolean not null default false,
  items_in_case integer,
  pack_size text,
  base_unit text default 'each',
  pack_qty_base numeric default 1,
  bom_enabled boolean not null default false,
  tracking_mode text default 'none',
  serial_tracking boolean default false,
  -- The firearms register that its movements enter. Null where nobody has answered yet.
  firearms_register text check (firearms_register in ('firearm', 'ammunition', 'part', 'none')),
  calibre text,
  consignment boolean not null default false,
  shelf_life_days integer,

  meal_type text,
  prep_time_minutes integer,
  removable_ingredients text[],
  brand text,
  product_make text,
  model text,
  colour text,
  size_label text,
  flavour text,

  legacy_id text,
  legacy_source text,
  import_batch_id uuid,
  created_at timestamptz not null default now(),
  -- Forms recognise a taken SKU by this name where the trigger's own message doesn't reach them.
  constraint products_customer_sku_unique unique (customer_id, sku)
);

create table branch_products (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  product_id uuid not null,
  price numeric(12,2),
  is_available boolean not null default true,
  is_kiosk_visible boolean,
  -- Reopening a branch brings back only what closing it took away.
  off_with_branch boolean not null default false,
  button_color text,
  button_size text,
  button_position integer,
  button_icon text,
  created_at timestamptz not null default now(),
  unique (branch_id, product_id)
);

create table product_variants (
  id uuid primary key default gen_random_uuid(),
  product_id uuid not null,
  variant_name text not null,
  sku text not null,
  barcode text,
  size text,
  color text,
  price_adjustment numeric(12,2) default 0,
  stock_quantity numeric default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table product_units (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  product_id uuid not null,
  unit_name text not null,
  quantity_per_unit numeric default 1,
  sell_price numeric(12,2),
  barcode text,
  is_base_unit boolean not null default false,
  is_purchase_unit boolean not null default false,
  is_sell_unit boolean not null default true,
  is_active boolean not null default true,
  sort_order integer default 0,
  created_at timestamptz not null default now()
);

create table product_barcodes (
  id uuid primary key default gen_random_uuid(),
  product_id uuid not null,
  barcode text not null,
  barcode_type text default 'EAN13',
  pack_qty numeric default 1,
  label text,
  is_primary boolean not null default false,
  created_at timestamptz not null default now(),
  unique (product_id, barcode)
);

create table product_bundles (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  parent_product_id uuid not null,
  child_product_id uuid not null,
  child_quantity numeric default 1,
  auto_deduct_child boolean not null default true,
  auto_break_down boolean not null default false,
  created_at timestamptz not null default now()
);

create table modifier_groups (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  min_select integer default 0,
  max_select integer default 1,
  is_required boolean not null default false,
  is_active boolean not null default true,
  display_order integer default 0,
  created_at timestamptz not null default now()
);

create table modifier_items (
  id uuid primary key default gen_random_uuid(),
  group_id uuid not null,
  name text not null,
  price_adjustment numeric(12,2) default 0,
  is_default boolean not null default false,
  is_active boolean not null default true,
  display_order integer default 0,
  ask_quantity boolean not null default false,
  quantity_prompt text,
  quantity_min numeric default 1,
  quantity_max numeric default 10,
  default_quantity numeric default 1,
  stock_item_id uuid,
  stock_qty_per_unit numeric default 1,
  created_at timestamptz not null default now()
);

create table product_modifier_groups (
  id uuid primary key default gen_random_uuid(),
  product_id uuid not null,
  modifier_group_id uuid not null,
  created_at timestamptz not null default now(),
  unique (product_id, modifier_group_id)
);

-- A branch without a row here offers the group or item as the company has it.
create table branch_modifier_groups (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  modifier_group_id uuid not null,
  is_enabled boolean default true,
  display_order_override integer,
  created_at timestamptz not null default now(),
  unique (branch_id, modifier_group_id)
);

create table branch_modifier_items (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  modifier_item_id uuid not null,
  is_available boolean default true,
  price_adjustment_override numeric(12,2),
  created_at timestamptz not null default now(),
  unique (branch_id, modifier_item_id)
);

create table combos (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  price numeric(12,2),
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table combo_groups (
  id uuid primary key default gen_random_uuid(),
  combo_id uuid not null,
  name text,
  min_select integer default 1,
  max_select integer default 1,
  display_order integer default 0,
  created_at timestamptz not null default now()
);

create table combo_group_items (
  id uuid primary key default gen_random_uuid(),
  group_id uuid not null,
  product_id uuid not null,
  price_adjustment numeric(12,2) default 0,
  is_default boolean not null default false,
  display_order integer default 0,
  created_at timestamptz not null default now()
);

create table set_menus (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  price numeric(12,2),
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table set_menu_items (
  id uuid primary key default gen_random_uuid(),
  set_menu_id uuid not null,
  product_id uuid not null,
  course_group text,
  price_adjustment numeric(12,2) default 0,
  display_order integer default 0,
  created_at timestamptz not null default now()
);

create table set_menu_limits (
  id uuid primary key default gen_random_uuid(),
  set_menu_id uuid not null,
  course_group text not null,
  min_select integer,
  max_select integer,
  created_at timestamptz not null default now(),
  unique (set_menu_id, course_group)
);

create table meal_types (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  is_main_meal boolean not null default false,
  reverse_ratio boolean not null default false,
  is_active boolean not null default true,
  sort_order integer default 0,
  created_at timestamptz not null default now()
);

create table availability_templates (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  days_of_week integer[],
  time_slots jsonb,
  is_active boolean not null default true,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table units_of_measure (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table price_levels (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  -- Beyond it tills would pay customers for what they take.
  default_discount_percent numeric default 0 check (default_discount_percent <= 100),
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table product_price_level_prices (
  id uuid primary key default gen_random_uuid(),
  price_level_id uuid not null,
  product_id uuid not null,
  price numeric(12,2),
  created_at timestamptz not null default now(),
  unique (price_level_id, product_id)
);

create table price_change_history (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid,
  product_id uuid not null,
  field text not null,
  old_value numeric,
  new_value numeric,
  changed_by_email text,
  source text,
  changed_at timestamptz not null default now(),
  created_at timestamptz not null default now()
);

create table price_change_queue (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  product_id uuid not null,
  scope text,
  price_level_id uuid,
  new_price numeric(12,2),
  effective_at timestamptz not null,
  status text not null default 'pending',
  error text,
  created_at timestamptz not null default now()
);

create table price_policies (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  product_id uuid,
  store_id uuid,
  policy_type text,
  locked_price numeric(12,2),
  min_price numeric(12,2),
  max_price numeric(12,2),
  requires_approval boolean not null default false,
  effective_from date,
  effective_until date,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table promotions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  promotion_type text,
  value numeric default 0,
  start_date timestamptz not null,
  end_date timestamptz not null,
  applies_to text,
  is_active boolean not null default true,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table discount_rules (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table vouchers (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  code text not null,
  voucher_type text,
  value numeric(12,2),
  min_order_amount numeric(12,2) default 0,
  max_uses integer default 1,
  times_used integer default 0,
  valid_from date,
  valid_until date,
  is_active boolean not null default true,
  created_by uuid,
  created_at timestamptz not null default now(),
  unique (tenant_id, code)
);

create table recipe_items (
  id uuid primary key default gen_random_uuid(),
  product_id uuid not null,
  component_id uuid not null,
  quantity numeric,
  unit text,
  waste_factor numeric default 0,
  is_sub_recipe boolean not null default false,
  notes text,
  display_order integer,
  created_at timestamptz not null default now()
);

create table recipe_versions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  product_id uuid not null,
  version_number integer not null,
  snapshot jsonb,
  change_summary text,
  notes text,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (product_id, version_number)
);

create table recipe_policies (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  product_id uuid,
  policy_type text,
  is_locked boolean not null default true,
  allow_substitutions boolean not null default false,
  requires_approval boolean not null default true,
  effective_from date,
  effective_until date,
  current_version integer default 1,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table approved_substitutions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  original_product_id uuid,
  substitute_product_id uuid,
  max_substitution_ratio numeric default 1,
  notes text,
  status text,
  approved_at timestamptz,
  effective_from date,
  effective_to date,
  created_at timestamptz not null default now()
);

create table menu_publish_jobs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  menu_name text not null,
  description text,
  publish_scope text,
  scheduled_at timestamptz,
  status text,
  published_at timestamptz,
  created_at timestamptz not null default now()
);

create table menu_publish_targets (
  id uuid primary key default gen_random_uuid(),
  job_id uuid not null,
  store_id uuid not null,
  status text,
  applied_at timestamptz,
  created_at timestamptz not null default now()
);

create table store_requests (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  store_id uuid,
  request_type text,
  payload jsonb,
  status text not null default 'pending',
  created_at timestamptz not null default now()
);

-- One score a branch and day; pages take the newest by either column.
create table health_scores (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  store_id uuid not null,
  calculated_at timestamptz not null default now(),
  score_date date generated always as ((calculated_at at time zone interval '2 hours')::date) stored,
  overall_score numeric,
  risk_band text,
  pricing_compliance numeric,
  recipe_compliance numeric,
  stock_variance numeric,
  refund_void_risk numeric,
  gp_consistency numeric,
  sales_completeness numeric,
  cashup_compliance numeric,
  sync_integrity numeric,
  wastage_control numeric,
  top_issues jsonb,
  created_at timestamptz not null default now(),
  unique (store_id, score_date)
);

create table batch_updates (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  description text,
  activation_date date,
  status text not null default 'draft',
  executed_at timestamptz,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table batch_update_items (
  id uuid primary key default gen_random_uuid(),
  batch_id uuid not null,
  product_id uuid not null,
  field_name text,
  new_value text,
  created_at timestamptz not null default now()
);

create table barcode_labels (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text,
  label_type text,
  width_mm numeric default 50,
  height_mm numeric default 30,
  show_name boolean not null default true,
  show_barcode boolean not null default true,
  show_price boolean not null default true,
  show_date boolean not null default false,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table deposit_items (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  name text not null,
  sku text,
  barcode text,
  deposit_amount numeric(12,2) default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table empties_returns (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  deposit_item_id uuid,
  qty integer,
  unit_amount numeric(12,2),
  total_amount numeric(12,2),
  voucher_id uuid,
  customer_name text,
  created_by uuid,
  created_at timestamptz not null default now()
);

create table csv_import_batches (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  branch_id uuid,
  entity_type text,
  legacy_source text,
  file_name text,
  status text,
  total_rows integer,
  valid_rows integer,
  invalid_rows integer,
  collision_policy text,
  patron_dedup_key text,
  committed_at timestamptz,
  committed_rows integer,
  skipped_rows integer,
  overwritten_rows integer,
  failed_rows integer,
  created_by uuid,
  created_at timestamptz not null default now()
);
comment on column csv_import_batches.status is
  'validated until all rows are done, then committed or failed; rolling_back and rolled_back where it was taken back.';
comment on column csv_import_batches.committed_rows is 'New and overwritten ones.';
comment on column csv_import_batches.failed_rows is 'Refused when they were written; invalid_rows were refused before.';

create table csv_import_staging (
  id uuid primary key default gen_random_uuid(),
  batch_id uuid not null,
  row_number integer not null,
  raw_payload jsonb,
  mapped_payload jsonb,
  validation_status text,
  validation_errors jsonb,
  decision text,
  record_id uuid,
  written text,
  created_at timestamptz not null default now(),
  unique (batch_id, row_number)
);
comment on column csv_import_staging.validation_status is
  'pending, then created, updated, skipped or invalid; removed, restored or kept after a roll back.';
comment on column csv_import_staging.decision is
  'What the user decided about the record that he was shown: skip, overwrite or create_new. Null where there was none.';
comment on column csv_import_staging.record_id is 'What was made of the row, or what it was found to be already.';
comment on column csv_import_staging.written is 'A fingerprint of the new record: a roll back keeps what was changed since.';

create table csv_import_collisions (
  id uuid primary key default gen_random_uuid(),
  batch_id uuid not null,
  entity_type text,
  match_key text,
  match_value text,
  record_id uuid,
  existing_snapshot jsonb,
  incoming_snapshot jsonb,
  written_snapshot jsonb,
  decision text,
  decided_by uuid,
  decided_at timestamptz,
  created_at timestamptz not null default now()
);
comment on column csv_import_collisions.existing_snapshot is 'What the import may change, as it was before.';
comment on column csv_import_collisions.written_snapshot is 'The same right after it. Null where nothing was overwritten.';
