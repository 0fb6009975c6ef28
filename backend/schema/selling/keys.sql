-- A sale takes its lines, payments, kitchen rows, discounts and tips along when it is deleted. Records that
-- must outlive it, such as refunds, voids and redemptions, only lose the reference.

alter table sales
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (user_id) references profiles on delete set null,
  add foreign key (waiter_id) references profiles on delete set null,
  add foreign key (cash_session_id) references cash_register_sessions on delete set null,
  add foreign key (hdc_activated_by) references profiles on delete set null,
  add foreign key (table_id) references pos_tables on delete set null,
  add foreign key (import_batch_id) references csv_import_batches on delete set null;
create index on sales (branch_id, created_at);
create index on sales (branch_id, updated_at);
create index on sales (branch_id, trading_date);
create index sales_credits_idx on sales (branch_id, trading_date) where total_amount <= 0;
create index sales_open_tabs_idx on sales (branch_id) where payment_status = 'pending';
create index on sales (terminal_id);
create index on sales (user_id);
create index on sales (waiter_id) where waiter_id is not null;
create index on sales (cash_session_id) where cash_session_id is not null;
create index on sales (hdc_activated_by) where hdc_activated_by is not null;
create index on sales (table_id) where table_id is not null;
create index on sales (patron_id) where patron_id is not null;
create index on sales (import_batch_id) where import_batch_id is not null;
create index on sales (legacy_id) where legacy_id is not null;

alter table sale_items
  add foreign key (sale_id) references sales on delete cascade,
  add foreign key (product_id) references products,
  add foreign key (combo_id) references combos on delete set null;
create index on sale_items (sale_id);
create index on sale_items (product_id, created_at);
create index on sale_items (combo_id) where combo_id is not null;

alter table sale_modifiers
  add foreign key (sale_item_id) references sale_items on delete cascade,
  add foreign key (modifier_item_id) references modifier_items on delete set null;
create index on sale_modifiers (sale_item_id);
create index on sale_modifiers (modifier_item_id) where modifier_item_id is not null;

alter table order_discounts
  add foreign key (sale_id) references sales on delete cascade,
  add foreign key (applied_by) references profiles on delete set null;
create index on order_discounts (sale_id);
create index on order_discounts (applied_by);

alter table pos_payments add foreign key (sale_id) references sales on delete cascade;

alter table held_orders
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (table_id) references pos_tables on delete set null,
  add foreign key (held_by) references profiles on delete set null,
  add foreign key (sale_id) references sales on delete set null;
create index on held_orders (branch_id, status, held_at);
create index on held_orders (sale_id) where sale_id is not null;
create index on held_orders (terminal_id);
create index on held_orders (table_id) where table_id is not null;
create index on held_orders (held_by);

alter table refunds
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (original_sale_id) references sales on delete set null,
  add foreign key (paid_sale_id) references sales on delete set null,
  add foreign key (refunded_by) references profiles on delete set null,
  add foreign key (approved_by) references profiles on delete set null,
  add foreign key (approval_request_id) references approval_requests on delete set null;
create index on refunds (tenant_id, created_at);
create index on refunds (branch_id, created_at);
create index on refunds (original_sale_id);
create index on refunds (paid_sale_id);
create index on refunds (refunded_by);
create index on refunds (approved_by) where approved_by is not null;
create index on refunds (approval_request_id) where approval_request_id is not null;

alter table refund_lines
  add foreign key (refund_id) references refunds on delete cascade,
  add foreign key (sale_item_id) references sale_items on delete set null,
  add foreign key (product_id) references products;
create index on refund_lines (refund_id);
create index on refund_lines (sale_item_id);
create index on refund_lines (product_id);

alter table refund_vouchers
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (parent_voucher_id) references refund_vouchers on delete set null,
  add foreign key (issued_by) references profiles on delete set null,
  add foreign key (redeemed_by) references profiles on delete set null;
create index on refund_vouchers (branch_id);
create index on refund_vouchers (parent_voucher_id) where parent_voucher_id is not null;
create index on refund_vouchers (issued_by);
create index on refund_vouchers (redeemed_by) where redeemed_by is not null;

alter table voucher_redemptions
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (voucher_id) references vouchers on delete set null,
  add foreign key (refund_voucher_id) references refund_vouchers on delete set null,
  add foreign key (patron_id) references patrons on delete set null,
  add foreign key (sale_id) references sales on delete set null,
  add foreign key (redeemed_by) references profiles on delete set null;
create index on voucher_redemptions (tenant_id, redeemed_at);
create index on voucher_redemptions (branch_id);
create index on voucher_redemptions (voucher_id);
create index on voucher_redemptions (refund_voucher_id);
create index on voucher_redemptions (patron_id);
create index on voucher_redemptions (sale_id);
create index on voucher_redemptions (redeemed_by);

alter table voids
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (sale_id) references sales on delete set null,
  add foreign key (voided_by) references profiles on delete set null,
  add foreign key (approved_by) references profiles on delete set null,
  add foreign key (approval_request_id) references approval_requests on delete set null;
create index on voids (tenant_id, created_at);
create index on voids (branch_id, created_at);
create index on voids (sale_id);
create index on voids (voided_by);
create index on voids (approved_by) where approved_by is not null;
create index on voids (approval_request_id) where approval_request_id is not null;

alter table branch_payment_methods add foreign key (branch_id) references branches on delete cascade;
alter table yoco_config add foreign key (tenant_id) references customers on delete cascade;
alter table zapper_config add foreign key (tenant_id) references customers on delete cascade;
