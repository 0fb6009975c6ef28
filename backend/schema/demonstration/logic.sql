-- Which parts of the system are tried out where companies train: one row for each statement that somebody causes there. While a
-- demonstration is being filled its company doesn't name it yet, and nobody is there.
create function note_demo_activity() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  -- All that one statement touches is one company's.
  _row constant jsonb := (select to_jsonb(changed) from changed limit 1);
  _tenant_id constant uuid := coalesce(
    (select customer_id from branches where id = (_row ->> 'branch_id')::uuid),
    (_row ->> 'customer_id')::uuid,
    (_row ->> 'tenant_id')::uuid,
    (select customer_id from accounting_books where id = (_row ->> 'book_id')::uuid),
    internal.company_of_sale((_row ->> 'sale_id')::uuid));
begin
  if (select is_demo from customers where id = _tenant_id) and access.home_of(_tenant_id) <> _tenant_id then
    insert into demo_activity_log (tenant_id, module) values (_tenant_id, tg_argv[0]);
  end if;
  return null;
end $$;
create trigger note_demo_activity after insert on sales
  referencing new table as changed for each statement execute function note_demo_activity('POS & Sales');
create trigger note_demo_activity after insert on products
  referencing new table as changed for each statement execute function note_demo_activity('Products & Menu');
create trigger note_changed_demo_activity after update on products
  referencing new table as changed for each statement execute function note_demo_activity('Products & Menu');
create trigger note_demo_activity after insert on grv_headers
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on transfer_headers
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on stocktakes
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on stock_adjustments
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on purchase_invoices
  referencing new table as changed for each statement execute function note_demo_activity('Finance & GL');
create trigger note_demo_activity after insert on bank_transactions
  referencing new table as changed for each statement execute function note_demo_activity('Finance & GL');
create trigger note_demo_activity after update on order_items
  referencing new table as changed for each statement execute function note_demo_activity('Kitchen (KDS)');
create trigger note_demo_activity after insert on user_assignments
  referencing new table as changed for each statement execute function note_demo_activity('Staff & Permissions');
