-- Deliveries of a supplier that no invoice of his names yet, with what they are owed for, without VAT. Each is owed for in the
-- book that its store sells into, so an invoice in another one can't name it.
create function uninvoiced_deliveries(_supplier_id uuid, _book_id uuid default null)
returns table (id uuid, grv_number text, reference text, received_at timestamptz, amount numeric)
language sql stable set search_path = public as $$
  select
    grv.id, grv_number, supplier_invoice_number, received_date,
    (select round(sum(quantity * unit_cost), 2) from stock_movements where reference_type = 'grv' and reference_id = grv.id)
  from grv_headers as grv
  where supplier_id = _supplier_id and status in ('received', 'posted') and purchase_invoice_id is null
    and (_book_id is null or branch_id in (select branches.id from branches where book_id = _book_id))
  order by received_date
$$;

-- Captures a supplier's invoice: he is owed for the deliveries that it names and for whatever else stands on it, which is an
-- expense. Sent again, it changes nothing.
create function record_purchase_invoice(_invoice jsonb, _deliveries uuid[] default '{}', _expense_account_id uuid default null)
returns uuid
language plpgsql volatile security definer set search_path = public as $$
declare
  _new purchase_invoices := jsonb_populate_record(null::purchase_invoices, _invoice);
  _received numeric;
  _other numeric;
begin
  if not exists (
    select from accounting_books join fin_suppliers on fin_suppliers.id = _new.supplier_id and tenant_id = customer_id
    where accounting_books.id = _new.book_id
      and (access.is_server() or accounting_books.id = any (access.books('manager', '{manage_finance}')))) then
    raise exception 'permission denied for the invoices of this supplier' using errcode = '42501';
  end if;
  -- A supplier is the whole company's: who keeps the book of one store could else take what another store owes him for.
  if not access.is_server() and exists (
    select from grv_headers
    where id = any (_deliveries) and branch_id <> all (access.branches('manager', '{manage_finance}'))) then
    raise exception 'permission denied for the deliveries of this store' using errcode = '42501';
  end if;
  perform from fin_suppliers where id = _new.supplier_id for no key update;
  if exists (select from purchase_invoices where id = _new.id) then return _new.id; end if;
  if exists (
    select from purchase_invoices
    where supplier_id = _new.supplier_id and lower(trim(invoice_number)) = lower(trim(_new.invoice_number))
      and trim(_new.invoice_number) <> '') then
    raise exception 'Invoice % of this supplier was captured before', _new.invoice_number using errcode = 'check_violation';
  end if;
  _new.vat_amount := coalesce(_new.vat_amount, 0);
  if _new.total_cost > 0 is not true or _new.vat_amount < 0 or _new.vat_amount > _new.total_cost then
    raise exception 'An invoice has a total, and VAT that is part of it' using errcode = 'check_violation';
  end if;

  -- Another invoice may have named one meanwhile, and its goods would pass for an expense here.
  if exists (select unnest(_deliveries) except select id from uninvoiced_deliveries(_new.supplier_id, _new.book_id)) then
    raise exception 'One of these deliveries was invoiced or voided meanwhile: look at them again' using errcode = 'check_violation';
  end if;
  select coalesce(sum(amount), 0) into _received from uninvoiced_deliveries(_new.supplier_id, _new.book_id) where id = any (_deliveries);
  _other := _new.total_cost - _new.vat_amount - _received;
  if _other <> 0 and not exists (
    select from accounts
    where id = _expense_account_id and book_id = _new.book_id and (account_type = 'expense' or sub_type = 'fixed_asset')) then
    raise exception 'R% of this invoice are for no delivery: choose what they were spent on', _other
      using errcode = 'check_violation';
  end if;
  insert into purchase_invoices (
    id, book_id, supplier_id, invoice_number, invoice_date, total_cost, vat_amount, tax_code, shipping_cost, created_by)
  values (
    coalesce(_new.id, gen_random_uuid()), _new.book_id, _new.supplier_id, nullif(trim(_new.invoice_number), ''),
    coalesce(_new.invoice_date, internal.day_of(now())), _new.total_cost, _new.vat_amount, 'STD',
    coalesce(_new.shipping_cost, 0), coalesce(access.caller(), _new.created_by))
  returning * into _new;
  update grv_headers set purchase_invoice_id = _new.id
  where id = any (_deliveries) and supplier_id = _new.supplier_id and purchase_invoice_id is null;

  perform internal.write_journal(
    _new.book_id,
    jsonb_build_object(
      'entry_date', _new.invoice_date, 'description', 'Invoice of ' || name, 'reference', _new.invoice_number,
      'source_module', 'sales', 'source_type', 'purchase_invoice', 'source_id', _new.id, 'created_by', _new.created_by),
    (select jsonb_agg(line || jsonb_build_object('tax_code', case when _new.vat_amount > 0 then code end)) from (values
      (jsonb_build_object('account', '2400', 'amount', _received), 'INP'),
      (
        jsonb_build_object('account_id', _expense_account_id, 'amount', _other),
        -- What lasts for years stands in a box of its own on the VAT return.
        case when exists (select from accounts where id = _expense_account_id and account_type = 'asset') then 'CAP' else 'INP' end
      )) as cost(line, code))
    || jsonb_build_array(
      jsonb_build_object('account', '1400', 'amount', _new.vat_amount),
      jsonb_build_object('account', '2100', 'amount', -_new.total_cost)))
  from fin_suppliers where id = _new.supplier_id;
  return _new.id;
