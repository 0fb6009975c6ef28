-- customer_id has no key of its own: it always equals tenant_id, and a second key to the same table would make
-- every embedding of the tenant ambiguous.
alter table fin_customers
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (book_id) references accounting_books on delete set null,
  add foreign key (price_level_id) references price_levels on delete set null;
create index on fin_customers (tenant_id, name);
create index on fin_customers (customer_id, name);
create index on fin_customers (branch_id);
create index on fin_customers (book_id);
create index on fin_customers (price_level_id);

alter table quotes
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (client_id) references fin_customers on delete set null,
  add foreign key (converted_sale_id) references sales on delete set null,
  add foreign key (created_by) references profiles on delete set null,
  add foreign key (accepted_by) references profiles on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on quotes (tenant_id, created_at desc);
create index on quotes (branch_id);
create index on quotes (client_id);
create index on quotes (converted_sale_id);
create index on quotes (created_by);
create index on quotes (accepted_by);
create index on quotes (voided_by);

alter table quote_items
  add foreign key (quote_id) references quotes on delete cascade,
  add foreign key (priced_by) references profiles on delete set null,
  add foreign key (product_id) references products on delete set null;
create index on quote_items (quote_id, line_no);
create index on quote_items (product_id);
create index on quote_items (priced_by);

alter table sales_orders
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (book_id) references accounting_books on delete set null,
  add foreign key (client_id) references fin_customers on delete set null,
  add foreign key (quote_id) references quotes on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on sales_orders (tenant_id, created_at desc);
create index on sales_orders (branch_id, created_at desc);
create index on sales_orders (book_id);
create index on sales_orders (client_id);
create index on sales_orders (quote_id);
create index on sales_orders (voided_by);

alter table sales_order_lines
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (sales_order_id) references sales_orders on delete cascade,
  add foreign key (product_id) references products on delete set null;
create index on sales_order_lines (tenant_id);
create index on sales_order_lines (sales_order_id, line_no);
create index on sales_order_lines (product_id);

alter table stock_allocations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (product_id) references products on delete cascade,
  add foreign key (unit_id) references stock_units on delete cascade,
  add foreign key (source_id) references sales_orders on delete cascade,
  add foreign key (source_line_id) references sales_order_lines on delete set null;
create index on stock_allocations (tenant_id);
create index on stock_allocations (branch_id, product_id) where not released;
create index on stock_allocations (product_id);
create index on stock_allocations (unit_id);
create index on stock_allocations (source_id);
create index on stock_allocations (source_line_id);

alter table picking_slips
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (sales_order_id) references sales_orders on delete cascade,
  add foreign key (created_by) references profiles on delete set null,
  add foreign key (picked_by) references profiles on delete set null,
  add foreign key (cancelled_by) references profiles on delete set null;
create index on picking_slips (tenant_id, created_at desc);
create index on picking_slips (branch_id);
create index on picking_slips (sales_order_id);
create index on picking_slips (created_by);
create index on picking_slips (picked_by);
create index on picking_slips (cancelled_by);

alter table picking_slip_lines
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (picking_slip_id) references picking_slips on delete cascade,
  add foreign key (sales_order_line_id) references sales_order_lines on delete set null,
  add foreign key (product_id) references products on delete set null,
  add foreign key (picked_by) references profiles on delete set null;
create index on picking_slip_lines (tenant_id);
create index on picking_slip_lines (picking_slip_id, line_no);
create index on picking_slip_lines (sales_order_line_id);
create index on picking_slip_lines (product_id);
create index on picking_slip_lines (picked_by);

alter table picking_slip_line_units
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (picking_slip_id) references picking_slips on delete cascade,
  add foreign key (picking_slip_line_id) references picking_slip_lines on delete cascade,
  add foreign key (unit_id) references stock_units on delete cascade;
create index on picking_slip_line_units (tenant_id);
create index on picking_slip_line_units (picking_slip_id);
create index on picking_slip_line_units (picking_slip_line_id);
create index on picking_slip_line_units (unit_id);

alter table delivery_notes
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (created_by) references profiles on delete set null,
  add foreign key (delivered_by) references profiles on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on delivery_notes (tenant_id, created_at desc);
create index on delivery_notes (branch_id);
create index on delivery_notes (created_by);
create index on delivery_notes (delivered_by);
create index on delivery_notes (voided_by);

