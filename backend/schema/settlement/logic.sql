create function internal.follow_app_order() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.note_order_redemption(new);
  return null;
end $$;
create trigger follow_app_order
  after insert or update of state, payment_state, tillora_sale_id, sale_handoff_status on external_orders
  for each row when (new.source = 'customer_app') execute function internal.follow_app_order();

-- A voucher counts once its sale has come: until then its till may take it off again.
create function internal.follow_settlement_voucher() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _redeemed constant voucher_redemptions := case tg_op when 'DELETE' then old else new end;
begin
  if internal.holds_wallet_money(_redeemed.refund_voucher_id) then
    perform internal.note_redemption(
      _redeemed.branch_id, 'wallet', _redeemed.id, case tg_op when 'DELETE' then 0 else _redeemed.discount_amount end,
      _redeemed.patron_id, (select order_number from sales where id = _redeemed.sale_id));
  end if;
  return null;
end $$;
create trigger follow_settlement_voucher after insert or update of sale_id on voucher_redemptions
  for each row when (new.refund_voucher_id is not null and new.sale_id is not null)
  execute function internal.follow_settlement_voucher();
create trigger follow_returned_voucher after delete on voucher_redemptions
  for each row when (old.refund_voucher_id is not null and old.sale_id is not null)
  execute function internal.follow_settlement_voucher();
