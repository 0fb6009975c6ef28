-- Whoever gives up what a supplier still owes says why, in his own name and at the backend's time.
create function note_closed_backorder() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _order purchase_orders;
begin
  select * into _order from purchase_orders where id = new.purchase_order_id;
  new.backorder_closed_at := now();
  new.backorder_closed_by := internal.known_person(access.caller(), _order.tenant_id);
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
  values (
    'po_backorder_closed_short', 'purchase_order_items', new.id, _order.tenant_id, _order.branch_id, new.backorder_closed_by,
    jsonb_build_object(
      'po_number', _order.po_number, 'description', new.description, 'ordered', coalesce(new.quantity, 0),
      'received', coalesce(new.quantity_received, 0),
      'outstanding_closed', coalesce(new.quantity, 0) - coalesce(new.quantity_received, 0),
      'reason', new.backorder_close_reason));
  return new;
end $$;
create trigger note_closed_backorder before update of backorder_closed_at on purchase_order_items
  for each row when (old.backorder_closed_at is null and new.backorder_closed_at is not null)
  execute function note_closed_backorder();

-- What is ordered needs no suggestion any more. The next run of the engine says whether it was enough.
create function settle_suggestion() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update purchase_order_suggestions set status = 'ordered'
  where status = 'pending' and product_id = new.product_id
    and branch_id = (select branch_id from purchase_orders where id = new.purchase_order_id);
  return null;
end $$;
create trigger settle_suggestion after insert on purchase_order_items
  for each row when (new.product_id is not null) execute function settle_suggestion();
