-- Imports from files. The page stages all rows of a file, then asks `continue_import` until none is pending: a line that
-- was cut or a lost answer changes nothing in the end. All of this runs with the caller's own rights; what the page doesn't ask
-- for itself stands in a schema that the API doesn't serve.
create schema imports;
grant usage on schema imports to authenticated, service_role;

-- These look for what the rows of a file meet. An import begins with empty tables, and a plan that Postgres made for those
-- would soon read all products for each row: so it makes one each time.

-- The product that has the SKU, and the copy of it that "create new" would make again.
create function imports.match_imported_products(_customer_id uuid, _rows jsonb)
returns table ("row" integer, sku text, existing_id uuid, fault text, copy_fault text)
language sql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
  with incoming as (
    select * from jsonb_to_recordset(_rows) as incoming("row" integer, sku text, barcode text)
  ), code as materialized (
    select product_codes.barcode, product_id, name, sku
    from product_codes join products on products.id = product_id
    where product_codes.customer_id = _customer_id
      and product_codes.barcode = any (array(select barcode from incoming where barcode is not null))
  )
  select distinct on (incoming.row)
    incoming.row, incoming.sku, p.id,
    'Barcode already assigned to "' || holder.name || '" (' || holder.sku || ')',
    case when copy.id is not null then format('SKU "%s" exists too', copy.sku) end
  from incoming
  left join products p on p.customer_id = _customer_id and p.sku = incoming.sku
  left join products copy on p.id is not null and copy.customer_id = _customer_id and copy.sku = incoming.sku || '-LEGACY'
  left join code holder on holder.barcode = incoming.barcode and holder.product_id is distinct from p.id
  order by incoming.row
$$;

-- By the phone number first: it is what tills ask for.
create function imports.match_imported_patrons(_customer_id uuid, _rows jsonb)
returns table ("row" integer, match_key text, match_value text, existing_id uuid)
language sql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
  with incoming as (
    select * from jsonb_to_recordset(_rows) as incoming("row" integer, phone_number text, email text)
  ), named as materialized (
    select distinct on (patrons.email) patrons.email, id
    from patrons
    where customer_id = _customer_id and patrons.email = any (array(select email from incoming where email is not null))
    order by patrons.email, created_at, id
  )
  select
    incoming.row,
    case when p.id is not null then 'phone' when named.id is not null then 'email' end,
    case when p.id is not null then incoming.phone_number else incoming.email end,
    coalesce(p.id, named.id)
  from incoming
  left join patrons p on p.customer_id = _customer_id and p.phone_number = incoming.phone_number
  left join named on named.email = incoming.email
$$;

-- The sale and the product of each line, and the stored line that says the same. Each of those covers one line of the file:
-- a guest may have had the same twice. Those that this import has written or met before don't count.
create function imports.match_imported_lines(_customer_id uuid, _branch_id uuid, _rows jsonb, _batch_id uuid default null)
returns table ("row" integer, sale_id uuid, product_id uuid, existing_id uuid, fault text)
language sql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
  with incoming as (
    select
      "row", sale_legacy_id, product_legacy_id, product_sku, quantity, unit_price_incl_vat as unit_price,
      round(line_total_incl_vat, 2) as subtotal
    from jsonb_to_recordset(_rows) as incoming(
      "row" integer, sale_legacy_id text, product_legacy_id text, product_sku text, quantity numeric,
      unit_price_incl_vat numeric, line_total_incl_vat numeric)
  ), sale as materialized (
    select distinct on (legacy_id) legacy_id, id
    from sales
    where branch_id = _branch_id and legacy_source = 'csv' and legacy_id = any (array(select sale_legacy_id from incoming))
    order by legacy_id, created_at, id
  ), product as materialized (
    select distinct on (legacy_id) legacy_id, id
    from products
    where customer_id = _customer_id and legacy_id = any (array(select product_legacy_id from incoming))
    order by legacy_id, created_at, id
  ), line as (
    select
      incoming.row, sale.id as sale_id, coalesce(product.id, by_sku.id) as product_id, quantity, unit_price, subtotal,
      case
        when sale.id is null then format('Parent sale not found for legacy_id %s', sale_legacy_id)
        when coalesce(product.id, by_sku.id) is null then
          format('Product not found for legacy_id %s', coalesce(product_legacy_id, product_sku))
      end as fault,
      row_number() over (
        partition by sale.id, coalesce(product.id, by_sku.id), quantity, unit_price, subtotal order by incoming.row
      ) as place
    from incoming
    left join sale on sale.legacy_id = sale_legacy_id
    left join product on product.legacy_id = product_legacy_id
    -- A product that was here before the import, and was left as it is, has no number of the old system.
    left join products by_sku
      on product.id is null and by_sku.customer_id = _customer_id and by_sku.sku = product_sku
  ), stored as (
    select
      id, i.sale_id, i.product_id, quantity, unit_price, subtotal,
      row_number() over (partition by i.sale_id, i.product_id, quantity, unit_price, subtotal order by id) as place
    from sale_items i
    where i.sale_id in (select line.sale_id from line)
      and is_historical
      and not exists (select from csv_import_staging where record_id = i.id and batch_id = _batch_id)
  )
  select line.row, line.sale_id, line.product_id, stored.id, line.fault
  from line left join stored
    on (stored.sale_id, stored.product_id, stored.quantity, stored.unit_price, stored.subtotal, stored.place)
      = (line.sale_id, line.product_id, line.quantity, line.unit_price, line.subtotal, line.place)
