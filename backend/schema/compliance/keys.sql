alter table client_addresses
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (client_id) references fin_customers on delete cascade;
create index on client_addresses (tenant_id);
create index on client_addresses (client_id, address_type);

alter table client_contacts
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (client_id) references fin_customers on delete cascade;
create index on client_contacts (tenant_id);
create index on client_contacts (client_id);

alter table client_documents
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (client_id) references fin_customers on delete cascade;
create index on client_documents (tenant_id);
create index on client_documents (client_id, created_at desc);

alter table client_notes
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (client_id) references fin_customers on delete cascade;
create index on client_notes (tenant_id);
create index on client_notes (client_id, created_at desc);

alter table party_identifiers add foreign key (tenant_id) references customers on delete cascade;
create index on party_identifiers (tenant_id);
create index on party_identifiers (party_id, identifier_type);

alter table stock_batches
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (product_id) references products deferrable,
  add foreign key (supplier_id) references fin_suppliers on delete set null,
  add foreign key (grv_line_id) references grv_lines on delete set null;
create index on stock_batches (tenant_id, expiry_date, id);
-- Most batches are empty, and the list of what expires passes them by.
create index on stock_batches (tenant_id, expiry_date, id) where quantity_remaining > 0;
create index on stock_batches (branch_id, expiry_date);
create index on stock_batches (product_id, expiry_date);
create index on stock_batches (supplier_id);
create index on stock_batches (grv_line_id);

alter table stock_units
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (product_id) references products deferrable,
  add foreign key (supplier_id) references fin_suppliers on delete set null,
  add foreign key (grv_line_id) references grv_lines on delete set null,
  add foreign key (batch_id) references stock_batches on delete set null,
  add foreign key (current_location_id) references stock_locations on delete set null,
  add foreign key (sales_order_line_id) references sales_order_lines on delete set null,
  add foreign key (created_by) references profiles on delete set null;
-- Two people type one serial number in two ways; it is still one unit.
create unique index stock_units_tenant_serial_unique on stock_units (tenant_id, lower(serial_number));
create index on stock_units (tenant_id, received_at desc);
create index on stock_units (branch_id, received_at, id);
create index on stock_units (product_id, status);
create index on stock_units (supplier_id);
create index on stock_units (grv_line_id);
create index on stock_units (batch_id);
create index on stock_units (current_location_id);
create index on stock_units (sales_order_line_id);
create index on stock_units (sale_id);
create index on stock_units (client_id);
create index on stock_units (created_by);

alter table stock_unit_identifiers add foreign key (unit_id) references stock_units on delete cascade;
create index on stock_unit_identifiers (unit_id);

alter table stock_unit_events
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (unit_id) references stock_units on delete cascade,
  add foreign key (to_branch_id) references branches on delete set null,
  add foreign key (actor_id) references profiles on delete set null;
create index on stock_unit_events (tenant_id, occurred_at desc);
create index on stock_unit_events (unit_id, occurred_at);
create index on stock_unit_events (to_branch_id);
create index on stock_unit_events (actor_id);

alter table fc_dealer_settings
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on fc_dealer_settings (branch_id);

alter table fc_register_entries
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable,
  add foreign key (supersedes_entry_id) references fc_register_entries;
create index on fc_register_entries (branch_id, register_type, entry_date);
create index on fc_register_entries (supersedes_entry_id);

alter table fc_certification_packs
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable;
create index on fc_certification_packs (branch_id);

alter table fc_cfr_returns
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches deferrable;
create index on fc_cfr_returns (tenant_id);
create index on fc_cfr_returns (branch_id, period_start desc);
