-- A void gives back what was charged, spent and earned, whoever voids the sale. Cash is handed back by a person.
create function undo_voided_sale() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from branches where id = new.branch_id);
  _made_good numeric := (select coalesce(sum(amount), 0) from internal.refund_credits where sale_id = new.id and method = 'voucher');
  _redemption voucher_redemptions;
begin
  perform internal.give_back_charges(new.id, _tenant_id);
  perform internal.take_back_points(new.id);
  perform internal.cancel_returned_order(new.id);
  perform internal.note_visit(new.id, _tenant_id, -new.total_amount);
  for _redemption in select * from voucher_redemptions where sale_id = new.id and refund_voucher_id is not null loop
    perform internal.return_redemption(_redemption.id, _redemption.refund_voucher_id, _made_good);
    _made_good := greatest(_made_good - _redemption.discount_amount, 0);
  end loop;
  return null;
end $$;
-- After the triggers that report and file it: these look at the status alone.
create trigger undo_voided_sale after update of payment_status on sales
  for each row
  when (new.payment_status = 'voided' and old.payment_status <> 'voided' and new.order_status = 'completed'
    and not new.is_historical)
  execute function undo_voided_sale();