$$;

-- Only what is new to the branch: another branch's old system may have used the same ids.
create function imports.match_imported_sales(_branch_id uuid, _rows jsonb) returns table ("row" integer, existing_id uuid)
language sql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
  with incoming as (
    select * from jsonb_to_recordset(_rows) as incoming("row" integer, legacy_id text)
  ), known as materialized (
    select distinct on (sales.legacy_id) sales.legacy_id, id
    from sales
    where branch_id = _branch_id and legacy_source = 'csv' and sales.legacy_id = any (array(select legacy_id from incoming))
    order by sales.legacy_id, created_at, id
  )
  select incoming.row, known.id from incoming left join known using (legacy_id)
$$;

-- The product by its SKU, or else by its name; and whether the code leads to it already.
create function imports.match_imported_barcodes(_customer_id uuid, _rows jsonb)
returns table ("row" integer, product_id uuid, is_known boolean, fault text)
language sql stable set search_path = public set plan_cache_mode = force_custom_plan as $$
  with incoming as (
    select * from jsonb_to_recordset(_rows) as incoming("row" integer, sku text, product_name text, barcode text)
  ), named as materialized (
    select distinct on (name) name, id
    from products
    where customer_id = _customer_id and name = any (array(select product_name from incoming))
    order by name, created_at, id
  ), code as materialized (
    select distinct on (product_codes.barcode) product_codes.barcode, product_codes.product_id, name
    from product_codes join products on products.id = product_codes.product_id
    where product_codes.customer_id = _customer_id and product_codes.barcode = any (array(select barcode from incoming))
    order by product_codes.barcode, products.created_at, products.id
  )
  select
    incoming.row, coalesce(p.id, named.id), code.product_id is not null,
    case
      when coalesce(p.id, named.id) is null then
        format('No product matched (sku "%s" / name "%s")', incoming.sku, product_name)
      when code.product_id <> coalesce(p.id, named.id) then
        format('Barcode %s already belongs to "%s" — rejected', incoming.barcode, code.name)
    end
  from incoming
  left join products p on p.customer_id = _customer_id and p.sku = incoming.sku
  left join named on named.name = product_name
  left join code on code.barcode = incoming.barcode
$$;

