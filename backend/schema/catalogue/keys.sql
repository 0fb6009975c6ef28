-- Settings of a company, a branch or a product go with it. What was traded or recorded holds it back instead;
-- those keys are deferrable: whoever clears a whole company needs no order of tables.

alter table department_groups
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (parent_id) references department_groups;
create index on department_groups (tenant_id, sort_order);
create index on department_groups (parent_id);

alter table product_categories
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (import_batch_id) references csv_import_batches on delete set null;
create index on product_categories (customer_id, display_order);
create index on product_categories (import_batch_id);

alter table product_groups add foreign key (tenant_id) references customers on delete cascade;
create index on product_groups (tenant_id, name);

alter table products
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (category_id) references product_categories on delete set null,
  add foreign key (department_group_id) references department_groups on delete set null,
  add foreign key (product_group_id) references product_groups on delete set null,
  add foreign key (kitchen_station_id) references kitchen_stations on delete set null,
  add foreign key (supplier_id) references fin_suppliers on delete set null,
  add foreign key (import_batch_id) references csv_import_batches on delete set null;
create index on products (customer_id, name);
create index on products (tenant_id, name);
create index on products (customer_id, created_at desc);
create index on products (barcode, customer_id) where barcode is not null;
create index on products (customer_id, legacy_id) where legacy_id is not null;
create index on products (category_id);
create index on products (department_group_id);
create index on products (product_group_id);
create index on products (kitchen_station_id);
create index on products (supplier_id);
create index on products (import_batch_id);

alter table branch_products
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on branch_products (product_id);

alter table product_variants add foreign key (product_id) references products on delete cascade;
create index on product_variants (product_id, created_at desc);
create index on product_variants (barcode) where barcode is not null;

alter table product_units
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on product_units (tenant_id);
create index on product_units (product_id, sort_order);
create index on product_units (barcode) where barcode is not null;

alter table product_barcodes add foreign key (product_id) references products on delete cascade;
create index on product_barcodes (barcode);

alter table product_bundles
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (parent_product_id) references products on delete cascade,
  add foreign key (child_product_id) references products on delete cascade;
create index on product_bundles (tenant_id);
create index on product_bundles (parent_product_id);
create index on product_bundles (child_product_id);

alter table modifier_groups add foreign key (tenant_id) references customers on delete cascade;
create index on modifier_groups (tenant_id, display_order);

alter table modifier_items
  add foreign key (group_id) references modifier_groups on delete cascade,
  add foreign key (stock_item_id) references products on delete set null;
create index on modifier_items (group_id, display_order);
create index on modifier_items (stock_item_id);

alter table product_modifier_groups
  add foreign key (product_id) references products on delete cascade,
  add foreign key (modifier_group_id) references modifier_groups on delete cascade;
create index on product_modifier_groups (modifier_group_id);

alter table branch_modifier_groups
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (modifier_group_id) references modifier_groups on delete cascade;
create index on branch_modifier_groups (modifier_group_id);

alter table branch_modifier_items
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (modifier_item_id) references modifier_items on delete cascade;
create index on branch_modifier_items (modifier_item_id);

alter table combos add foreign key (tenant_id) references customers on delete cascade;
create index on combos (tenant_id, name);

alter table combo_groups add foreign key (combo_id) references combos on delete cascade;
create index on combo_groups (combo_id, display_order);

alter table combo_group_items
  add foreign key (group_id) references combo_groups on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on combo_group_items (group_id, display_order);
create index on combo_group_items (product_id);

alter table set_menus add foreign key (tenant_id) references customers on delete cascade;
create index on set_menus (tenant_id, created_at desc);

alter table set_menu_items
  add foreign key (set_menu_id) references set_menus on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on set_menu_items (set_menu_id, display_order);
create index on set_menu_items (product_id);

alter table set_menu_limits add foreign key (set_menu_id) references set_menus on delete cascade;

alter table meal_types add foreign key (tenant_id) references customers on delete cascade;
create index on meal_types (tenant_id, sort_order);

alter table availability_templates
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on availability_templates (tenant_id, created_at desc);
create index on availability_templates (created_by);

