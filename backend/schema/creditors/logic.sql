-- What a supplier was paid covers his oldest invoices, whichever of the two was captured first.
create function internal.spread_supplier_payments(_book_id uuid, _supplier_id uuid) returns void
language sql set search_path = public as $$
  select id from fin_suppliers where id = _supplier_id for no key update;
  update purchase_invoices set amount_paid = covered
  from (
    select
      id,
      greatest(least(total_cost, paid - (sum(total_cost) over (order by invoice_date, created_at, id) - total_cost)), 0) as covered
    from purchase_invoices
    cross join (
      select coalesce(sum(amount), 0) as paid from creditor_payments where book_id = _book_id and supplier_id = _supplier_id
    ) as payments
    where book_id = _book_id and supplier_id = _supplier_id
  ) as share
  where purchase_invoices.id = share.id and amount_paid <> covered
$$;

create function spread_supplier_payments() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _row constant jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
begin
  perform internal.spread_supplier_payments((_row ->> 'book_id')::uuid, (_row ->> 'supplier_id')::uuid);
  return null;
end $$;
create trigger spread_payments after insert or delete on purchase_invoices
  for each row execute function spread_supplier_payments();
create trigger spread_payments after insert or delete on creditor_payments
  for each row execute function spread_supplier_payments();

-- The money has left, whatever the books can take: what they can't is noted, and the balance audit names it.
create function post_supplier_payment() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  -- Whoever captures his invoice holds him before he posts, and would wait for this payment while it waits for him.
  perform from fin_suppliers where id = coalesce(new.supplier_id, old.supplier_id) for no key update;
  if tg_op = 'DELETE' then
    perform internal.reverse_journals('sales', old.id::text, null);
    return null;
  end if;
  perform internal.write_journal(
    new.book_id,
    jsonb_build_object(
      'entry_date', new.payment_date, 'description', 'Payment to ' || name, 'reference', new.reference,
      'source_module', 'sales', 'source_type', 'creditor_payment', 'source_id', new.id, 'created_by', new.created_by),
    jsonb_build_array(
      jsonb_build_object('account', '2100', 'amount', new.amount),
      jsonb_build_object('account', case lower(new.method) when 'cash' then '1010' else '1100' end, 'amount', -new.amount)))
  from fin_suppliers where id = new.supplier_id;
  return null;
exception
  when others then
    perform internal.note_unposted('sales', coalesce(new.id, old.id)::text, sqlstate, sqlerrm);
    return null;
end $$;
create trigger post_payment after insert or delete on creditor_payments
  for each row execute function post_supplier_payment();

-- Taken off its invoice by hand, a delivery would be owed for twice.
create function guard_invoiced_delivery() returns trigger language plpgsql as $$
begin
  raise exception 'Which invoice names a delivery is written with the invoice' using errcode = 'check_violation';
end $$;
create trigger guard_invoice before update on grv_headers
  for each row when (
    old.purchase_invoice_id is distinct from new.purchase_invoice_id and current_user in ('authenticated', 'anon'))
  execute function guard_invoiced_delivery();