-- What the rows of a file would meet, so that the preview can tell the result: the record that a row would overwrite, or
-- why it would be refused. Rows that meet nothing are left out. One value, for thousands of rows may meet something.
create function check_import(_entity_type text, _customer_id uuid, _rows jsonb, _branch_id uuid default null) returns json
language plpgsql stable set search_path = public as $$
begin
  return coalesce(case _entity_type
    when 'products' then (
      select json_agg(json_build_object(
        'row', "row", 'match_key', 'sku', 'match_value', met.sku, 'fault', fault, 'copy_fault', copy_fault,
        'existing', case when p.id is not null then json_build_object(
          'id', p.id, 'sku', p.sku, 'name', p.name, 'base_price', p.base_price, 'category', p.category) end))
      from imports.match_imported_products(_customer_id, _rows) met left join products p on p.id = existing_id
      where existing_id is not null or fault is not null)
    when 'patrons' then (
      select json_agg(json_build_object(
        'row', "row", 'match_key', match_key, 'match_value', match_value,
        'copy_fault', case match_key when 'phone' then 'Only one patron can have this phone number' end,
        'existing', json_build_object(
          'id', p.id, 'name', p.name, 'phone_number', p.phone_number, 'email', p.email,
          'cumulative_spend', p.cumulative_spend)))
      from imports.match_imported_patrons(_customer_id, _rows) met join patrons p on p.id = existing_id)
    when 'sales' then (
      select json_agg(json_build_object('row', "row", 'is_known', true))
      from imports.match_imported_sales(_branch_id, _rows) where existing_id is not null)
    when 'sale_items' then (
      select json_agg(json_build_object('row', "row", 'is_known', existing_id is not null, 'fault', fault))
      from imports.match_imported_lines(_customer_id, _branch_id, _rows) where existing_id is not null or fault is not null)
    when 'barcodes' then (
      select json_agg(json_build_object('row', "row", 'is_known', is_known, 'fault', fault))
      from imports.match_imported_barcodes(_customer_id, _rows) where is_known or fault is not null)
  end, '[]');
end $$;
revoke execute on function check_import from public, anon;

-- What an import may change in a record that it overwrites.
create function imports.imported_columns(_entity_type text) returns text[] language sql immutable as $$
  select case _entity_type
    when 'products' then '{
      id, name, category, category_id, retail_incl, base_price, cost_excl, sold_unit, barcode, is_active,
      legacy_id, legacy_source, import_batch_id}'::text[]
    when 'patrons' then '{
      id, name, phone_number, email, date_of_birth, loyalty_points, legacy_lifetime_spend, legacy_visit_count,
      legacy_id, legacy_source, import_batch_id}'
  end
$$;

create function imports.imported_part(_record jsonb, _entity_type text) returns jsonb language sql immutable as $$
  select jsonb_object_agg(key, value) from jsonb_each(_record) where key = any (imports.imported_columns(_entity_type))
$$;

-- Of a record as it is now. Columns that a later release adds are empty, and don't count.
create function imports.import_fingerprint(_record jsonb) returns text language sql immutable as $$
  select md5(jsonb_strip_nulls(_record)::text)
$$;

-- What a row comes to. It is judged by what is there now: since the preview, somebody else may have imported the same file,
-- and what nobody has decided about is left alone.
create function imports.outcome_of_row(_existing_id uuid, _decision text) returns text language sql immutable as $$
  select case
    when _existing_id is null or _decision = 'create_new' then 'created'
    when _decision = 'overwrite' then 'updated'
    else 'skipped'
  end
$$;

create function imports.staged_rows(_batch_id uuid, _part integer[]) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(mapped_payload || jsonb_build_object('row', row_number))
  from csv_import_staging where batch_id = _batch_id and row_number = any (_part)
$$;

