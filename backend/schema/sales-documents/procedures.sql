-- Quotes, orders, deliveries, invoices and money of a company's clients. What moves goods or money is written here, each
-- step whole or not at all, and called by the server function `sales-documents`, which knows who may.
--
-- All of these lock in one order: the client, the order, serial units, invoices, the counter of their numbers, accounts.

create function internal.book_of(_branch_id uuid) returns uuid
language sql stable set search_path = public as $$
  select coalesce(
    book_id, (select id from accounting_books as book where book.customer_id = branches.customer_id order by created_at, id limit 1))
  from branches where id = _branch_id
$$;

-- Whether the caller manages the finances of the branch whose goods or money a document moves, and may write into its book: that
-- of the branch, or one that he keeps. A document without a branch is that of whoever keeps its book, and what stands in no book
-- that of whoever keeps all of the company's.
create function internal.keeps_finances(_tenant_id uuid, _branch_id uuid default null, _book_id uuid default null) returns boolean
language sql stable set search_path = public as $$
  select coalesce(
    case
      when _branch_id is not null
        then _branch_id = any (access.branches('manager', '{manage_finance}')) and _tenant_id = any (access.tenants())
      else _book_id is not null or access.keeps_company(_tenant_id)
    end
    and (_book_id is null or _book_id = internal.book_of(_branch_id)
      or _book_id = any (access.books('manager', '{manage_finance}'))), false)
$$;

-- What a client owes: his invoices, less what he has paid and what posted credit notes give back. Below zero his money lies
-- with the company.
create function internal.client_outstanding(_client_id uuid) returns numeric
language sql stable set search_path = public as $$
  select
    coalesce((select sum(total_amount) from sales_invoices where customer_id = _client_id and voided_at is null), 0)
    - coalesce((select sum(amount) from payments_received where customer_id = _client_id), 0)
    - coalesce((select sum(amount) from credit_notes where customer_id = _client_id and status = 'posted'), 0)
$$;

-- What he was promised and has no invoice for.
create function internal.client_ordered(_client_id uuid, _except_order uuid default null) returns numeric
language sql stable set search_path = public as $$
  select coalesce(round(sum(
    (line_total_excl + line.vat_amount) * (quantity_ordered - quantity_cancelled - quantity_invoiced) / quantity_ordered), 2), 0)
  from sales_orders join sales_order_lines as line on sales_order_id = sales_orders.id
  where client_id = _client_id and sales_orders.id is distinct from _except_order and not is_sandbox
    and status not in ('draft', 'closed', 'cancelled') and quantity_ordered > 0
$$;

-- Whether a document may go to a client. What other orders promise him counts, or ten of R900 would pass a limit of R1,000.
-- A limit of 0 is none.
create function internal.client_credit(_client fin_customers, _total numeric, _order_id uuid default null) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'allowed', code is null,
    'code', code,
    'reason', case code when 'on_hold' then _client.hold_reason end,
    'client_name', _client.name,
    'outstanding', outstanding,
    'credit_limit', most,
    'document_total', _total,
    'new_balance', outstanding + _total,
    'excess', case code when 'credit_limit' then outstanding + _total - most end))
  from (
    select
      outstanding, most,
      case when _client.is_on_hold then 'on_hold' when most > 0 and outstanding + _total > most then 'credit_limit' end as code
    from (values (
      internal.client_outstanding(_client.id) + internal.client_ordered(_client.id, _order_id),
      coalesce(_client.credit_limit, 0))) as account(outstanding, most)
  ) as decided
$$;

-- Orders

-- Orders that the caller sees, with their clients' names to search by. Like stock_list it names the schema in each place and
-- sets nothing, so that the planner looks into it.
create function sales_order_list()
returns table (
  id uuid, tenant_id uuid, branch_id uuid, order_number text, client_id uuid, client_name text, client_email text,
  status text, order_date date, required_date date, total_incl numeric, created_at timestamptz
)
language sql stable as $$
  select
    o.id, o.tenant_id, o.branch_id, o.order_number, o.client_id, client.name, client.email, o.status, o.order_date,
    o.required_date, o.total_incl, o.created_at
  from public.sales_orders o left join public.fin_customers client on client.id = o.client_id
$$;
revoke execute on function sales_order_list from public, anon;

-- Makes a draft order of a quote, as long as that stands where the caller saw it, and answers with the order's number. The
-- order's id is the caller's: asked once more after a lost answer, this finds what it has made. What head office has quoted
-- is delivered by the branch that the caller names.
create function convert_quote(_quote_id uuid, _status text, _order_id uuid, _branch_id uuid default null) returns text
language plpgsql set search_path = public as $$
declare
  _quote quotes;
  _client_id uuid;
  _number text;
begin
  select * into _quote from quotes where id = _quote_id for no key update;
  if not found then raise exception 'Quote not found' using errcode = 'check_violation'; end if;
  select order_number into _number from sales_orders where id = _order_id and quote_id = _quote_id;
  if found then return _number; end if;
  if _quote.voided_at is not null or _quote.converted_sale_id is not null or _quote.status <> _status
    or _status not in ('sent', 'accepted') then
    raise exception 'This quote is % already',
      case
        when _quote.voided_at is not null then 'void'
        when _quote.converted_sale_id is not null then 'sold at a till'
        else _quote.status
      end
      using errcode = 'check_violation';
  end if;
  _quote.branch_id := coalesce(_quote.branch_id, _branch_id);
  if _quote.branch_id is null
    and exists (select from quote_items where quote_id = _quote.id and product_id is not null and quantity > 0) then
    raise exception 'Open the branch that delivers these goods, and make the order there'
      using errcode = 'check_violation';
  end if;

  -- An earlier release wrote down his name alone.
  _client_id := coalesce(_quote.client_id, (
    select (array_agg(id))[1] from fin_customers
    where tenant_id = _quote.tenant_id and is_active and name = _quote.customer_name
      and (email, phone) is not distinct from (_quote.customer_email, _quote.customer_phone)
    having count(*) = 1));
  -- Who buys on an invoice has an account: money could else never be received for it.
  if _client_id is null then
    insert into fin_customers (tenant_id, branch_id, client_code, name, email, phone)
    values (
      _quote.tenant_id, _quote.branch_id, next_document_number(_quote.tenant_id, _quote.branch_id, 'client', 'CL'),
      _quote.customer_name, _quote.customer_email, _quote.customer_phone)
    returning id into _client_id;
  end if;
  _number := next_document_number(_quote.tenant_id, _quote.branch_id, 'sales_order', 'SO');
  insert into sales_orders (
    id, tenant_id, branch_id, book_id, client_id, quote_id, order_number, subtotal_excl, vat_amount, total_incl, notes)
  values (
    _order_id, _quote.tenant_id, _quote.branch_id,
    coalesce(
      (select book_id from branches where id = _quote.branch_id),
      (select id from accounting_books where customer_id = _quote.tenant_id order by created_at, id limit 1)),
    _client_id, _quote.id, _number, _quote.subtotal, _quote.vat_amount, _quote.total_amount, _quote.notes);
  insert into sales_order_lines (
    tenant_id, sales_order_id, line_no, product_id, description, quantity_ordered, unit_price_excl, discount_percent,
    vat_rate, vat_amount, line_total_excl)
  select
    _quote.tenant_id, _order_id, coalesce(line_no, row_number() over (order by created_at, id)), product_id, description,
    quantity, unit_price, discount_percent, rate, coalesce(vat_amount, round(excl * rate / 100, 2)), excl
  from quote_items
  -- Quotes that came with an import may have no totals of their lines.
  cross join lateral (
    select
      coalesce(vat_rate, 15) as rate,
      coalesce(line_total_excl, round(quantity * unit_price * (1 - discount_percent / 100), 2)) as excl
  ) as line
  where quote_id = _quote.id and quantity > 0;
  update quotes set status = 'converted' where id = _quote.id;
  return _number;
