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

-- A till sells at the quoted price, so it has to know whose word that is: whoever may give a large discount may promise one.
create function sign_quote() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'INSERT' then
    new.created_by := coalesce(new.created_by, access.author());
    new.accepted_by := null;
  else
    new.accepted_by := access.author();
  end if;
  return new;
end $$;
create trigger sign_quote before insert on quotes for each row execute function sign_quote();
create trigger sign_acceptance before update of status on quotes
  for each row when (new.status = 'accepted' and old.status <> 'accepted') execute function sign_quote();

create function sign_quoted_price() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.priced_by := access.author();
  -- What was accepted before was another price.
  update quotes set accepted_by = null where id = new.quote_id and accepted_by is not null;
  return new;
end $$;
create trigger sign_price before insert on quote_items for each row execute function sign_quoted_price();
create trigger sign_changed_price before update on quote_items
  for each row when (
    (new.product_id, new.quantity, new.unit_price, new.discount_percent, new.vat_rate, new.line_total_excl, new.priced_by)
      is distinct from
    (old.product_id, old.quantity, old.unit_price, old.discount_percent, old.vat_rate, old.line_total_excl, old.priced_by))
  execute function sign_quoted_price();

create trigger equal_totals before insert or update on quote_items
  for each row execute function keep_columns_equal('line_total_excl', 'subtotal');
create trigger equal_totals before insert or update on credit_note_items
  for each row execute function keep_columns_equal('line_total_excl', 'subtotal');

create trigger tag_sandbox_row before insert on sales_orders
  for each row execute function tag_sandbox_row();

-- Serial units on documents. Only sales orders and delivery notes hold a unit, as long as they are open: the
-- same unit comes back after a return and is sold again. What an order holds may stand on its own notes and invoices, and
-- what a note holds on the invoice for it.
create function refuse_reserved_unit() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _unit stock_units;
  _order_id uuid;
  _note_id uuid;
begin
  -- Two documents that pick the unit at the same moment take their turns.
  select * into _unit from stock_units
  where id = new.unit_id and access.serves_company(tenant_id)
  for no key update;
  if not found then return new; end if;

  if new.doc_type = 'sales_order' then
    _order_id := new.doc_id;
  elsif new.doc_type = 'delivery_note' then
    select sales_order_id into _order_id
    from delivery_note_items join sales_order_lines on sales_order_lines.id = sales_order_line_id
    where delivery_note_items.id = new.doc_line_id;
    if _order_id is null and _unit.status <> 'in_stock' then
      raise exception 'Serial % is no longer in stock', _unit.serial_number using errcode = 'check_violation';
    end if;
  elsif new.doc_type = 'invoice' then
    select sales_order_id, delivery_note_id into _order_id, _note_id
    from sales_invoice_lines as line
    left join sales_order_lines on sales_order_lines.id = line.sales_order_line_id
    left join delivery_note_items on delivery_note_items.id = line.delivery_note_item_id
    where line.id = new.doc_line_id;
  end if;

  if exists (
    select from document_line_units as other join sales_orders on sales_orders.id = other.doc_id
    where other.unit_id = new.unit_id
      and other.doc_type = 'sales_order'
      and sales_orders.id is distinct from _order_id
      and voided_at is null
      and status not in ('invoiced', 'closed', 'delivered', 'cancelled', 'voided')
  ) or exists (
    select from document_line_units as other join delivery_notes on delivery_notes.id = other.doc_id
    left join delivery_note_items as item on item.id = other.doc_line_id
    left join sales_order_lines as line on line.id = item.sales_order_line_id
    where other.unit_id = new.unit_id
      and other.doc_type = 'delivery_note'
      and other.doc_id not in (new.doc_id, coalesce(_note_id, new.doc_id))
      and (_order_id is null or line.sales_order_id is distinct from _order_id)
      and voided_at is null
      and status not in ('delivered', 'cancelled', 'voided')
  ) then
    raise exception 'The serial unit is on another open document' using errcode = 'unique_violation';
  end if;
  return new;
end $$;
create trigger refuse_reserved_unit before insert on document_line_units
  for each row when (new.unit_id is not null) execute function refuse_reserved_unit();

