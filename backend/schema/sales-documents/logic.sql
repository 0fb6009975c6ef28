-- A client made on the finance page carries its book and no tenant; without one no document would offer it.
create function fill_client_tenant_from_book() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.tenant_id is null and new.customer_id is null then
    select customer_id into new.tenant_id from accounting_books where id = new.book_id;
  end if;
  return new;
end $$;
create trigger a_fill_tenant before insert on fin_customers
  for each row execute function fill_client_tenant_from_book();
create trigger b_equal_tenant before insert or update on fin_customers
  for each row execute function keep_columns_equal('tenant_id', 'customer_id');

create trigger equal_totals before insert or update on quote_items
  for each row execute function keep_columns_equal('line_total_excl', 'subtotal');
create trigger equal_totals before insert or update on credit_note_items
  for each row execute function keep_columns_equal('line_total_excl', 'subtotal');

create trigger tag_sandbox_row before insert on sales_orders
  for each row execute function tag_sandbox_row();

-- Serial units on documents. Only sales orders and delivery notes hold a unit, as long as they are open: the
-- same unit comes back after a return and is sold again.
create function refuse_reserved_unit() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  invoiced_order uuid;
begin
  -- Two documents that pick the unit at the same moment take their turns.
  perform from stock_units
  where id = new.unit_id and access.serves_company(tenant_id)
  for no key update;
  if not found then return new; end if;

  if new.doc_type = 'invoice' then
    select sales_order_id into invoiced_order
    from sales_invoice_lines join sales_order_lines on sales_order_lines.id = sales_order_line_id
    where sales_invoice_lines.id = new.doc_line_id;
  end if;

  if exists (
    select from document_line_units as other join sales_orders on sales_orders.id = other.doc_id
    where other.unit_id = new.unit_id
      and other.doc_type = 'sales_order'
      and other.doc_id <> new.doc_id
      and other.doc_id is distinct from invoiced_order
      and voided_at is null
      and status not in ('invoiced', 'closed', 'delivered', 'cancelled', 'voided')
  ) or exists (
    select from document_line_units as other join delivery_notes on delivery_notes.id = other.doc_id
    where other.unit_id = new.unit_id
      and other.doc_type = 'delivery_note'
      and other.doc_id <> new.doc_id
      and voided_at is null
      and status not in ('delivered', 'cancelled', 'voided')
  ) then
    raise exception 'The serial unit is on another open document' using errcode = 'unique_violation';
  end if;
  return new;
end $$;
create trigger refuse_reserved_unit before insert on document_line_units
  for each row when (new.unit_id is not null) execute function refuse_reserved_unit();

create function release_document_units() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  delete from document_line_units where doc_type = tg_argv[0] and doc_id = old.id;
  return null;
end $$;
create trigger release_units after delete on quotes
  for each row execute function release_document_units('quote');
create trigger release_units after delete on sales_orders
  for each row execute function release_document_units('sales_order');
create trigger release_units after delete on delivery_notes
  for each row execute function release_document_units('delivery_note');
create trigger release_units after delete on sales_invoices
  for each row execute function release_document_units('invoice');
create trigger release_units after delete on credit_notes
  for each row execute function release_document_units('credit_note');

-- A payment to a supplier names no invoice: it pays the oldest ones.
create function pay_oldest_purchase_invoices() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  rest numeric := new.amount;
  invoice record;
begin
  for invoice in
    select id, total_cost - amount_paid as balance from purchase_invoices
    where book_id = new.book_id and supplier_id = new.supplier_id and total_cost > amount_paid
    order by invoice_date, created_at, id
    for update
  loop
    exit when rest <= 0;
    update purchase_invoices set amount_paid = amount_paid + least(rest, invoice.balance) where id = invoice.id;
    rest := rest - invoice.balance;
  end loop;
  return null;
end $$;
create trigger pay_oldest_purchase_invoices after insert on creditor_payments
  for each row execute function pay_oldest_purchase_invoices();

-- One that is taken back leaves the newest of them unpaid again.
create function unpay_newest_purchase_invoices() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  rest numeric := old.amount;
  invoice record;
begin
  for invoice in
    select id, amount_paid from purchase_invoices
    where book_id = old.book_id and supplier_id = old.supplier_id and amount_paid > 0
    order by invoice_date desc, created_at desc, id desc
    for update
  loop
    exit when rest <= 0;
    update purchase_invoices set amount_paid = amount_paid - least(rest, invoice.amount_paid) where id = invoice.id;
    rest := rest - invoice.amount_paid;
  end loop;
  return null;
end $$;
create trigger unpay_newest_purchase_invoices after delete on creditor_payments
  for each row execute function unpay_newest_purchase_invoices();