end $$;
revoke execute on function convert_quote from public, anon;

-- Serial units that a document names must still be there for it: a till may have sold one since it was picked.
create function internal.refuse_missing_units(_units uuid[]) returns void
language plpgsql set search_path = public as $$
declare
  _gone text;
begin
  perform from stock_units where id = any (_units) order by id for no key update;
  select string_agg(coalesce(serial_number, unit_number), ', ') into _gone
  from stock_units where id = any (_units) and status not in ('in_stock', 'allocated', 'picked');
  if _gone is not null then
    raise exception 'No longer in stock: %', _gone using errcode = 'check_violation';
  end if;
end $$;

-- Sets aside for an order what hasn't left for it yet, in place of what was set aside before.
create function internal.set_aside(_order sales_orders, _reason text) returns void
language sql set search_path = public as $$
  update stock_allocations set released = true, released_at = now(), release_reason = _reason
  where source_id = _order.id and not released;
  with line as (
    select
      id, product_id, quantity_ordered - quantity_cancelled - greatest(quantity_delivered, quantity_invoiced) as quantity
    from sales_order_lines
    where sales_order_id = _order.id and product_id is not null and _order.status not in ('draft', 'closed', 'cancelled')
  ), unit as (
    select line.id as line_id, picked.unit_id
    from line
    join document_line_units as picked on doc_type = 'sales_order' and doc_line_id = line.id
    join stock_units on stock_units.id = unit_id and status in ('allocated', 'picked')
    where not exists (
      select from document_line_units as sent join delivery_notes on delivery_notes.id = sent.doc_id
      where sent.unit_id = picked.unit_id and sent.doc_type = 'delivery_note' and voided_at is null)
  )
  insert into stock_allocations (
    tenant_id, branch_id, product_id, unit_id, quantity, source_type, source_id, source_line_id, is_sandbox)
  select
    _order.tenant_id, _order.branch_id, line.product_id, part.unit_id, part.quantity, 'sales_order', _order.id, line.id,
    _order.is_sandbox
  from line
  cross join lateral (
    select unit_id, 1 as quantity from unit where line_id = line.id
    union all
    select null, line.quantity - (select count(*) from unit where line_id = line.id)
  ) as part(unit_id, quantity)
  where part.quantity > 0 and line.quantity > 0
$$;

-- After each step: where the order stands now, what it still needs from the shelf, and what has left the shelf for it.
create function internal.follow_order(_order_id uuid, _person uuid, _reason text) returns void
language plpgsql set search_path = public as $$
declare
  _order sales_orders;
begin
  update sales_orders set status = coalesce(progress.status, 'confirmed')
  from (
    select case
      when bool_and(quantity_invoiced >= wanted) then 'invoiced'
      when bool_and(quantity_delivered >= wanted) then 'delivered'
      when bool_or(quantity_delivered > 0) then 'part_delivered'
      when bool_and(quantity_picked >= wanted) then 'picked'
      when bool_or(quantity_picked > 0) then 'picking'
    end as status
    from (
      select *, quantity_ordered - quantity_cancelled as wanted from sales_order_lines where sales_order_id = _order_id
    ) as line
    where wanted > 0
  ) as progress
  where id = _order_id and voided_at is null
  returning sales_orders.* into _order;
  if not found then
    select * into _order from sales_orders where id = _order_id;
  end if;
  perform internal.set_aside(_order, _reason);
  perform internal.settle_stock('sales_order', _order_id, _person, _order.is_sandbox);
end $$;

-- Lines as no page writes them. The rounding of a whole line may stand with a part of it, so a few cents are none of it.
-- `_lines` are {quantity, vat_rate, vat_amount, line_total_excl}, and `reckoned`: what the total should be, where that is known.
create function internal.refuse_unsound_lines(_lines jsonb) returns void
language plpgsql immutable set search_path = public as $$
begin
  if _lines is null or exists (
    select from jsonb_to_recordset(_lines) as line(
      quantity numeric, vat_rate numeric, vat_amount numeric, line_total_excl numeric, reckoned numeric)
    where (
      quantity > 0 and line_total_excl >= 0 and vat_rate in (0, 15)
      and abs(vat_amount - line_total_excl * vat_rate / 100) < 0.05
      and abs(line_total_excl - coalesce(reckoned, line_total_excl)) < 0.05) is not true) then
    raise exception 'Correct the lines first: each has a quantity, VAT of 15%% or 0%%, and the total that these make'
      using errcode = 'check_violation';
  end if;
end $$;

-- What a draft comes to. Its lines alone say so: the page that wrote it may have written anything else beside them, and nothing
-- has been done for it yet. Lines that came with an import may have no totals.
create function internal.total_draft(_order_id uuid) returns numeric
language plpgsql set search_path = public as $$
declare
  _total numeric;
begin
  update sales_order_lines set
    vat_rate = rate, line_total_excl = excl, vat_amount = coalesce(line.vat_amount, round(excl * rate / 100, 2)),
    quantity_allocated = 0, quantity_picked = 0, quantity_delivered = 0, quantity_invoiced = 0, quantity_cancelled = 0
  from sales_order_lines as line
  cross join lateral (
    select
      coalesce(line.vat_rate, 15) as rate,
      coalesce(line.line_total_excl, round(internal.line_worth(line), 2)) as excl
  ) as known
  where line.sales_order_id = _order_id and line.id = sales_order_lines.id;
  perform internal.refuse_unsound_lines(jsonb_agg(jsonb_build_object(
    'quantity', quantity_ordered, 'vat_rate', vat_rate, 'vat_amount', vat_amount, 'line_total_excl', line_total_excl,
    'reckoned', internal.line_worth(line))))
  from sales_order_lines as line where sales_order_id = _order_id;
  update sales_orders set subtotal_excl = excl, vat_amount = vat, total_incl = excl + vat
  from (
    select sum(line_total_excl) as excl, sum(vat_amount) as vat from sales_order_lines where sales_order_id = _order_id
  ) as line
  where id = _order_id
  returning total_incl into _total;
  return _total;