-- What stands on a note has left the shelf.
create function pick_unit_of_note() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if internal.move_units(
    array(select id from stock_units where id = new.unit_id and status in ('in_stock', 'allocated')),
    '{"status": "picked"}',
    jsonb_build_object(
      'event_type', 'picked', 'source_type', 'delivery_note', 'source_id', new.doc_id, 'source_line_id', new.doc_line_id,
      'actor_id', auth.uid())) = 0 then
    -- Picked on a slip before, it leaves the store only now.
    insert into stock_unit_events (
      tenant_id, unit_id, event_type, previous_status, new_status, source_type, source_id, source_line_id, to_branch_id,
      actor_id, is_sandbox)
    select
      unit.tenant_id, unit.id, 'picked', status, status, 'delivery_note', new.doc_id, new.doc_line_id, branch_id,
      access.author(), branches.is_sandbox
    from stock_units as unit join branches on branches.id = branch_id
    where unit.id = new.unit_id and status = 'picked';
  end if;
  return null;
end $$;
create trigger pick_unit_of_note after insert on document_line_units
  for each row when (new.doc_type = 'delivery_note' and new.unit_id is not null) execute function pick_unit_of_note();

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

-- A client on hold is written by one page as a status and read by others as a mark.
create function keep_hold_equal() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' then
    new.is_on_hold := new.is_on_hold or coalesce(new.credit_status = 'hold', false);
  elsif new.is_on_hold = old.is_on_hold then
    new.is_on_hold := coalesce(new.credit_status = 'hold', false);
  end if;
  new.credit_status := case
    when new.is_on_hold then 'hold'
    when new.credit_status = 'hold' then 'ok'
    else new.credit_status
  end;
  return new;
end $$;
create trigger keep_hold_equal before insert or update of is_on_hold, credit_status on fin_customers
  for each row execute function keep_hold_equal();

create function settle_allocated_invoice() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.settle_invoice(case when tg_op = 'DELETE' then old.invoice_id else new.invoice_id end);
  return null;
end $$;
create trigger settle_invoice after insert or delete or update of amount on payment_allocations
  for each row execute function settle_allocated_invoice();

-- A note that was made by hand takes its goods when it is written. Those of an order leave with the order.
create function settle_delivery_items() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.settle_stock('delivery_note', delivery_note_id, auth.uid())
  from (select distinct delivery_note_id from changed where sales_order_line_id is null order by 1) as note;
  return null;
end $$;
create trigger settle_new_items after insert on delivery_note_items
  referencing new table as changed for each statement execute function settle_delivery_items();
create trigger settle_changed_items after update on delivery_note_items
  referencing new table as changed for each statement execute function settle_delivery_items();
create trigger settle_removed_items after delete on delivery_note_items
  referencing old table as changed for each statement execute function settle_delivery_items();

-- Once a document was sent, confirmed or dispatched it says what it said. The argument names the columns that still move.
create function guard_sent_document() returns trigger language plpgsql as $$
declare
  _moving constant text[] := tg_argv[0]::text[];
begin
  if to_jsonb(old) - _moving is distinct from to_jsonb(new) - _moving then
    raise exception 'This document is % already: void, credit or duplicate it', replace(old.status, '_', ' ')
      using errcode = 'check_violation';
  end if;
  return new;
end $$;
create trigger guard_sent before update on quotes
  for each row when (old.status <> 'draft' and current_user in ('authenticated', 'anon'))
  execute function guard_sent_document('{status,converted_sale_id,voided_at,voided_by,void_reason}');
create trigger guard_sent before update on delivery_notes
  for each row when (old.status <> 'created' and current_user in ('authenticated', 'anon'))
  execute function guard_sent_document('{status,delivered_at,delivered_by,recipient_name,signature_data}');
-- Whatever moves goods or money goes through the server.
create trigger guard_sent before update on sales_orders
  for each row when (old.status <> 'draft' and current_user in ('authenticated', 'anon'))
  execute function guard_sent_document('{}');
create trigger guard_sent before update on credit_notes
  for each row when (old.status <> 'draft' and current_user in ('authenticated', 'anon'))
  execute function guard_sent_document('{}');
create trigger guard_status before insert or delete or update of status on sales_orders
  for each row when (current_user in ('authenticated', 'anon')) execute function guard_stock_document('^$');
create trigger guard_status before insert or delete or update of status on credit_notes
  for each row when (current_user in ('authenticated', 'anon')) execute function guard_stock_document('^$');

create trigger guard_lines before insert or update or delete on quote_items
  for each row when (current_user in ('authenticated', 'anon')) execute function guard_booked_lines('quotes', 'quote_id');