end $$;
revoke execute on function uninvoiced_deliveries, record_purchase_invoice from public, anon;

-- What each supplier of a book is owed, by the age of his invoices and less what he was paid ahead, and the sums of the cards.
-- As one value: as rows, a thousand suppliers would be cut off.
create function creditor_balances(_book_id uuid) returns jsonb
language sql stable set search_path = public as $$
  with open as (
    select supplier_id, total_cost - amount_paid as balance, (now() at time zone interval '2 hours')::date - invoice_date as age
    from purchase_invoices where book_id = _book_id
    union all
    -- Paid before the invoice was there, such as cash for the driver: it is on account 2100 too.
    select supplier_id, sum(covered), 0
    from (
      select supplier_id, amount_paid as covered from purchase_invoices where book_id = _book_id
      union all
      select supplier_id, -amount from creditor_payments where book_id = _book_id) as money
    group by supplier_id
  ), owed as (
    select
      supplier_id, sum(balance) as total,
      coalesce(sum(balance) filter (where age <= 30), 0) as current,
      coalesce(sum(balance) filter (where age between 31 and 60), 0) as days60,
      coalesce(sum(balance) filter (where age between 61 and 90), 0) as days90,
      coalesce(sum(balance) filter (where age > 90), 0) as older
    from open group by supplier_id
  )
  select jsonb_build_object(
    'invoices', (select count(*) from purchase_invoices where book_id = _book_id),
    'paid', (select coalesce(sum(amount), 0) from creditor_payments where book_id = _book_id),
    'active', (select count(*) from fin_suppliers where book_id = _book_id and is_active),
    'suppliers', coalesce((
      select jsonb_agg(to_jsonb(owed) || jsonb_build_object('name', name) order by total desc, name)
      from owed join fin_suppliers on fin_suppliers.id = supplier_id where total <> 0), '[]'))
$$;
revoke execute on function creditor_balances from public, anon;

-- What was bought of one of them, and how often he was paid.
create function creditor_trade(_supplier_id uuid, _book_id uuid) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_build_object('purchases', coalesce(sum(total_cost), 0), 'invoices', count(*), 'payments', (
    select count(*) from creditor_payments where supplier_id = _supplier_id and book_id = _book_id))
  from purchase_invoices where supplier_id = _supplier_id and book_id = _book_id
$$;
revoke execute on function creditor_trade from public, anon;