alter table delivery_note_items
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (delivery_note_id) references delivery_notes on delete cascade,
  add foreign key (sales_order_line_id) references sales_order_lines on delete set null,
  add foreign key (product_id) references products on delete set null,
  add foreign key (picked_by) references profiles on delete set null;
create index on delivery_note_items (tenant_id);
create index on delivery_note_items (delivery_note_id, line_no);
create index on delivery_note_items (sales_order_line_id);
create index on delivery_note_items (product_id);
create index on delivery_note_items (picked_by);

-- A client with invoices, payments or credit notes can't be deleted: the debt would lose its debtor.
alter table sales_invoices
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (customer_id) references fin_customers,
  add foreign key (created_by) references profiles on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on sales_invoices (book_id, invoice_date desc);
create index on sales_invoices (book_id, created_at desc);
create index on sales_invoices (branch_id);
create index on sales_invoices (customer_id);
create index on sales_invoices (created_by);
create index on sales_invoices (voided_by);

alter table sales_invoice_lines
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (invoice_id) references sales_invoices on delete cascade,
  add foreign key (sales_order_line_id) references sales_order_lines on delete set null,
  add foreign key (delivery_note_item_id) references delivery_note_items on delete set null,
  add foreign key (product_id) references products on delete set null;
create index on sales_invoice_lines (tenant_id);
create index on sales_invoice_lines (delivery_note_item_id);
create index on sales_invoice_lines (invoice_id, line_no);
create index on sales_invoice_lines (sales_order_line_id);
create index on sales_invoice_lines (product_id);

alter table payments_received
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (customer_id) references fin_customers,
  add foreign key (invoice_id) references sales_invoices on delete set null,
  add foreign key (created_by) references profiles on delete set null;
create index on payments_received (book_id, payment_date desc);
create index on payments_received (customer_id);
create index on payments_received (invoice_id);
create index on payments_received (created_by);

alter table payment_allocations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (payment_id) references payments_received on delete cascade,
  add foreign key (invoice_id) references sales_invoices on delete cascade;
create index on payment_allocations (tenant_id);
create index on payment_allocations (payment_id);
create index on payment_allocations (invoice_id);

alter table credit_notes
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (customer_id) references fin_customers,
  add foreign key (original_invoice_id) references sales_invoices on delete set null,
  add foreign key (journal_entry_id) references journal_entries on delete set null,
  add foreign key (created_by) references profiles on delete set null,
  add foreign key (voided_by) references profiles on delete set null;
create index on credit_notes (book_id, credit_date desc);
create index on credit_notes (branch_id);
create index on credit_notes (customer_id);
create index on credit_notes (original_invoice_id);
create index on credit_notes (journal_entry_id);
create index on credit_notes (created_by);
create index on credit_notes (voided_by);

alter table credit_note_items
  add foreign key (credit_note_id) references credit_notes on delete cascade,
  add foreign key (product_id) references products on delete set null;
create index on credit_note_items (credit_note_id, line_no);
create index on credit_note_items (product_id);

alter table client_statements
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (debtor_id) references fin_customers on delete cascade;
create index on client_statements (tenant_id, statement_date desc);
create index on client_statements (debtor_id);

alter table purchase_invoices
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (supplier_id) references fin_suppliers,
  add foreign key (created_by) references profiles on delete set null;
create index on purchase_invoices (book_id, invoice_date desc);
create index on purchase_invoices (supplier_id, invoice_date);
create index on purchase_invoices (created_by);

alter table creditor_payments
  add foreign key (book_id) references accounting_books on delete cascade,
  add foreign key (supplier_id) references fin_suppliers,
  add foreign key (created_by) references profiles on delete set null;
create index on creditor_payments (book_id, payment_date desc);
create index on creditor_payments (supplier_id);
create index on creditor_payments (created_by);

alter table document_line_units
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (unit_id) references stock_units on delete cascade,
  add foreign key (batch_id) references stock_batches on delete cascade;
create index on document_line_units (tenant_id);
create index on document_line_units (doc_type, doc_id);
create index on document_line_units (doc_line_id);
create index on document_line_units (unit_id);
create index on document_line_units (batch_id);

alter table document_layouts
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (bank_account_id) references bank_accounts on delete set null;
create index on document_layouts (tenant_id, doc_type);
create index on document_layouts (branch_id);
create index on document_layouts (bank_account_id);

alter table sales_reps add foreign key (tenant_id) references customers on delete cascade;
create index on sales_reps (tenant_id);