alter table units_of_measure add foreign key (tenant_id) references customers on delete cascade;
create index on units_of_measure (tenant_id);

alter table price_levels add foreign key (tenant_id) references customers on delete cascade;
create index on price_levels (tenant_id, name);

alter table product_price_level_prices
  add foreign key (price_level_id) references price_levels on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on product_price_level_prices (product_id);

alter table price_change_history
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on price_change_history (customer_id, changed_at desc);
create index on price_change_history (product_id, changed_at desc);

alter table price_change_queue
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (product_id) references products on delete cascade,
  add foreign key (price_level_id) references price_levels on delete cascade;
create index on price_change_queue (tenant_id, effective_at);
create index on price_change_queue (effective_at) where status = 'pending';
create index on price_change_queue (product_id);
create index on price_change_queue (price_level_id);

alter table price_policies
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (product_id) references products on delete cascade,
  add foreign key (store_id) references branches on delete cascade;
create index on price_policies (tenant_id, created_at desc);
create index on price_policies (product_id);
create index on price_policies (store_id);

alter table promotions
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on promotions (tenant_id, created_at desc);
create index on promotions (created_by);

alter table discount_rules add foreign key (tenant_id) references customers on delete cascade;
create index on discount_rules (tenant_id);

alter table vouchers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on vouchers (tenant_id, created_at desc);
create index on vouchers (created_by);

alter table recipe_items
  add foreign key (product_id) references products on delete cascade,
  add foreign key (component_id) references products deferrable;
create index on recipe_items (product_id, display_order);
create index on recipe_items (component_id);

alter table recipe_versions
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on recipe_versions (tenant_id);

alter table recipe_policies
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on recipe_policies (tenant_id, created_at desc);
create index on recipe_policies (product_id);

alter table approved_substitutions
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (original_product_id) references products on delete cascade,
  add foreign key (substitute_product_id) references products on delete cascade;
create index on approved_substitutions (tenant_id, created_at desc);
create index on approved_substitutions (original_product_id);
create index on approved_substitutions (substitute_product_id);

alter table menu_publish_jobs add foreign key (tenant_id) references customers on delete cascade;
create index on menu_publish_jobs (tenant_id, created_at desc);

alter table menu_publish_targets
  add foreign key (job_id) references menu_publish_jobs on delete cascade,
  add foreign key (store_id) references branches on delete cascade;
create index on menu_publish_targets (job_id);
create index on menu_publish_targets (store_id);

alter table store_requests
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (store_id) references branches on delete cascade;
create index on store_requests (tenant_id, created_at desc);
create index on store_requests (store_id);

alter table health_scores
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (store_id) references branches on delete cascade;
create index on health_scores (tenant_id, score_date desc);

alter table batch_updates
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on batch_updates (tenant_id, created_at desc);
create index on batch_updates (created_by);

alter table batch_update_items
  add foreign key (batch_id) references batch_updates on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on batch_update_items (batch_id);
create index on batch_update_items (product_id);

alter table barcode_labels
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on barcode_labels (tenant_id);
create index on barcode_labels (created_by);

alter table deposit_items add foreign key (tenant_id) references customers on delete cascade;
create index on deposit_items (tenant_id, name);

alter table empties_returns
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (deposit_item_id) references deposit_items on delete set null,
  add foreign key (voucher_id) references refund_vouchers on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on empties_returns (tenant_id, created_at desc);
create index on empties_returns (branch_id, created_at desc);
create index on empties_returns (deposit_item_id);
create index on empties_returns (voucher_id);
create index on empties_returns (created_by);

alter table csv_import_batches
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on csv_import_batches (customer_id, created_at desc);
create index on csv_import_batches (branch_id);
create index on csv_import_batches (created_by);

alter table csv_import_staging add foreign key (batch_id) references csv_import_batches on delete cascade;
create index on csv_import_staging (record_id) where record_id is not null;

alter table csv_import_collisions
  add foreign key (batch_id) references csv_import_batches on delete cascade,
  add foreign key (decided_by) references profiles on delete set null;
create index on csv_import_collisions (batch_id, record_id);
create index on csv_import_collisions (decided_by);