end $$;

create function internal.line_worth(_line sales_order_lines) returns numeric
language sql immutable as $$
  select _line.quantity_ordered * _line.unit_price_excl * (100 - _line.discount_percent) / 100
$$;

create function internal.confirm_order(_order sales_orders, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _units constant uuid[] := array(
    select unit_id from document_line_units where doc_type = 'sales_order' and doc_id = _order.id and unit_id is not null);
begin
  perform internal.refuse_missing_units(_units);
  perform internal.move_units(
    _units, '{"status": "allocated"}',
    jsonb_build_object(
      'event_type', 'allocated', 'source_type', 'sales_order', 'source_id', _order.id, 'actor_id', _person));
  update sales_order_lines set quantity_allocated = quantity_ordered - quantity_cancelled where sales_order_id = _order.id;
  perform internal.follow_order(_order.id, _person, 'confirmed');
end $$;

-- What is to be moved of each line of an order: all that is left of it, or as much as was asked for by line id.
create function internal.order_parts(_order_id uuid, _done text, _wanted jsonb)
returns table (line_id uuid, place bigint, done numeric, quantity numeric)
language plpgsql stable set search_path = public as $$
declare
  _refused text;
begin
  select string_agg(format('Only %s of %s is left', trim_scale(greatest(line.rest, 0)), line.description), '. ') into _refused
  from (
    select id, description,
      quantity_ordered - quantity_cancelled - case _done when 'delivered' then quantity_delivered else quantity_invoiced end as rest
    from sales_order_lines where sales_order_id = _order_id
  ) as line
  where (_wanted ->> line.id::text)::numeric > line.rest;
  if _refused is not null then raise exception '%', _refused using errcode = 'check_violation'; end if;
  return query
    select * from (
      select
        id, row_number() over (order by line_no, created_at, id),
        case _done when 'delivered' then quantity_delivered else quantity_invoiced end as before,
        case when _wanted is not null then coalesce((_wanted ->> id::text)::numeric, 0)
          else quantity_ordered - quantity_cancelled
            - case _done when 'delivered' then quantity_delivered else quantity_invoiced end
        end as part
      from sales_order_lines where sales_order_id = _order_id
    ) as line
    where part > 0;
  if not found then
    raise exception 'Nothing left to % on this order', case _done when 'delivered' then 'deliver' else 'invoice' end
      using errcode = 'check_violation';
  end if;
end $$;

-- A line is worth what it was sold for, also in parts: they end where the worth of all up to them does.
create function internal.part_of(_amount numeric, _whole numeric, _before numeric, _part numeric) returns numeric
language sql immutable as $$
  select round(_amount * (_before + _part) / _whole, 2) - round(_amount * _before / _whole, 2)
$$;

-- Carries the serial units of an order over to its note or invoice: those first that the warehouse has picked.
create function internal.carry_units(_doc_type text, _doc_id uuid, _doc_line_id uuid, _order_line_id uuid, _quantity numeric)
returns void language sql set search_path = public as $$
  insert into document_line_units (tenant_id, doc_type, doc_id, doc_line_id, unit_id, is_sandbox)
  select picked.tenant_id, _doc_type, _doc_id, _doc_line_id, unit_id, picked.is_sandbox
  from document_line_units as picked join stock_units on stock_units.id = unit_id
  where picked.doc_type = 'sales_order' and doc_line_id = _order_line_id
    and not exists (
      select from document_line_units as other
      left join delivery_notes on delivery_notes.id = other.doc_id
      left join sales_invoices on sales_invoices.id = other.doc_id
      where other.unit_id = picked.unit_id and other.doc_type = _doc_type
        and coalesce(delivery_notes.voided_at, sales_invoices.voided_at) is null)
  order by
    exists (select from document_line_units as sent where sent.unit_id = picked.unit_id and doc_type = 'delivery_note') desc,
    stock_units.status = 'picked' desc, picked.created_at, picked.id
  limit _quantity
$$;

create function internal.deliver_order(_order sales_orders, _note_id uuid, _wanted jsonb, _person uuid) returns text
language plpgsql set search_path = public as $$
declare
  _part record;
  _number text;
begin
  insert into delivery_notes (id, tenant_id, branch_id, customer_name, created_by)
  values (
    _note_id, _order.tenant_id, _order.branch_id,
    coalesce((select name from fin_customers where id = _order.client_id), 'Customer'), _person);
  for _part in select * from internal.order_parts(_order.id, 'delivered', _wanted) loop
    insert into delivery_note_items (
      tenant_id, delivery_note_id, sales_order_line_id, line_no, product_id, description, quantity, quantity_ordered,
      quantity_picked, unit_price_excl, vat_rate, line_total_excl, picked_by, picked_at)
    select
      tenant_id, _note_id, id, _part.place, product_id, description, _part.quantity, _part.quantity, _part.quantity,
      coalesce(line_total_excl / nullif(quantity_ordered, 0), unit_price_excl), vat_rate,
      internal.part_of(line_total_excl, quantity_ordered, _part.done, _part.quantity), _person, now()
    from sales_order_lines where id = _part.line_id;
    -- What was delivered without a slip needs none any more.
    update sales_order_lines set
      quantity_delivered = quantity_delivered + _part.quantity,
      quantity_picked = greatest(quantity_picked, quantity_delivered + _part.quantity)
    where id = _part.line_id;
    perform internal.carry_units('delivery_note', _note_id, delivery_note_items.id, _part.line_id, _part.quantity)
    from delivery_note_items where delivery_note_id = _note_id and sales_order_line_id = _part.line_id;
  end loop;
  perform internal.follow_order(_order.id, _person, 'delivered');
  _number := next_document_number(_order.tenant_id, _order.branch_id, 'delivery_note', 'DN');
  update delivery_notes set note_number = _number where id = _note_id;
  return _number;
end $$;

-- A note that was made by hand, with what was picked for it: a unit that somebody else has taken meanwhile leaves no half of it.
-- `_lines` have the columns of delivery_note_items and `unit_ids`, `batch_id`.
create function internal.write_note(_given jsonb, _lines jsonb, _person uuid) returns text
language plpgsql set search_path = public as $$
declare
  _note delivery_notes := jsonb_populate_record(null::delivery_notes, _given);
  _number text;
begin
  insert into delivery_notes (id, tenant_id, branch_id, customer_name, delivery_address, notes, created_by)
  values (
    _note.id, _note.tenant_id, _note.branch_id, _note.customer_name, _note.delivery_address, _note.notes, _person);
  with line as (
    select given.*, gen_random_uuid() as new_id, entry -> 'unit_ids' as unit_ids, (entry ->> 'batch_id')::uuid as batch_id, place
    from jsonb_array_elements(_lines) with ordinality as listed(entry, place)
    cross join jsonb_populate_record(null::delivery_note_items, entry) as given
  ), written as (
    insert into delivery_note_items (
      id, tenant_id, delivery_note_id, line_no, product_id, description, quantity, quantity_ordered, quantity_picked,
      unit_price_excl, vat_rate, line_total_excl, picked_by, picked_at)
    select
      new_id, _note.tenant_id, _note.id, place, product_id, description, quantity, quantity, quantity, unit_price_excl,
      vat_rate, line_total_excl, _person, now()
    from line
  )
  insert into document_line_units (tenant_id, doc_type, doc_id, doc_line_id, unit_id, batch_id, quantity)
  select _note.tenant_id, 'delivery_note', _note.id, new_id, unit_id::uuid, null::uuid, 1
  from line cross join jsonb_array_elements_text(nullif(unit_ids, 'null')) as unit_id
  union all
  select _note.tenant_id, 'delivery_note', _note.id, new_id, null, batch_id, quantity from line where batch_id is not null;
  _number := next_document_number(_note.tenant_id, _note.branch_id, 'delivery_note', 'DN');
  update delivery_notes set note_number = _number where id = _note.id;
  return _number;
end $$;

-- Invoices

-- What a document says in the ledger: its worth without VAT by tax code, and the VAT. `_sign` is 1 for an invoice and -1 for a
-- credit note. `_lines` are {product_id, vat_rate, vat_amount, line_total_excl}.
create function internal.journal_of_document(_lines jsonb, _sign integer, _branch_id uuid) returns jsonb
language sql stable set search_path = public as $$
  with line as (
    select
      -- Somebody may sell at 0% what has VAT at the till, to a client abroad.
      case
        when vat_rate > 0 then 'STD'
        -- No VAT return tells of a store that isn't registered, nor of what its tills sell.
        when internal.charges_vat(_branch_id) is false then null
        when internal.tax_code_of(vat_type) = 'EXM' then 'EXM'
        else 'ZER'
      end as code, line_total_excl, vat_amount
    from jsonb_to_recordset(_lines) as given(product_id uuid, vat_rate numeric, vat_amount numeric, line_total_excl numeric)
    left join products on products.id = product_id
  )
  select internal.merged_lines(
    jsonb_build_array(
      jsonb_build_object('account', '1300', 'amount', _sign * sum(line_total_excl + vat_amount)),
      jsonb_build_object('account', '2200', 'tax_code', 'STD', 'amount', -_sign * sum(vat_amount)))
    || jsonb_agg(jsonb_build_object('account', '4100', 'tax_code', code, 'amount', -_sign * line_total_excl)))
  from line
$$;

-- Who invoices names goods by their ids: he could empty a neighbour's shelf. What an order has sent is invoiced with the order.
create function internal.refuse_strange_lines(_tenant_id uuid, _lines jsonb) returns void
language plpgsql set search_path = public as $$
begin
  if exists (
    select from jsonb_to_recordset(_lines) as line(
      product_id uuid, batch_id uuid, unit_ids jsonb, delivery_note_item_id uuid)
    where product_id is not null and not exists (
        select from products where id = line.product_id and customer_id = _tenant_id)
      or batch_id is not null and not exists (
        select from stock_batches as batch
        where id = batch_id and tenant_id = _tenant_id and batch.product_id = line.product_id)
      or delivery_note_item_id is not null and not exists (
        select from delivery_note_items
        where id = delivery_note_item_id and tenant_id = _tenant_id and sales_order_line_id is null)
      or exists (
        select from jsonb_array_elements_text(nullif(unit_ids, 'null')) as unit_id
        where not exists (
          select from stock_units as unit
          where id = unit_id::uuid and tenant_id = _tenant_id and unit.product_id = coalesce(line.product_id, unit.product_id)))) then
    raise exception 'A line names goods that this company doesn''t have' using errcode = 'check_violation';
  end if;
end $$;

create function internal.invoiced_of_item(_item_id uuid) returns numeric
language sql stable set search_path = public as $$
  select coalesce(sum(quantity), 0)
  from sales_invoice_lines as line join sales_invoices as invoice on invoice.id = invoice_id
  where delivery_note_item_id = _item_id and voided_at is null
$$;

-- What an invoice bills of a note takes no goods. So it is what the note has sent, and no more of it than that.
create function internal.refuse_unsent_goods(_invoice_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _refused text;
begin
  perform from delivery_notes
  where id in (
    select delivery_note_id from sales_invoice_lines as line join delivery_note_items as item on item.id = delivery_note_item_id
    where invoice_id = _invoice_id)
  order by id for no key update;
  select string_agg(distinct coalesce(item.description, line.description, 'goods'), ', ') into _refused
  from sales_invoice_lines as line
  join delivery_note_items as item on item.id = line.delivery_note_item_id
  join delivery_notes as note on note.id = item.delivery_note_id
  where line.invoice_id = _invoice_id and (
    note.voided_at is not null or line.product_id is distinct from item.product_id
    or item.quantity < internal.invoiced_of_item(item.id));
  if _refused is not null then
    raise exception 'More than the delivery note has left to invoice: %', _refused using errcode = 'check_violation';
  end if;
end $$;

-- Adds what an invoice bills to its orders, or with `_sign` -1 takes it off again.
create function internal.count_invoiced(_invoice_id uuid, _sign integer, _person uuid, _reason text) returns void
language plpgsql set search_path = public as $$
declare
  _order_id uuid;
begin
  for _order_id in
    with counted as (
      update sales_order_lines set quantity_invoiced = quantity_invoiced + _sign * line.quantity
      from sales_invoice_lines as line
      where line.invoice_id = _invoice_id and sales_order_lines.id = line.sales_order_line_id
      returning sales_order_id
    )
    select distinct sales_order_id from counted order by sales_order_id
  loop
    perform internal.follow_order(_order_id, _person, _reason);
  end loop;
end $$;

-- Makes an invoice of lines that are worked out to the cent, and all that follows from it. `_lines` have the columns of
-- sales_invoice_lines and `unit_ids`, `batch_id`. Its number comes last: the counter is held from then on, and a refusal
-- leaves no gap.
create function internal.issue_invoice(_given jsonb, _lines jsonb, _person uuid) returns text
language plpgsql set search_path = public as $$
declare
  _invoice sales_invoices := jsonb_populate_record(null::sales_invoices, _given);
  _tenant_id constant uuid := (select customer_id from accounting_books where id = _invoice.book_id);
  _units uuid[];
begin
  if exists (select from jsonb_array_elements(_lines) as line where (line ->> 'vat_rate')::numeric not in (0, 15)) then
    raise exception 'VAT is 15%% or 0%%: correct the lines first' using errcode = 'check_violation';
  end if;
  perform internal.refuse_strange_lines(_tenant_id, _lines);
  select sum((line ->> 'line_total_excl')::numeric), sum((line ->> 'vat_amount')::numeric)
  into _invoice.subtotal, _invoice.vat_amount
  from jsonb_array_elements(_lines) as line;
  insert into sales_invoices (
    id, book_id, branch_id, customer_id, invoice_date, due_date, delivery_date, delivery_address, client_reference, notes,
    subtotal, vat_amount, total_amount, created_by)
  select
    _invoice.id, _invoice.book_id, _invoice.branch_id, _invoice.customer_id, day,
    coalesce(_invoice.due_date, day + nullif(client.payment_terms_days, 0)), _invoice.delivery_date,
    _invoice.delivery_address, _invoice.client_reference, _invoice.notes, _invoice.subtotal, _invoice.vat_amount,
    _invoice.subtotal + _invoice.vat_amount, _person
  from coalesce(_invoice.invoice_date, internal.day_of(now())) as day
  left join fin_customers as client on client.id = _invoice.customer_id
  returning * into _invoice;

  insert into sales_invoice_lines (
    tenant_id, invoice_id, sales_order_line_id, delivery_note_item_id, line_no, product_id, description, quantity,
    unit_price_excl, discount_percent, vat_rate, vat_amount, line_total_excl)
  select
    _tenant_id, _invoice.id, sales_order_line_id, delivery_note_item_id, place, product_id, description, quantity,
    unit_price_excl, coalesce(discount_percent, 0), vat_rate, vat_amount, line_total_excl
  from jsonb_array_elements(_lines) with ordinality as listed(entry, place)
  cross join jsonb_populate_record(null::sales_invoice_lines, entry);
  -- A statement of its own: whoever guards the units looks at the line, and at the note that it names.
  insert into document_line_units (tenant_id, doc_type, doc_id, doc_line_id, unit_id, batch_id, quantity)
  select _tenant_id, 'invoice', _invoice.id, line.id, pick.unit_id, pick.batch_id, pick.quantity
  from jsonb_array_elements(_lines) with ordinality as listed(entry, place)
  join sales_invoice_lines as line on invoice_id = _invoice.id and line_no = place
  cross join lateral (
    select unit_id::uuid, null::uuid as batch_id, 1 as quantity
    from jsonb_array_elements_text(nullif(entry -> 'unit_ids', 'null')) as unit_id
    union all
    select null, (entry ->> 'batch_id')::uuid, line.quantity where entry ->> 'batch_id' is not null
  ) as pick;

  perform internal.refuse_unsent_goods(_invoice.id);
  perform internal.carry_units('invoice', _invoice.id, id, sales_order_line_id, quantity)
  from sales_invoice_lines where invoice_id = _invoice.id and sales_order_line_id is not null;
  _units := array(
    select unit_id from document_line_units where doc_type = 'invoice' and doc_id = _invoice.id and unit_id is not null);
  perform internal.refuse_missing_units(_units);
  if _units <> '{}' and _invoice.customer_id is null then
    raise exception
      'Cannot mark serial units sold: the invoice has no client. Assign a client on the invoice first.'
      using errcode = 'check_violation';
  end if;

  perform internal.count_invoiced(_invoice.id, 1, _person, 'invoiced');
  perform internal.settle_stock('sales_invoice', _invoice.id, _person);
  perform internal.move_units(
    _units,
    jsonb_build_object('status', 'sold', 'sold_at', now(), 'sale_id', _invoice.id, 'client_id', _invoice.customer_id),
    jsonb_build_object(
      'event_type', 'sold', 'source_type', 'invoice', 'source_id', _invoice.id, 'actor_id', _person,
      'notes', 'Sold via invoice ' || _invoice.id));

  _invoice.invoice_number := next_document_number(_tenant_id, _invoice.branch_id, 'tax_invoice', 'INV');
  update sales_invoices set invoice_number = _invoice.invoice_number where id = _invoice.id;
  perform internal.write_journal(
    _invoice.book_id,
    jsonb_build_object(
      'branch_id', _invoice.branch_id, 'entry_date', _invoice.invoice_date,
      'description', 'Invoice ' || _invoice.invoice_number, 'reference', _invoice.invoice_number,
      'source_module', 'sales', 'source_type', 'sales_invoice', 'source_id', _invoice.id, 'created_by', _person),
    internal.journal_of_document(_lines, 1, _invoice.branch_id));
  return _invoice.invoice_number;
end $$;

create function internal.invoice_order(_order sales_orders, _invoice_id uuid, _wanted jsonb, _person uuid) returns text
language plpgsql set search_path = public as $$
declare
  _lines jsonb;
begin
  if _order.book_id is null then
    raise exception 'Sales order has no accounting book; open the order and set a book first.' using errcode = 'check_violation';
  elsif _order.is_sandbox then
    raise exception 'This order was made in test mode and can''t be invoiced' using errcode = 'check_violation';
  end if;
  select jsonb_agg(jsonb_build_object(
    'sales_order_line_id', id, 'product_id', product_id, 'description', description, 'quantity', part.quantity,
    'unit_price_excl', unit_price_excl, 'discount_percent', discount_percent, 'vat_rate', coalesce(vat_rate, 15),
    'vat_amount', internal.part_of(vat_amount, quantity_ordered, part.done, part.quantity),
    'line_total_excl', internal.part_of(line_total_excl, quantity_ordered, part.done, part.quantity)
  ) order by part.place)
  into _lines
  from internal.order_parts(_order.id, 'invoiced', _wanted) as part join sales_order_lines on id = part.line_id;
  return internal.issue_invoice(
    jsonb_build_object(
      -- Staff write the order, and may have named any book of the company.
      'id', _invoice_id, 'book_id', coalesce(internal.book_of(_order.branch_id), _order.book_id),
      'branch_id', _order.branch_id, 'customer_id', _order.client_id, 'client_reference', _order.client_reference),
    _lines, _person);
end $$;

-- What payments and posted credit notes have settled of an invoice, credit notes first. Money beyond its total is free for
-- others again.
create function internal.settle_invoice(_invoice_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _invoice sales_invoices;
  _open numeric;
  _paid numeric;
begin
  select * into _invoice from sales_invoices where id = _invoice_id for no key update;
  select case when _invoice.voided_at is null then _invoice.total_amount - coalesce(sum(amount), 0) else 0 end into _open
  from credit_notes where original_invoice_id = _invoice_id and status = 'posted';
  update payment_allocations set amount = kept
  from (
    select id, greatest(least(amount, _open - (sum(amount) over (order by created_at, id) - amount)), 0) as kept
    from payment_allocations where invoice_id = _invoice_id
  ) as share
  where payment_allocations.id = share.id and amount <> kept;
  delete from payment_allocations where invoice_id = _invoice_id and amount = 0;
  select coalesce(sum(amount), 0) into _paid from payment_allocations where invoice_id = _invoice_id;
  update sales_invoices set
    amount_paid = case when voided_at is null then total_amount - _open + _paid else 0 end,
    status = case
      when voided_at is not null then 'cancelled'
      when _paid >= _open then 'paid'
      when _paid > 0 or _open < total_amount then 'partial'
      else 'issued'
    end
  where id = _invoice_id;
end $$;

-- Money received, spread over the client's invoices: first what lay on his account already. `_parts` are {invoiceId, amount}.
-- Without new money the amount is 0, and its first part keeps the payment's id: asked again, it has been spread already.
create function internal.receive_payment(_given jsonb, _parts jsonb, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _payment payments_received := jsonb_populate_record(null::payments_received, _given);
  _tenant_id constant uuid := (select customer_id from accounting_books where id = _payment.book_id);
  _first_id uuid := case when _payment.amount = 0 then _payment.id end;
  _part record;
  _source record;
  _taken numeric;
begin
  if _payment.amount > 0 then
    insert into payments_received (id, book_id, customer_id, amount, method, reference, payment_date, created_by)
    values (
      _payment.id, _payment.book_id, _payment.customer_id, _payment.amount, _payment.method, _payment.reference,
      coalesce(_payment.payment_date, internal.day_of(now())), _person);
  end if;
  for _part in
    select invoice.*, part.amount as wanted
    from jsonb_to_recordset(_parts) as part("invoiceId" uuid, amount numeric)
    left join sales_invoices as invoice on invoice.id = "invoiceId" and customer_id = _payment.customer_id
      and book_id = _payment.book_id and voided_at is null
    order by "invoiceId"
  loop
    if _part.id is null or _part.wanted <= 0 or _part.wanted > _part.total_amount - _part.amount_paid then
      raise exception 'Invoice % can''t take R%: it was paid, credited or voided meanwhile. Look at it again.',
        coalesce(_part.invoice_number, ''), _part.wanted using errcode = 'check_violation';
    end if;
    for _source in
      select id, amount - coalesce((select sum(amount) from payment_allocations where payment_id = payments_received.id), 0) as free
      from payments_received where customer_id = _payment.customer_id and book_id = _payment.book_id
      order by id = _payment.id, payment_date, created_at, id
    loop
      _taken := least(_source.free, _part.wanted);
      continue when _taken <= 0;
      insert into payment_allocations (id, tenant_id, payment_id, invoice_id, amount)
      values (coalesce(_first_id, gen_random_uuid()), _tenant_id, _source.id, _part.id, _taken);
      _first_id := null;
      _part.wanted := _part.wanted - _taken;
      exit when _part.wanted = 0;
    end loop;
    if _part.wanted > 0 then
      raise exception 'Allocated exceeds payment amount' using errcode = 'check_violation';
    end if;
  end loop;
  if _payment.amount > 0 then
    perform internal.write_journal(
      _payment.book_id,
      jsonb_build_object(
        'entry_date', _payment.payment_date, 'description', 'Payment from ' || client.name, 'reference', _payment.reference,
        'source_module', 'sales', 'source_type', 'payment', 'source_id', _payment.id, 'created_by', _person),
      jsonb_build_array(
        jsonb_build_object('account', internal.account_of_tender(_payment.method), 'amount', _payment.amount),
        jsonb_build_object('account', '1300', 'amount', -_payment.amount)))
    from fin_customers as client where client.id = _payment.customer_id;
  end if;
end $$;

-- Credit notes

-- Posts a draft: it counts, has its number and stands in the ledger from now on.
create function fn_post_credit_note(p_credit_note_id uuid) returns text
language plpgsql volatile security definer set search_path = public as $$
declare
  _note credit_notes;
  _tenant_id uuid;
  _invoice sales_invoices;
  _lines jsonb;
  _units uuid[];
begin
  -- A credit for all of an invoice does what voiding it does, and takes the same right.
  select book.customer_id into _tenant_id
  from credit_notes as note
  join accounting_books as book on book.id = note.book_id
  left join sales_invoices as credited on credited.id = original_invoice_id
  where note.id = p_credit_note_id and (access.is_server()
    or internal.keeps_finances(book.customer_id, note.branch_id, note.book_id)
      and (credited.id is null or internal.keeps_finances(book.customer_id, credited.branch_id, credited.book_id)));
  if not found then raise exception 'permission denied for this credit note' using errcode = '42501'; end if;
  perform from fin_customers where id = (select customer_id from credit_notes where id = p_credit_note_id) for no key update;
  select * into _note from credit_notes where id = p_credit_note_id for no key update;
  if _note.status = 'posted' then return _note.credit_note_number; end if;
  if _note.status <> 'draft' then
    raise exception 'This credit note is % already', _note.status using errcode = 'check_violation';
  end if;
  -- Whoever posts it answers for it: a draft may name nobody.
  _note.created_by := coalesce(access.author(), _note.created_by);

  select jsonb_agg(jsonb_build_object(
    'product_id', product_id, 'quantity', quantity, 'vat_rate', vat_rate, 'vat_amount', vat_amount,
    'line_total_excl', line_total_excl))
  into _lines from credit_note_items where credit_note_id = _note.id;
  perform internal.refuse_unsound_lines(_lines);
  select sum(line_total_excl + vat_amount), sum(vat_amount) into _note.amount, _note.vat_amount
  from credit_note_items where credit_note_id = _note.id;
  if _note.amount > 0 is not true then
    raise exception 'This credit note gives nothing back' using errcode = 'check_violation';
  end if;
  if _note.original_invoice_id is not null then
    select * into _invoice from sales_invoices where id = _note.original_invoice_id for no key update;
    if _invoice.customer_id is distinct from _note.customer_id or _invoice.book_id <> _note.book_id
      or _invoice.voided_at is not null then
      raise exception 'Invoice % is void, or of another client or book', _invoice.invoice_number using errcode = 'check_violation';
    elsif _invoice.client_sale_id is not null then
      -- The till's own credits follow the sale, and would take this one for theirs.
      raise exception 'This was sold at a till: refund the sale there' using errcode = 'check_violation';
    elsif _note.amount > _invoice.total_amount - (
      select coalesce(sum(amount), 0) from credit_notes where original_invoice_id = _invoice.id and status = 'posted') then
      raise exception 'Invoice % is credited beyond its total of R%', _invoice.invoice_number, _invoice.total_amount
        using errcode = 'check_violation';
    elsif _note.goods_came_back and exists (
      select from credit_note_items as item join credit_notes as note on note.id = credit_note_id
      where original_invoice_id = _invoice.id and goods_came_back and (status = 'posted' or note.id = _note.id)
        and product_id is not null
      group by product_id
      having sum(quantity) > (
        select coalesce(sum(quantity), 0) from sales_invoice_lines as line
        where invoice_id = _invoice.id and line.product_id = item.product_id)) then
      raise exception 'More came back than was sold with invoice %', _invoice.invoice_number using errcode = 'check_violation';
    end if;
  end if;

  _note.credit_note_number := next_document_number(_tenant_id, _note.branch_id, 'credit_note', 'CRN');
  update credit_notes set
    status = 'posted', credit_note_number = _note.credit_note_number, amount = _note.amount, vat_amount = _note.vat_amount,
    journal_entry_id = internal.write_journal(
      _note.book_id,
      jsonb_build_object(
        'branch_id', _note.branch_id, 'entry_date', _note.credit_date,
        'description', 'Credit note ' || _note.credit_note_number, 'reference', _note.credit_note_number,
        'source_module', 'sales', 'source_type', 'credit_note', 'source_id', _note.id, 'created_by', _note.created_by),
      internal.journal_of_document(_lines, -1, _note.branch_id))
  where id = _note.id;
  if _note.original_invoice_id is not null then perform internal.settle_invoice(_note.original_invoice_id); end if;

  if _note.goods_came_back then
    _units := array(
      select unit_id from document_line_units where doc_type = 'credit_note' and doc_id = _note.id and unit_id is not null);
    if exists (
      select from stock_units where id = any (_units) and (status <> 'sold' or client_id is distinct from _note.customer_id)) then
      raise exception 'A serial unit of this credit note wasn''t sold to this client' using errcode = 'check_violation';
    end if;
    perform internal.move_units(
      _units, jsonb_build_object('status', 'in_stock', 'branch_id', _note.branch_id, 'sale_id', null, 'client_id', null),
      jsonb_build_object('event_type', 'returned', 'source_type', 'credit_note', 'source_id', _note.id));
    perform internal.settle_stock('credit_note', _note.id, _note.created_by);
  end if;
  return _note.credit_note_number;
end $$;
revoke execute on function fn_post_credit_note from public, anon;

-- Void: everything that the document did is undone, and it keeps its number.

create function internal.void_order(_order sales_orders, _reason text, _person uuid) returns void
language plpgsql set search_path = public as $$
begin
  if exists (
    select from sales_order_lines where sales_order_id = _order.id and (quantity_delivered > 0 or quantity_invoiced > 0)) then
    raise exception 'Goods of this order were delivered or invoiced: void its notes and invoices first'
      using errcode = 'check_violation';
  end if;
  update sales_orders set status = 'cancelled', voided_at = now(), voided_by = _person, void_reason = _reason
  where id = _order.id;
  update picking_slips set status = 'cancelled', cancelled_at = now(), cancelled_by = _person, cancel_reason = _reason
  where sales_order_id = _order.id and status = 'open';
  perform internal.free_units('sales_order', _order.id, _person);
  perform internal.follow_order(_order.id, _person, 'cancelled');
end $$;

-- The units of a document that is no more: back on the shelf, or set aside for the order that it came from. What left with a
-- note that stands is still away.
create function internal.free_units(_doc_type text, _doc_id uuid, _person uuid) returns void
language sql set search_path = public as $$
  select internal.move_units(
    array_agg(unit_id),
    jsonb_build_object('status', status, 'sale_id', null, 'client_id', null, 'sold_at', null),
    jsonb_build_object('source_type', _doc_type, 'source_id', _doc_id, 'actor_id', _person, 'notes', 'Document voided'))
  from (
    select unit.id as unit_id, case when internal.left_with_note(unit.id) then 'picked' when exists (
        select from document_line_units as other join sales_orders on sales_orders.id = other.doc_id
        where other.unit_id = unit.id and other.doc_type = 'sales_order' and sales_orders.voided_at is null
          and sales_orders.status not in ('draft', 'closed')
      ) then 'allocated' else 'in_stock' end as status
    from document_line_units as named join stock_units as unit on unit.id = unit_id
    where doc_type = _doc_type and doc_id = _doc_id
      and (unit.status in ('allocated', 'picked') or unit.status = 'sold' and unit.sale_id = _doc_id)
  ) as unit
  group by status
$$;

create function internal.void_delivery(_note delivery_notes, _reason text, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _order_id uuid;
begin
  if exists (
    select from delivery_note_items where delivery_note_id = _note.id and internal.invoiced_of_item(id) > 0) then
    raise exception 'This note was invoiced: void the invoice first' using errcode = 'check_violation';
  end if;
  update delivery_notes set status = 'cancelled', voided_at = now(), voided_by = _person, void_reason = _reason
  where id = _note.id;
  perform internal.free_units('delivery_note', _note.id, _person);
  for _order_id in
    with returned as (
      update sales_order_lines set
        quantity_delivered = quantity_delivered - item.quantity,
        quantity_picked = greatest(sales_order_lines.quantity_picked - item.quantity, 0)
      from delivery_note_items as item
      where item.delivery_note_id = _note.id and sales_order_lines.id = item.sales_order_line_id
      returning sales_order_id
    )
    select distinct sales_order_id from returned order by sales_order_id
  loop
    perform internal.follow_order(_order_id, _person, 'delivery voided');
  end loop;
  perform internal.settle_stock('delivery_note', _note.id, _person);
end $$;

create function internal.void_invoice(_invoice sales_invoices, _reason text, _person uuid) returns void
language plpgsql set search_path = public as $$
begin
  if _invoice.client_sale_id is not null then
    raise exception 'This was sold at a till: void or refund the sale there' using errcode = 'check_violation';
  elsif exists (select from credit_notes where original_invoice_id = _invoice.id and status = 'posted') then
    raise exception 'Void the credit notes of this invoice first' using errcode = 'check_violation';
  end if;
  update sales_invoices set voided_at = now(), voided_by = _person, void_reason = _reason where id = _invoice.id;
  -- What was paid for it lies on the client's account again.
  delete from payment_allocations where invoice_id = _invoice.id;
  perform internal.settle_invoice(_invoice.id);
  perform internal.free_units('invoice', _invoice.id, _person);
  perform internal.count_invoiced(_invoice.id, -1, _person, 'invoice voided');
  perform internal.settle_stock('sales_invoice', _invoice.id, _person);
  perform internal.reverse_journals('sales', _invoice.id::text, _person);
end $$;

create function internal.void_credit_note(_note credit_notes, _reason text, _person uuid) returns void
language plpgsql set search_path = public as $$
begin
  if exists (select from sales_invoices where id = _note.original_invoice_id and client_sale_id is not null) then
    raise exception 'This was given back at a till: correct the sale there' using errcode = 'check_violation';
  elsif _note.goods_came_back and exists (
    select from document_line_units join stock_units as unit on unit.id = unit_id
    where doc_type = 'credit_note' and doc_id = _note.id and unit.status <> 'in_stock') then
    raise exception 'These goods were set aside or sold again' using errcode = 'check_violation';
  end if;
  update credit_notes set status = 'cancelled', voided_at = now(), voided_by = _person, void_reason = _reason
  where id = _note.id;
  if _note.original_invoice_id is not null then perform internal.settle_invoice(_note.original_invoice_id); end if;
  if _note.goods_came_back then
    perform internal.refuse_missing_units(array(
      select unit_id from document_line_units where doc_type = 'credit_note' and doc_id = _note.id and unit_id is not null));
    perform internal.move_units(
      array(select unit_id from document_line_units where doc_type = 'credit_note' and doc_id = _note.id and unit_id is not null),
      jsonb_build_object('status', 'sold', 'sale_id', _note.original_invoice_id, 'client_id', _note.customer_id),
      jsonb_build_object('source_type', 'credit_note', 'source_id', _note.id, 'actor_id', _person, 'notes', 'Document voided'));
    perform internal.settle_stock('credit_note', _note.id, _person);
  end if;
  perform internal.reverse_journals('sales', _note.id::text, _person);
end $$;

-- Clients at the till

-- Writes on a client's account what he is about to take at a till, as long as his credit lasts. Two tills take their turns.
-- The same charge counts once. The sale confirms it when it arrives.
create function internal.charge_client(
  _client_id uuid, _tenant_id uuid, _branch_id uuid, _client_sale_id text, _amount numeric
) returns jsonb
language plpgsql set search_path = public as $$
declare
  _client fin_customers;
  _charged numeric;
  _owed numeric;
begin
  select * into _client from fin_customers where id = _client_id and tenant_id = _tenant_id for no key update;
  _owed := internal.client_outstanding(_client.id);
  select total_amount into _charged from sales_invoices
  where client_sale_id = _client_sale_id and customer_id = _client.id and voided_at is null;
  if found then
    return case _charged when _amount then jsonb_build_object('newBalance', _owed, 'duplicate', true)
      else jsonb_build_object('refused', format('This sale was charged before, with R%s', _charged)) end;
  end if;
  if _client.is_active is not true or _client.is_on_hold or coalesce(_client.credit_limit, 0) <= 0 then
    return jsonb_build_object('refused', 'This client buys nothing on account');
  end if;
  if _owed + _amount > _client.credit_limit then
    return jsonb_build_object('refused', format('Over credit limit (R%s)', _client.credit_limit), 'isOverLimit', true,
      'balance', _owed, 'creditLimit', _client.credit_limit);
  end if;
  insert into sales_invoices (book_id, branch_id, customer_id, client_sale_id, total_amount, subtotal, due_date)
  values (
    internal.book_of(_branch_id), _branch_id, _client_id, _client_sale_id, _amount, _amount,
    internal.day_of(now()) + nullif(_client.payment_terms_days, 0));
  return jsonb_build_object('newBalance', _owed + _amount, 'duplicate', false);
end $$;

-- What a client took on account at a till is an invoice, and what he was given back there a credit note on it. Called
-- whenever the sale's payment may have changed; the sale itself moved the goods and stands in the ledger. It holds those goods,
-- so it must not wait for the client: an invoice from the office holds him and waits for the goods.
create function internal.follow_client_sale(_sale sales, _tenant_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _client fin_customers;
  _invoice sales_invoices;
  _due numeric;
  _credited numeric;
begin
  if _sale.is_sandbox or _sale.is_historical then return; end if;
  select * into _client from fin_customers
  where tenant_id = _tenant_id and id = coalesce(
    (select customer_id from sales_invoices where client_sale_id = _sale.client_sale_id), _sale.patron_id);
  if not found then return; end if;
  _due := greatest(internal.paid_by(_sale.id, 'account'), 0);
  select * into _invoice from sales_invoices where client_sale_id = _sale.client_sale_id for no key update;
  if _invoice.invoice_number is null then
    -- He may have paid in another way after all.
    if _due = 0 then
      delete from sales_invoices where id = _invoice.id;
      return;
    end if;
    insert into sales_invoices (
      book_id, branch_id, customer_id, client_sale_id, invoice_number, invoice_date, due_date, subtotal, vat_amount,
      total_amount, created_by)
    select
      internal.book_of(_sale.branch_id), _sale.branch_id, _client.id, _sale.client_sale_id,
      coalesce(_sale.invoice_number, _sale.order_number), _sale.trading_date,
      _sale.trading_date + nullif(_client.payment_terms_days, 0), _due - vat, vat, _due, _sale.user_id
    from round(_sale.tax_amount * _due / _sale.total_amount, 2) as vat
    on conflict (client_sale_id) do update set
      invoice_number = excluded.invoice_number, invoice_date = excluded.invoice_date, due_date = excluded.due_date,
      subtotal = excluded.subtotal, vat_amount = excluded.vat_amount, total_amount = excluded.total_amount,
      created_by = excluded.created_by
    returning * into _invoice;
    perform internal.settle_invoice(_invoice.id);
    return;
  end if;

  select coalesce(sum(amount), 0) into _credited from credit_notes where original_invoice_id = _invoice.id and status = 'posted';
  if _credited = _invoice.total_amount - _due then return; end if;
  -- A correction may be corrected again: what was given back stands as one credit, with the last change.
  update credit_notes set status = 'cancelled', voided_at = now()
  where original_invoice_id = _invoice.id and status = 'posted' and _invoice.total_amount - _due < _credited;
  if found then _credited := 0; end if;
  insert into credit_notes (
    book_id, branch_id, customer_id, original_invoice_id, credit_note_number, status, amount, vat_amount, notes)
  select
    _invoice.book_id, _invoice.branch_id, _client.id, _invoice.id, _sale.order_number, 'posted', back,
    round(_invoice.vat_amount * back / _invoice.total_amount, 2),
    case when _sale.payment_status = 'voided' then 'Sale voided' else 'Given back at the till' end
  from (values (_invoice.total_amount - _due - _credited)) as given(back)
  where back > 0;
  perform internal.settle_invoice(_invoice.id);
end $$;
