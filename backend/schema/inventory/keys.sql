-- Documents and movements hold back their branch and their products. Those keys are deferrable: whoever
-- clears a whole company needs no order of tables.

alter table fin_suppliers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (book_id) references accounting_books on delete cascade;
create index on fin_suppliers (tenant_id, name);
create index on fin_suppliers (book_id, name);

alter table branch_stock
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on branch_stock (branch_id, quantity);
create index on branch_stock (product_id);

alter table stock_movements
  add foreign key (branch_id) references branches deferrable,
  add foreign key (product_id) references products on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on stock_movements (branch_id, created_at);
create index on stock_movements (product_id, branch_id, created_at);
create index on stock_movements (reference_id);
-- A handful, until their document has posted.
create index on stock_movements (reference_type) where awaits_posting;
create index on stock_movements (created_by) where created_by is not null;

alter table stock_adjustments
  add foreign key (branch_id) references branches deferrable,
  add foreign key (product_id) references products deferrable,
  add foreign key (adjusted_by) references profiles on delete set null;
create index on stock_adjustments (branch_id, created_at desc);
create index on stock_adjustments (product_id);
create index on stock_adjustments (adjusted_by);

alter table stock_issues
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (issued_by) references profiles on delete set null;
create index on stock_issues (tenant_id, created_at desc);
create index on stock_issues (branch_id);
create index on stock_issues (issued_by);

alter table stock_issue_items
  add foreign key (stock_issue_id) references stock_issues on delete cascade,
  add foreign key (product_id) references products deferrable;
create index on stock_issue_items (stock_issue_id);
create index on stock_issue_items (product_id);

alter table purchase_orders
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (supplier_id) references fin_suppliers deferrable,
  add foreign key (created_by) references profiles on delete set null,
  add foreign key (approved_by) references profiles on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on purchase_orders (tenant_id, created_at desc);
create index on purchase_orders (branch_id, order_date desc);
create index on purchase_orders (supplier_id);
create index on purchase_orders (created_by);
create index on purchase_orders (approved_by) where approved_by is not null;
create index on purchase_orders (voided_by) where voided_by is not null;

alter table purchase_order_items
  add foreign key (purchase_order_id) references purchase_orders on delete cascade,
  add foreign key (product_id) references products on delete set null,
  add foreign key (backorder_closed_by) references profiles on delete set null;
create index on purchase_order_items (purchase_order_id);
create index on purchase_order_items (product_id);
create index on purchase_order_items (backorder_closed_by) where backorder_closed_by is not null;

alter table purchase_order_suggestions
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (product_id) references products on delete cascade,
  add foreign key (supplier_id) references fin_suppliers on delete set null;
create index on purchase_order_suggestions (tenant_id);
create index on purchase_order_suggestions (branch_id, status, suggested_qty desc);
create index on purchase_order_suggestions (product_id);
create index on purchase_order_suggestions (supplier_id);

alter table reorder_levels
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on reorder_levels (tenant_id);
create index on reorder_levels (product_id);

alter table grv_headers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (supplier_id) references fin_suppliers deferrable,
  add foreign key (purchase_order_id) references purchase_orders on delete set null,
  add foreign key (purchase_invoice_id) references purchase_invoices on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on grv_headers (tenant_id, created_at desc);
create index on grv_headers (branch_id, created_at desc);
create index on grv_headers (supplier_id);
create index on grv_headers (purchase_order_id);
create index on grv_headers (purchase_invoice_id) where purchase_invoice_id is not null;
create index on grv_headers (voided_by) where voided_by is not null;

alter table grv_lines
  add foreign key (grv_id) references grv_headers on delete cascade,
  add foreign key (product_id) references products deferrable,
  add foreign key (batch_id) references stock_batches on delete set null;
create index on grv_lines (grv_id, sort_order);
create index on grv_lines (product_id, created_at desc);
create index on grv_lines (batch_id) where batch_id is not null;

alter table grv_line_units
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (grv_line_id) references grv_lines on delete cascade,
  add foreign key (unit_id) references stock_units on delete cascade;
create index on grv_line_units (tenant_id);
create index on grv_line_units (unit_id);

alter table transfer_headers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (from_branch_id) references branches deferrable,
  add foreign key (to_branch_id) references branches deferrable;
create index on transfer_headers (tenant_id, created_at desc);
create index on transfer_headers (branch_id);
create index on transfer_headers (from_branch_id);
create index on transfer_headers (to_branch_id);

