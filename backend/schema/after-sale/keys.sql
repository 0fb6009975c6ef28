alter table internal.refund_credits
  add foreign key (refund_id) references refunds on delete cascade,
  add foreign key (sale_id) references sales on delete cascade;
alter table internal.shown_vouchers
  add foreign key (voucher_id) references refund_vouchers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on internal.refund_credits (sale_id);
create index on internal.returned_redemptions (sale_id) where sale_id is not null;

-- Numbers are searched by how they end, which is what people read out. Their beginning says the same of thousands.
create index on sales (branch_id, reverse(upper(order_number)) text_pattern_ops);
create index on sales (branch_id, reverse(upper(invoice_number)) text_pattern_ops);