create function imports.import_products(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
declare
  _incoming constant jsonb := imports.staged_rows(_batch.id, _part);
begin
  with met as (
    update csv_import_staging s
    set validation_status = imports.outcome_of_row(existing_id, decision),
        record_id = case imports.outcome_of_row(existing_id, decision) when 'created' then gen_random_uuid() else existing_id end,
        validation_errors = case when existing_id is not null and decision is null
          then jsonb_build_array(format('SKU "%s" was added by somebody else meanwhile', sku)) end
    from imports.match_imported_products(_batch.customer_id, _incoming)
    where s.batch_id = _batch.id and s.row_number = "row"
    returning existing_id, sku, mapped_payload, coalesce(decision, 'skip') as decision
  )
  insert into csv_import_collisions (
    batch_id, entity_type, match_key, match_value, record_id, existing_snapshot, incoming_snapshot, decision, decided_by,
    decided_at
  )
  select
    _batch.id, 'products', 'sku', met.sku, p.id, imports.imported_part(to_jsonb(p), 'products'), mapped_payload, decision,
    _batch.created_by, now()
  from met join products p on p.id = existing_id;

  -- What the file doesn't say stays.
  update products p set
    name = coalesce(r.name, p.name),
    category = coalesce(r.category, p.category),
    retail_incl = coalesce(r.base_price_incl_vat, p.retail_incl),
    cost_excl = coalesce(r.cost_excl_vat, p.cost_excl),
    sold_unit = coalesce(r.unit, p.sold_unit),
    barcode = coalesce(r.barcode, p.barcode),
    is_active = coalesce(r.is_active, true),
    legacy_id = coalesce(r.legacy_id, p.legacy_id),
    legacy_source = _batch.legacy_source,
    import_batch_id = _batch.id
  from csv_import_staging s, jsonb_to_record(s.mapped_payload) as r(
    legacy_id text, name text, category text, base_price_incl_vat numeric, cost_excl_vat numeric, unit text, barcode text,
    is_active boolean)
  where s.batch_id = _batch.id and s.row_number = any (_part) and s.validation_status = 'updated' and p.id = s.record_id;

  insert into products (
    id, customer_id, sku, name, category, retail_incl, base_price, cost_excl, sold_unit, barcode, is_active, product_type,
    legacy_id, legacy_source, import_batch_id
  )
  select
    record_id, _batch.customer_id, case decision when 'create_new' then r.sku || '-LEGACY' else r.sku end, name, category,
    base_price_incl_vat, base_price, cost_excl_vat, coalesce(unit, 'each'),
    -- A code leads to one product. The one that has it keeps it.
    case when decision = 'create_new' and exists (
      select from product_codes where customer_id = _batch.customer_id and barcode = r.barcode) then null else barcode end,
    coalesce(is_active, true), product_type, legacy_id, _batch.legacy_source, _batch.id
  from csv_import_staging s, jsonb_to_record(s.mapped_payload) as r(
    legacy_id text, sku text, name text, category text, base_price_incl_vat numeric, base_price numeric,
    cost_excl_vat numeric, unit text, barcode text, is_active boolean, product_type text)
  where s.batch_id = _batch.id and s.row_number = any (_part) and s.validation_status = 'created';
end $$;

create function imports.import_categories(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
begin
  update csv_import_staging set validation_status = 'created', record_id = gen_random_uuid()
  where batch_id = _batch.id and row_number = any (_part);

  insert into product_categories (
    id, customer_id, name, display_order, is_active, legacy_id, legacy_source, import_batch_id
  )
  select
    record_id, _batch.customer_id, name, coalesce(display_order, 0), coalesce(is_active, true), legacy_id,
    _batch.legacy_source, _batch.id
  from csv_import_staging s, jsonb_to_record(s.mapped_payload) as r(
    legacy_id text, name text, display_order numeric, is_active boolean)
  where s.batch_id = _batch.id and s.row_number = any (_part);
end $$;

create function imports.import_patrons(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
declare
  _incoming constant jsonb := (
    select jsonb_agg(jsonb_build_object(
      'row', row_number, 'email', mapped_payload -> 'email',
      'phone_number', coalesce(mapped_payload ->> 'phone_number', 'legacy-' || (mapped_payload ->> 'legacy_id'))))
    from csv_import_staging where batch_id = _batch.id and row_number = any (_part));
begin
  with met as (
    update csv_import_staging s
    set validation_status = imports.outcome_of_row(existing_id, decision),
        record_id = case imports.outcome_of_row(existing_id, decision) when 'created' then gen_random_uuid() else existing_id end,
        validation_errors = case when existing_id is not null and decision is null
          then jsonb_build_array(format('%s was added by somebody else meanwhile', match_value)) end
    from imports.match_imported_patrons(_batch.customer_id, _incoming)
    where s.batch_id = _batch.id and s.row_number = "row"
    returning existing_id, match_key, match_value, mapped_payload, coalesce(decision, 'skip') as decision
  )
  insert into csv_import_collisions (
    batch_id, entity_type, match_key, match_value, record_id, existing_snapshot, incoming_snapshot, decision, decided_by,
    decided_at
  )
  select
    _batch.id, 'patrons', match_key, match_value, p.id, imports.imported_part(to_jsonb(p), 'patrons'), mapped_payload, decision,
    _batch.created_by, now()
  from met join patrons p on p.id = existing_id;

  -- Points are moved by their own ledger, which says why.
  perform add_loyalty_points(
    p.id, (s.mapped_payload ->> 'loyalty_points')::numeric - loyalty_points, 'adjustment',
    'Import of ' || coalesce(_batch.file_name, 'a file'))
  from csv_import_staging s join patrons p on p.id = s.record_id
  where s.batch_id = _batch.id and s.row_number = any (_part) and s.validation_status = 'updated'
    and (s.mapped_payload ->> 'loyalty_points')::numeric <> loyalty_points;

  update patrons p set
    name = coalesce(r.name, p.name),
    phone_number = coalesce(r.phone_number, p.phone_number),
    email = coalesce(r.email, p.email),
    date_of_birth = coalesce((r.date_of_birth at time zone interval '2 hours')::date, p.date_of_birth),
    legacy_lifetime_spend = coalesce(lifetime_spend, legacy_lifetime_spend),
    legacy_visit_count = coalesce(visit_count, legacy_visit_count),
    legacy_id = coalesce(r.legacy_id, p.legacy_id),
    legacy_source = _batch.legacy_source,
    import_batch_id = _batch.id
  from csv_import_staging s, jsonb_to_record(s.mapped_payload) as r(
    legacy_id text, name text, phone_number text, email text, date_of_birth timestamptz, lifetime_spend numeric,
    visit_count numeric)
  where s.batch_id = _batch.id and s.row_number = any (_part) and s.validation_status = 'updated' and p.id = s.record_id;

  insert into patrons (
    id, customer_id, name, phone_number, email, date_of_birth, loyalty_points, legacy_lifetime_spend, legacy_visit_count,
    legacy_id, legacy_source, import_batch_id
  )
  select
    record_id, _batch.customer_id, name, coalesce(phone_number, 'legacy-' || legacy_id), email,
    (date_of_birth at time zone interval '2 hours')::date, coalesce(loyalty_points, 0), coalesce(lifetime_spend, 0),
    coalesce(visit_count, 0), legacy_id, _batch.legacy_source, _batch.id
  from csv_import_staging s, jsonb_to_record(s.mapped_payload) as r(
    legacy_id text, name text, phone_number text, email text, date_of_birth timestamptz, loyalty_points numeric,
    lifetime_spend numeric, visit_count numeric)
  where s.batch_id = _batch.id and s.row_number = any (_part) and s.validation_status = 'created';
end $$;

create function imports.import_sales(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
declare
  _incoming constant jsonb := imports.staged_rows(_batch.id, _part);
begin
  update csv_import_staging s
  set validation_status = imports.outcome_of_row(existing_id, null), record_id = coalesce(existing_id, gen_random_uuid())
  from imports.match_imported_sales(_batch.branch_id, _incoming)
  where s.batch_id = _batch.id and s.row_number = "row";

  insert into sales (
    id, branch_id, total_amount, subtotal, tax_amount, discount_amount, payment_method, payment_status, order_status,
    order_number, created_at, is_historical, legacy_id, legacy_source, import_batch_id
  )
  select
    record_id, _batch.branch_id, total_incl_vat, coalesce(subtotal_excl_vat, total_incl_vat), coalesce(tax_amount, 0),
    coalesce(discount_amount, 0), coalesce(payment_method, 'cash'), 'paid', 'completed',
    coalesce(order_number, 'LEG-' || legacy_id), sale_date, true, legacy_id, _batch.legacy_source, _batch.id
  from csv_import_staging s, jsonb_to_record(s.mapped_payload) as r(
    legacy_id text, order_number text, sale_date timestamptz, total_incl_vat numeric, subtotal_excl_vat numeric,
    tax_amount numeric, discount_amount numeric, payment_method text)
  where s.batch_id = _batch.id and s.row_number = any (_part) and s.validation_status = 'created';
end $$;

create function imports.import_sale_items(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
declare
  _incoming constant jsonb := imports.staged_rows(_batch.id, _part);
begin
  with met as (
    update csv_import_staging s
    set validation_status = case when fault is null then imports.outcome_of_row(existing_id, null) else 'invalid' end,
        validation_errors = case when fault is not null then jsonb_build_array(fault) end,
        record_id = case when fault is null then coalesce(existing_id, gen_random_uuid()) end
    from imports.match_imported_lines(_batch.customer_id, _batch.branch_id, _incoming, _batch.id) as line
    where s.batch_id = _batch.id and s.row_number = "row"
    returning validation_status, record_id, sale_id, product_id, mapped_payload
  )
  insert into sale_items (id, sale_id, product_id, quantity, unit_price, subtotal, is_historical)
  select record_id, sale_id, product_id, quantity, unit_price_incl_vat, line_total_incl_vat, true
  from met, jsonb_to_record(mapped_payload) as r(
    quantity numeric, unit_price_incl_vat numeric, line_total_incl_vat numeric)
  where validation_status = 'created';
end $$;

create function imports.import_barcodes(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
declare
  _incoming constant jsonb := imports.staged_rows(_batch.id, _part);
begin
  with met as (
    update csv_import_staging s
    set validation_status = case when fault is not null then 'invalid' when is_known then 'skipped' else 'created' end,
        validation_errors = case when fault is not null then jsonb_build_array(fault) end,
        record_id = case when fault is null and not is_known then gen_random_uuid() end
    from imports.match_imported_barcodes(_batch.customer_id, _incoming)
    where s.batch_id = _batch.id and s.row_number = "row"
    returning validation_status, record_id, product_id, mapped_payload
  )
  insert into product_barcodes (id, product_id, barcode, barcode_type, pack_qty, label)
  select record_id, product_id, barcode, 'EAN13', coalesce(pack_qty, 1), label
  from met, jsonb_to_record(mapped_payload) as r(barcode text, pack_qty numeric, label text)
  where validation_status = 'created';
end $$;

-- Notes how the records stand that were written, for a roll back.
create function imports.note_imported(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
begin
  if _batch.entity_type not in ('products', 'categories', 'patrons') then return; end if;
  execute format(
    'update csv_import_staging s set written = imports.import_fingerprint(to_jsonb(r)) from %1$I r
     where batch_id = $1 and row_number = any ($2) and validation_status = ''created'' and r.id = record_id',
    imports.imported_table(_batch.entity_type)) using _batch.id, _part;
  if _batch.entity_type = 'categories' then return; end if;
  execute format(
    'update csv_import_collisions c set written_snapshot = imports.imported_part(to_jsonb(r), $3)
     from csv_import_staging s join %1$I r on r.id = s.record_id
     where s.batch_id = $1 and s.row_number = any ($2) and s.validation_status = ''updated''
       and c.batch_id = $1 and c.record_id = r.id',
    imports.imported_table(_batch.entity_type)) using _batch.id, _part, _batch.entity_type;
end $$;

create function imports.imported_table(_entity_type text) returns text language sql immutable as $$
  select case
    when _entity_type = 'categories' then 'product_categories'
    when _entity_type = 'barcodes' then 'product_barcodes'
    when _entity_type in ('products', 'patrons', 'sales', 'sale_items') then _entity_type
  end
$$;

-- Takes records back. What was sold or changed since stays and is switched off; an overwritten record gets back each value
-- that nobody has changed since.
create function imports.take_back_imported(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
declare
  _table constant text := imports.imported_table(_batch.entity_type);
  _in_use constant text := case _batch.entity_type
    when 'products' then 'exists (select from sale_items i where i.product_id = r.id)
      or exists (select from branch_stock b where b.product_id = r.id and quantity <> 0)'
    when 'categories' then 'exists (select from products p where p.category_id = r.id)'
    when 'patrons' then 'exists (select from sales where patron_id = r.id)'
    else 'false'
  end;
  _is_own constant text := case _batch.entity_type
    when 'sales' then 'is_historical and branch_id = $4'
    when 'sale_items' then 'is_historical and exists (select from sales where sales.id = sale_id and branch_id = $4)'
    when 'barcodes' then 'exists (select from products where products.id = product_id and customer_id = $3)'
    else 'customer_id = $3'
  end;
begin
  -- Managers can write these rows, and would else name what an operator shall delete for them in another company.
  execute format(
    'update csv_import_staging set record_id = null
     where batch_id = $1 and row_number = any ($2) and record_id not in (
       select id from %1$I r where %2$s and id in (
         select record_id from csv_import_staging where batch_id = $1 and row_number = any ($2)))', _table, _is_own)
    using _batch.id, _part, _batch.customer_id, _batch.branch_id;
  execute format(
    'update csv_import_staging s set validation_status = ''kept'' from %1$I r
     where batch_id = $1 and row_number = any ($2) and validation_status = ''created'' and r.id = record_id
       and (written <> imports.import_fingerprint(to_jsonb(r)) or %2$s)', _table, _in_use) using _batch.id, _part;
  execute format(
    'delete from %1$I where id in (
       select record_id from csv_import_staging
       where batch_id = $1 and row_number = any ($2) and validation_status = ''created'')', _table) using _batch.id, _part;
  perform imports.switch_off_imported(_batch, _part);

  if _batch.entity_type in ('products', 'patrons') then
    perform imports.restore_overwritten(_batch, _part, _table);
  end if;
  update csv_import_staging
  set validation_status = case validation_status when 'created' then 'removed' else 'restored' end
  where batch_id = _batch.id and row_number = any (_part) and validation_status in ('created', 'updated');
end $$;

create function imports.switch_off_imported(_batch csv_import_batches, _part integer[]) returns void
language plpgsql set search_path = public as $$
begin
  if _batch.entity_type not in ('products', 'categories', 'patrons') then return; end if;
  execute format(
    'update %I set is_active = false where is_active and id in (
       select record_id from csv_import_staging
       where batch_id = $1 and row_number = any ($2) and validation_status = ''kept'')',
    imports.imported_table(_batch.entity_type)) using _batch.id, _part;
end $$;

create function imports.restore_overwritten(_batch csv_import_batches, _part integer[], _table text) returns void
language plpgsql set search_path = public as $$
declare
  _back constant text := format(
    'select r.id, (
         select coalesce(jsonb_object_agg(key, value), ''{}'') from jsonb_each(existing_snapshot)
         where to_jsonb(r) -> key = written_snapshot -> key) as columns
       from csv_import_staging s
       join csv_import_collisions c on c.batch_id = s.batch_id and c.record_id = s.record_id
       join %I r on r.id = s.record_id
       where s.batch_id = $1 and s.row_number = any ($2) and s.validation_status = ''updated''', _table);
begin
  if _batch.entity_type = 'patrons' then
    execute format(
      'select add_loyalty_points(
           p.id, (columns ->> ''loyalty_points'')::numeric - loyalty_points, ''adjustment'', ''Import taken back'')
         from (%s) back join patrons p using (id)
         where (columns ->> ''loyalty_points'')::numeric <> loyalty_points', _back) using _batch.id, _part;
  end if;
  -- All in one statement: a changed price makes listings and tills follow each time.
  execute format(
    'update %1$I r set (%2$s) = (select %2$s from jsonb_populate_record(r, columns - ''loyalty_points''))
       from (%3$s) back where back.id = r.id',
    _table, (
      select string_agg(name, ', ') from unnest(imports.imported_columns(_batch.entity_type)) name
      where name not in ('id', 'loyalty_points')), _back) using _batch.id, _part;
end $$;

-- The next rows of an import, or of taking it back. Where one is refused the others go on: those written together are tried
-- again in ever smaller groups, until it stands alone.
create function imports.work_off_import(_batch csv_import_batches, _is_roll_back boolean) returns void
language plpgsql set search_path = public as $$
declare
  -- Tills that sell meanwhile wait for these on the embedded backend's one connection, a tenth of a second each time.
  _most constant integer := 200;
  _waiting integer[] := array(
    select row_number from csv_import_staging
    where batch_id = _batch.id
      and validation_status = any (case when _is_roll_back then '{created,updated}'::text[] else '{pending}' end)
    order by row_number
    limit _most);
  _size integer := _most;
  _part integer[];
  _said text;
begin
  while _waiting <> '{}' loop
    _part := _waiting[:_size];
    begin
      if _is_roll_back then
        perform imports.take_back_imported(_batch, _part);
      else
        execute format('select imports.%I($1, $2)', 'import_' || _batch.entity_type) using _batch, _part;
        perform imports.note_imported(_batch, _part);
      end if;
      _waiting := _waiting[_size + 1:];
      _size := _size * 2;
    exception
      -- Faults of the row itself. A missing right or a lost lock is none.
      when data_exception or integrity_constraint_violation or raise_exception or sqlstate 'P0SKU' then
        if cardinality(_part) > 1 then
          _size := greatest(least(_size, cardinality(_part)) / 5, 1);
        else
          get stacked diagnostics _said = message_text;
          update csv_import_staging
          set validation_status = case when _is_roll_back then 'kept' else 'invalid' end,
              validation_errors = jsonb_build_array(_said)
          where batch_id = _batch.id and row_number = _part[1];
          if _is_roll_back then perform imports.switch_off_imported(_batch, _part); end if;
          _waiting := _waiting[2:];
        end if;
    end;
  end loop;
end $$;

-- Holds the import, and all others of the company: two that write the same SKUs and codes in different orders would each
-- wait for the other.
create function imports.lock_import(_batch_id uuid) returns csv_import_batches
language plpgsql set search_path = public as $$
declare
  _batch csv_import_batches;
begin
  select * into _batch from csv_import_batches where id = _batch_id for update;
  if not found then
    raise exception 'This import doesn''t exist any more' using errcode = 'no_data_found';
  end if;
  if imports.imported_table(_batch.entity_type) is null then
    raise exception 'Nobody can import "%"', _batch.entity_type using errcode = '22023';
  end if;
  perform pg_advisory_xact_lock(hashtextextended('import of ' || _batch.customer_id, 0));
  return _batch;
end $$;

-- Writes the next rows. All are done when the status is no longer "validated"; asked again then, it changes nothing.
create function continue_import(_batch_id uuid) returns csv_import_batches
language plpgsql set search_path = public as $$
declare
  _batch csv_import_batches := imports.lock_import(_batch_id);
  _staged integer;
  _pending integer;
begin
  if _batch.status <> 'validated' then return _batch; end if;
  if _batch.branch_id is null and _batch.entity_type in ('sales', 'sale_items') then
    raise exception 'Choose the branch that these sales belong to' using errcode = '22023';
  end if;
  select count(*) into _staged from csv_import_staging where batch_id = _batch_id;
  if _staged < _batch.total_rows then
    raise exception 'Only % of % rows have arrived: choose the file again', _staged, _batch.total_rows using errcode = '22023';
  end if;
  perform imports.work_off_import(_batch, false);

  select
    count(*) filter (where validation_status in ('created', 'updated')),
    count(*) filter (where validation_status = 'updated'),
    count(*) filter (where validation_status = 'skipped'),
    count(*) filter (where validation_status = 'invalid') - _batch.invalid_rows,
    count(*) filter (where validation_status = 'pending')
    into _batch.committed_rows, _batch.overwritten_rows, _batch.skipped_rows, _batch.failed_rows, _pending
    from csv_import_staging where batch_id = _batch_id;
  if _pending = 0 then
    _batch.status := case
      when _batch.failed_rows > 0 and _batch.committed_rows = _batch.overwritten_rows then 'failed' else 'committed' end;
    _batch.committed_at := now();
  end if;
  update csv_import_batches set
    status = _batch.status, committed_at = _batch.committed_at, committed_rows = _batch.committed_rows,
    overwritten_rows = _batch.overwritten_rows, skipped_rows = _batch.skipped_rows, failed_rows = _batch.failed_rows
  where id = _batch_id;
  return _batch;
end $$;
revoke execute on function continue_import from public, anon;

-- Takes back the next rows, and all are done when the status is "rolled_back".
create function roll_back_import(_batch_id uuid) returns csv_import_batches
language plpgsql set search_path = public as $$
declare
  _batch csv_import_batches;
begin
  if not access.is_operator() then
    raise exception 'Only a global administrator can take an import back' using errcode = '42501';
  end if;
  _batch := imports.lock_import(_batch_id);
  if _batch.status = 'rolled_back' then
    return _batch;
  elsif _batch.status <> 'rolling_back' and coalesce(_batch.committed_at, _batch.created_at) < now() - interval '7 days' then
    raise exception 'An import can be taken back within 7 days' using errcode = '22023';
  end if;
  perform imports.work_off_import(_batch, true);
  _batch.status := case when exists (
    select from csv_import_staging where batch_id = _batch_id and validation_status in ('created', 'updated')
  ) then 'rolling_back' else 'rolled_back' end;
  update csv_import_batches set status = _batch.status where id = _batch_id;
  return _batch;
end $$;
revoke execute on function roll_back_import from public, anon;