alter table transfer_lines
  add foreign key (transfer_id) references transfer_headers on delete cascade,
  add foreign key (product_id) references products deferrable;
create index on transfer_lines (transfer_id, created_at);
create index on transfer_lines (product_id);

alter table commissary_transfer_headers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (commissary_branch_id) references branches deferrable,
  add foreign key (destination_branch_id) references branches deferrable;
create index on commissary_transfer_headers (tenant_id, created_at desc);
create index on commissary_transfer_headers (commissary_branch_id);
create index on commissary_transfer_headers (destination_branch_id);

alter table stock_locations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on stock_locations (tenant_id);
create index on stock_locations (branch_id, name);
create unique index stock_locations_one_default_sales on stock_locations (branch_id) where is_default_sales;
create unique index stock_locations_one_default_grv on stock_locations (branch_id) where is_default_grv;

alter table stock_location_inventory
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (location_id) references stock_locations on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on stock_location_inventory (branch_id);
create index on stock_location_inventory (product_id);

alter table stock_location_transfers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (from_location_id) references stock_locations on delete cascade,
  add foreign key (to_location_id) references stock_locations on delete cascade;
create index on stock_location_transfers (tenant_id);
create index on stock_location_transfers (branch_id, created_at desc);
create index on stock_location_transfers (from_location_id);
create index on stock_location_transfers (to_location_id);

alter table stock_location_transfer_lines
  add foreign key (transfer_id) references stock_location_transfers on delete cascade,
  add foreign key (product_id) references products deferrable;
create index on stock_location_transfer_lines (transfer_id);
create index on stock_location_transfer_lines (product_id);

alter table stock_points
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on stock_points (tenant_id);
create index on stock_points (branch_id);

alter table stocktakes
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (counted_by) references profiles on delete set null,
  add foreign key (approved_by) references profiles on delete set null;
create index on stocktakes (tenant_id, created_at desc);
create index on stocktakes (branch_id, posted_at desc);
create index on stocktakes (counted_by);
create index on stocktakes (approved_by) where approved_by is not null;
-- Two open counts of one branch would post each other's differences a second time.
create unique index ux_stocktakes_one_active_per_branch on stocktakes (branch_id)
  where status in ('in_progress', 'draft', 'counting', 'review');

alter table stocktake_items
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (stocktake_id) references stocktakes on delete cascade,
  add foreign key (product_id) references products deferrable,
  add foreign key (counted_by) references profiles on delete set null;
create index on stocktake_items (tenant_id);
create index on stocktake_items (branch_id);
create index on stocktake_items (product_id, created_at desc);
create index on stocktake_items (counted_by);

alter table stocktake_events
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (stocktake_id) references stocktakes on delete cascade,
  add foreign key (item_id) references stocktake_items on delete set null,
  add foreign key (actor_id) references profiles on delete set null;
create index on stocktake_events (tenant_id);
create index on stocktake_events (branch_id);
create index on stocktake_events (stocktake_id, created_at);
create index on stocktake_events (item_id);
create index on stocktake_events (actor_id);

alter table stocktake_count_links
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (stocktake_id) references stocktakes on delete cascade,
  add foreign key (created_by) references profiles on delete set null;
create index on stocktake_count_links (tenant_id);
create index on stocktake_count_links (branch_id);
create index on stocktake_count_links (stocktake_id, created_at);
create index on stocktake_count_links (created_by);

alter table stock_import_logs
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (imported_by) references profiles on delete set null;
create index on stock_import_logs (tenant_id);
create index on stock_import_logs (branch_id);
create index on stock_import_logs (imported_by);

alter table production_batches
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (product_id) references products deferrable,
  add foreign key (produced_by) references profiles on delete set null;
create index on production_batches (tenant_id);
create index on production_batches (branch_id, production_date desc);
create index on production_batches (product_id, branch_id);
create index on production_batches (produced_by);

alter table production_batch_ingredients
  add foreign key (batch_id) references production_batches on delete cascade,
  add foreign key (product_id) references products deferrable;
create index on production_batch_ingredients (batch_id);
create index on production_batch_ingredients (product_id);

alter table prep_sheets
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on prep_sheets (tenant_id);
create index on prep_sheets (branch_id, created_at desc);

alter table prep_sheet_items
  add foreign key (prep_sheet_id) references prep_sheets on delete cascade,
  add foreign key (product_id) references products on delete cascade;
create index on prep_sheet_items (prep_sheet_id);
create index on prep_sheet_items (product_id);
