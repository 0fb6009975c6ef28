-- All that a sales document says on paper, as far as the caller may read it: null for a document that he may not. An invoice
-- brings along the paper that was issued, or the sale of a till that it stands for.
create function document_facts(p_doc_type text, p_document_id uuid) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _document jsonb;
  _tenant_id uuid;
  _branch_id uuid;
  _client_id uuid;
  _lines jsonb;
begin
  case p_doc_type
    when 'quote' then
      select jsonb_build_object(
        'tenant_id', tenant_id, 'branch_id', branch_id, 'client_id', client_id, 'number', quote_number, 'date', created_at,
        'is_void', voided_at is not null, 'customer_name', customer_name, 'subtotal', subtotal, 'total', total_amount)
      into _document from quotes where id = p_document_id;
    when 'sales_order' then
      select jsonb_build_object(
        'tenant_id', tenant_id, 'branch_id', branch_id, 'client_id', client_id, 'number', order_number, 'date', order_date,
        'is_void', voided_at is not null, 'client_reference', client_reference, 'subtotal', subtotal_excl, 'total', total_incl)
      into _document from sales_orders where id = p_document_id;
    when 'delivery_note' then
      select jsonb_build_object(
        'tenant_id', note.tenant_id, 'branch_id', note.branch_id, 'client_id', client_id, 'number', note_number,
        'date', note.created_at, 'is_void', note.voided_at is not null, 'customer_name', customer_name,
        'client_reference', client_reference)
      into _document
      from delivery_notes as note
      left join lateral (
        select client_id, client_reference
        from delivery_note_items join sales_order_lines as line on line.id = sales_order_line_id
        join sales_orders on sales_orders.id = line.sales_order_id
        where delivery_note_id = note.id limit 1
      ) as ordered on true
      where note.id = p_document_id;
    when 'tax_invoice' then
      select jsonb_build_object(
        'tenant_id', book.customer_id, 'branch_id', invoice.branch_id, 'client_id', invoice.customer_id,
        'number', invoice_number, 'date', invoice_date, 'is_void', voided_at is not null,
        'client_reference', client_reference, 'subtotal', subtotal, 'total', total_amount,
        'client_sale_id', client_sale_id, 'paper', paper)
      into _document
      from sales_invoices as invoice join accounting_books as book on book.id = book_id where invoice.id = p_document_id;
    else
      null;
  end case;
  if _document is null or _document ->> 'paper' is not null then return _document; end if;
  _tenant_id := _document ->> 'tenant_id';
  _branch_id := _document ->> 'branch_id';
  _client_id := _document ->> 'client_id';

  with line as (
    select id, line_no, created_at, product_id, description, quantity, unit_price as unit_price_excl, discount_percent, vat_rate,
      vat_amount, line_total_excl
    from quote_items where p_doc_type = 'quote' and quote_id = p_document_id
    union all
    select id, line_no, created_at, product_id, description, quantity_ordered, unit_price_excl, discount_percent, vat_rate,
      vat_amount, line_total_excl
    from sales_order_lines where p_doc_type = 'sales_order' and sales_order_id = p_document_id
    union all
    select id, line_no, created_at, product_id, description, quantity, null, null, null, null, null
    from delivery_note_items where p_doc_type = 'delivery_note' and delivery_note_id = p_document_id
    union all
    select id, line_no, created_at, product_id, description, quantity, unit_price_excl, discount_percent, vat_rate, vat_amount,
      line_total_excl
    from sales_invoice_lines where p_doc_type = 'tax_invoice' and invoice_id = p_document_id
  ), picked as (
    select doc_line_id, jsonb_agg(
      jsonb_build_object(
        'serial', serial_number, 'unit_number', unit_number, 'batch_number', batch_number, 'expiry_date', expiry_date)
      order by picked.created_at, serial_number, unit_number, batch_number) as units
    from document_line_units as picked
    left join stock_units on stock_units.id = picked.unit_id
    left join stock_batches on stock_batches.id = picked.batch_id
    where doc_id = p_document_id and doc_type = case p_doc_type when 'tax_invoice' then 'invoice' else p_doc_type end
    group by doc_line_id
  )
  select coalesce(jsonb_agg(
    jsonb_build_object(
      'description', coalesce(nullif(line.description, ''), products.name, ''), 'code', products.code,
      'quantity', line.quantity, 'unit_price_excl', line.unit_price_excl,
      'discount_percent', coalesce(line.discount_percent, 0), 'vat_rate', coalesce(line.vat_rate, 15),
      'vat_amount', line.vat_amount, 'line_total_excl', line.line_total_excl,
      'units', coalesce(units, '[]'))
    order by line_no, line.created_at, line.id), '[]')
  into _lines
  from line left join products on products.id = product_id left join picked on doc_line_id = line.id;

  return _document || jsonb_build_object(
    'lines', _lines,
    'company', (
      select jsonb_build_object(
        'name', name, 'phone', contact_phone, 'email', contact_email, 'address', address, 'vat_number', vat_number,
        'registration_number', registration_number)
      from customers where id = _tenant_id),
    'branch', (
      select jsonb_build_object(
        'name', name, 'phone', contact_phone, 'email', contact_email, 'address', address, 'vat_number', vat_number,
        'registration_number', registration_number)
      from branches where id = _branch_id),
    -- As internal.charges_vat, which no caller of this may ask.
    'charges_vat', (
      select coalesce((select is_vat_registered from branches where id = _branch_id), is_vat_registered)
      from customers where id = _tenant_id),
    'client', (
      select jsonb_build_object(
        'name', name, 'phone', phone, 'email', email, 'address', address, 'vat_number', vat_number,
        'registration_number', registration_number)
      from fin_customers where id = _client_id),
    'client_address', (
      select to_jsonb(place) from (
        select line1, line2, city, province, postal_code, country from client_addresses
        where client_id = _client_id and tenant_id = _tenant_id order by is_default desc, created_at, id limit 1
      ) as place),
    'identifiers', (
      select coalesce(jsonb_agg(
        jsonb_build_object(
          'party', party_type, 'type', identifier_type, 'label', document_label, 'value', identifier_value,
          'issued_at', issued_at, 'expires_at', expires_at)
        order by party_type = 'branch', print_order, created_at, id), '[]')
      from party_identifiers
      where tenant_id = _tenant_id and print_on_documents
        and (party_type, party_id) in (('tenant', _tenant_id), ('branch', _branch_id), ('client', _client_id))),
    'options', (
      select coalesce(jsonb_agg(option_key), '[]') from company_options
      where tenant_id = _tenant_id and branch_id is null and enabled),
    -- The branch's own layout, else the company's, else any there is.
    'layout', (
      select to_jsonb(layout) || jsonb_build_object('bank', (
        select jsonb_build_object(
          'name', name, 'bank_name', bank_name, 'account_number', account_number, 'branch_code', branch_code)
        from bank_accounts where id = layout.bank_account_id))
      from document_layouts as layout
      where tenant_id = _tenant_id and doc_type = p_doc_type
      order by is_default and branch_id is not distinct from _branch_id desc, is_default and branch_id is null desc,
        is_default desc, created_at, id
      limit 1));
end $$;
revoke execute on function document_facts from public, anon;
