alter table kitchen_stations add foreign key (branch_id) references branches on delete cascade;
create index on kitchen_stations (branch_id, display_order);
create index on kitchen_stations (kds_token_hash) where kds_token_hash is not null;

alter table order_items
  add foreign key (sale_id) references sales on delete cascade,
  add foreign key (product_id) references products,
  add foreign key (kitchen_station_id) references kitchen_stations on delete set null,
  add foreign key (prepared_by) references profiles on delete set null;
create index on order_items (sale_id);
create index on order_items (product_id);
create index on order_items (kitchen_station_id, created_at);
create index on order_items (created_at) where status in ('pending', 'preparing');
create index on order_items (prepared_by) where prepared_by is not null;

alter table kitchen_events add foreign key (branch_id) references branches on delete cascade;
create index on kitchen_events (branch_id);

alter table branch_printers
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (assigned_station_id) references kitchen_stations on delete set null,
  add foreign key (assigned_terminal_id) references terminals on delete set null;
create index on branch_printers (branch_id, name);
create index on branch_printers (assigned_station_id);
create index on branch_printers (assigned_terminal_id);

alter table print_jobs
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (printer_id) references branch_printers on delete set null;
create index on print_jobs (branch_id, created_at);
-- Each slip that is queued asks for the open ones, of which there are few among a year's.
create index on print_jobs (branch_id, created_at) where status in ('queued', 'retrying', 'failed');
create index on print_jobs (printer_id);

alter table receipt_templates
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on receipt_templates (customer_id, created_at);
create index on receipt_templates (branch_id);

alter table print_document_templates
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on print_document_templates (branch_id);

alter table customer_display_media
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on customer_display_media (customer_id, sort_order);
create index on customer_display_media (branch_id);