create trigger guard_lines before insert or update or delete on sales_order_lines
  for each row when (current_user in ('authenticated', 'anon'))
  execute function guard_booked_lines('sales_orders', 'sales_order_id');
create trigger guard_lines before insert or update or delete on credit_note_items
  for each row when (current_user in ('authenticated', 'anon'))
  execute function guard_booked_lines('credit_notes', 'credit_note_id');

create function guard_removed_note() returns trigger language plpgsql as $$
begin
  raise exception 'The goods of this note have left already: void it' using errcode = 'check_violation';
end $$;
create trigger guard_removal before delete on delivery_notes
  for each row when (old.status <> 'created' and current_user in ('authenticated', 'anon'))
  execute function guard_removed_note();

-- What an order has sent goes back by voiding the note, and what was invoiced stays as it was invoiced. Whoever deletes the note
-- deletes these with it.
create function guard_sent_items() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not access.is_server() and access.serves_company(old.tenant_id)
    and (old.sales_order_line_id is not null or internal.invoiced_of_item(old.id) > 0)
    -- A product may be forgotten.
    and (tg_op = 'DELETE' or new.quantity <> old.quantity or new.product_id <> old.product_id) then
    raise exception 'The goods of this note were ordered or invoiced: void it' using errcode = 'check_violation';
  end if;
  return case when tg_op = 'DELETE' then old else new end;
end $$;
create trigger guard_sent before update or delete on delivery_note_items
  for each row execute function guard_sent_items();

-- A number that was given stays in its row.
create function guard_numbered_credit() returns trigger language plpgsql as $$
begin
  raise exception 'Credit note % keeps its place, though it is void', old.credit_note_number using errcode = 'check_violation';
end $$;
create trigger guard_number before delete on credit_notes
  for each row when (old.credit_note_number is not null and current_user in ('authenticated', 'anon'))
  execute function guard_numbered_credit();

-- The serial units of a document are closed with it.
create function guard_document_units() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (
    select from (
      select old.tenant_id, old.doc_type, old.doc_id, old.doc_line_id where tg_op <> 'INSERT'
      union select new.tenant_id, new.doc_type, new.doc_id, new.doc_line_id where tg_op <> 'DELETE'
    ) as pick
    where access.serves_company(tenant_id) and case doc_type
      when 'invoice' then true
      -- Written together with the note, which takes them off the shelf.
      when 'delivery_note' then true
      when 'sales_order' then exists (select from sales_orders where id = doc_id and status <> 'draft')
      when 'credit_note' then exists (select from credit_notes where id = doc_id and status <> 'draft')
      when 'stock_issue' then exists (select from stock_issues where id = doc_id and status <> 'draft')
      -- On arrival those that are missing are marked by their quantity.
      when 'transfer' then
        (tg_op <> 'UPDATE' or old.unit_id is distinct from new.unit_id)
        and exists (select from transfer_headers where id = doc_id and status <> 'draft')
      else false
    end) then
    raise exception 'The serial numbers of this document can''t be changed any more' using errcode = 'check_violation';
  end if;
  return case when tg_op = 'DELETE' then old else new end;
end $$;
create trigger guard_units before insert or update or delete on document_line_units
  for each row when (current_user in ('authenticated', 'anon')) execute function guard_document_units();

-- One step after the other, and each stands on the history of every serial unit on the note.
create trigger guard_status before update of status on delivery_notes
  for each row when (current_user in ('authenticated', 'anon'))
  execute function guard_stock_document('^(created>dispatched|dispatched>delivered)$');
create function follow_goods_of_note() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.status = 'dispatched' then
    new.dispatched_at := now();
  else
    new.delivered_at := now();
    new.delivered_by := internal.known_person(auth.uid(), new.tenant_id);
  end if;
  insert into stock_unit_events (
    tenant_id, unit_id, event_type, source_type, source_id, source_line_id, actor_id, notes, is_sandbox)
  select
    new.tenant_id, unit_id, new.status, 'delivery_note', new.id, doc_line_id, internal.known_person(auth.uid(), new.tenant_id),
    case new.status when 'delivered' then 'Handover to ' || new.recipient_name end, is_sandbox
  from document_line_units
  where doc_type = 'delivery_note' and doc_id = new.id and unit_id is not null;
  return new;
end $$;
create trigger follow_goods before update of status on delivery_notes
  for each row when (new.status in ('dispatched', 'delivered') and new.status <> old.status)
  execute function follow_goods_of_note();
