-- An open order belongs to the branch: several tills add to it, take from it and pay it, each from what it has read a
-- while ago. So a till says by how much it has changed a line, never what the line shall be.
--
-- All of these lock in one order: the request, the table's name, orders, tables.

-- Requests of devices that lay in a drawer for weeks are still known.
create function internal.note_order_request(_id uuid, _branch_id uuid) returns internal.order_requests
language plpgsql set search_path = public as $$
declare
  _known internal.order_requests;
begin
  delete from internal.order_requests where id in (
    select id from internal.order_requests where made_at < now() - interval '90 days'
    limit 100 for update skip locked);
  insert into internal.order_requests (id, branch_id) values (_id, _branch_id) on conflict (id) do nothing;
  select * into _known from internal.order_requests where id = _id for update;
  if _known.branch_id <> _branch_id then
    raise exception 'This request belongs to another branch' using errcode = 'TL001';
  end if;
  return _known;
end $$;

-- For what is done once and whole. True when it has been done before.
create function internal.is_repeated(_request_id uuid, _branch_id uuid) returns boolean
language plpgsql set search_path = public as $$
begin
  if (internal.note_order_request(_request_id, _branch_id)).revision > 0 then return true; end if;
  update internal.order_requests set revision = 1 where id = _request_id;
  return false;
end $$;

-- Two tills that begin an order for one table would else both find none.
create function internal.lock_table_name(_table_ids uuid[]) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('table ' || id, 0)) from (
    select id from unnest(_table_ids) as id where id is not null order by id) as tables
$$;

-- The unpaid orders of a table, the oldest first. Some name it by its number only.
create function internal.orders_at(_table pos_tables) returns setof sales
language sql stable set search_path = public as $$
  select * from sales
  where branch_id = _table.branch_id and payment_status = 'pending'
    and (table_id = _table.id or table_id is null and table_number = _table.table_number)
  order by created_at, id
$$;

-- Locks them. Whoever waited for another till looks again: that one may have paid the order and left another behind.
create function internal.lock_orders_at(_table pos_tables) returns uuid[]
language plpgsql set search_path = public as $$
declare
  _found uuid[];
begin
  loop
    select coalesce(array_agg(id), '{}') into _found from (
      select id from sales where id in (select id from internal.orders_at(_table))
        and payment_status = 'pending'
      order by created_at, id for no key update) as locked;
    exit when _found = array(select id from internal.orders_at(_table));
  end loop;
  return _found;
end $$;

-- The lines of an order as tills have them. Rows that no till has written are given the form that a cart needs; the
-- kitchen has been told of as many of them as it has rows of their product.
create function internal.order_lines(_sale_id uuid)
returns table (key uuid, quantity numeric, sent numeric, line jsonb)
language sql stable set search_path = public as $$
  select
    item.id,
    coalesce((cart_line ->> 'quantity')::numeric, item.quantity),
    case when cart_line is not null then coalesce((cart_line ->> 'sentQuantity')::numeric, 0)
      else greatest(0, least(item.quantity, cooked.quantity - coalesce(sum(item.quantity) over (
        partition by item.product_id, cart_line is null order by item.created_at, item.id
        rows between unbounded preceding and 1 preceding), 0))) end,
    coalesce(cart_line, jsonb_strip_nulls(jsonb_build_object(
      'productId', coalesce(item.product_id, combo_id)::text,
      'comboId', case when item.product_id is null then combo_id end,
      'name', coalesce(item.product_name, product.name, 'Unknown'),
      'price', unit_price,
      'basePrice', unit_price,
      'barcode', barcode,
      'category', category_id,
      'vatType', vat_type,
      'kitchenStationId', kitchen_station_id,
      'modifiers', (
        select jsonb_agg(jsonb_build_object(
          'modifierItemId', modifier_item_id, 'name', name, 'price', price_adjustment,
          'priceAdjustment', price_adjustment, 'quantity', sale_modifiers.quantity))
        from sale_modifiers where sale_item_id = item.id))
      || case when item.product_id is null and combo_id is null
        then jsonb_build_object('productId', 'quote-' || item.id) else '{}' end))
  from sale_items as item
  left join products as product on product.id = item.product_id
  left join lateral (
    select coalesce(sum(order_items.quantity), 0) as quantity from order_items
    where sale_id = _sale_id and order_items.product_id is not distinct from item.product_id
  ) as cooked on cart_line is null
  where item.sale_id = _sale_id and not coalesce(cart_line ? 'partOf', false)
  order by item.created_at, item.id
$$;

-- An open order as tills read it; null when it is none any more.
create function internal.open_order(_sale_id uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'sale', to_jsonb(sales),
    'patron', (select to_jsonb(patrons) from patrons
      where id = patron_id and customer_id = (select customer_id from branches where id = sales.branch_id)),
    -- Whoever has ordered by the members' app, also where nobody has put him on the sale.
    'member', (select to_jsonb(patrons) from external_orders as ordered
      join patrons on patrons.id = ordered.patron_id and patrons.customer_id = ordered.customer_id
      where tillora_sale_id = sales.id order by ordered.created_at limit 1),
    'source', (select source from external_orders where tillora_sale_id = sales.id order by created_at limit 1),
    'isExternal', exists (select from external_orders where tillora_sale_id = sales.id),
    'lines', (
      select coalesce(jsonb_agg(
        line - 'kitchenNote' || jsonb_build_object('key', key, 'quantity', quantity, 'sentQuantity', sent)), '[]')
      from internal.order_lines(sales.id)))
  from sales where id = _sale_id and payment_status = 'pending'
$$;

-- Writes lines of carts as the rows of an order: one for each line, in single units also where packs are sold, and one
-- at no price for each choice of a combo.
create function internal.write_order_lines(_sale_id uuid, _lines jsonb) returns void
language plpgsql set search_path = public as $$
declare
  _keys constant text[] := array(select line ->> 'key' from jsonb_array_elements(_lines) as line);
  -- Lines keep the order in which they were written, also where the clock is coarse.
  _since constant timestamptz := greatest(
    clock_timestamp(), (select max(created_at) from sale_items where sale_id = _sale_id));
  _written integer;
begin
  delete from sale_modifiers where sale_item_id in (
    select id from sale_items where sale_id = _sale_id and id = any (_keys::uuid[]));
  delete from sale_items where sale_id = _sale_id and cart_line ->> 'partOf' = any (_keys);
  insert into sale_items as item (
    id, sale_id, product_id, combo_id, product_name, quantity, unit_price, subtotal, cart_line, created_at)
  select
    key, _sale_id,
    case when "comboId" is null and "productId" ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then "productId"::uuid end,
    "comboId", name, round(quantity * pack, 6), price / pack, round(price * quantity, 2), line,
    _since + place * interval '100 microseconds'
  from jsonb_array_elements(_lines) with ordinality as given(line, place)
  cross join jsonb_to_record(line) as fields(
    key uuid, "productId" text, "comboId" uuid, name text, quantity numeric, price numeric, "stockMultiplier" numeric)
  -- Of weighed goods a pack may be a part of one unit.
  cross join lateral (select case when "stockMultiplier" > 0 then "stockMultiplier" else 1 end as pack) as unit
  order by place
  on conflict (id) do update set
    product_id = excluded.product_id, combo_id = excluded.combo_id, product_name = excluded.product_name,
    quantity = excluded.quantity, unit_price = excluded.unit_price, subtotal = excluded.subtotal,
    cart_line = excluded.cart_line
  where item.sale_id = _sale_id;
  get diagnostics _written = row_count;
  if _written < cardinality(_keys) then raise exception 'Lines of this order belong to another one'; end if;

  insert into sale_modifiers (sale_item_id, modifier_item_id, name, price_adjustment, quantity)
  select
    (line ->> 'key')::uuid, "modifierItemId", choice.name, coalesce("priceAdjustment", price, 0), coalesce(quantity, 1)
  from jsonb_array_elements(_lines) as line
  cross join jsonb_to_recordset(nullif(line -> 'modifiers', 'null')) as choice(
    "modifierItemId" uuid, name text, "priceAdjustment" numeric, price numeric, quantity numeric);

  insert into sale_items (
    sale_id, product_id, combo_id, product_name, quantity, unit_price, subtotal, cart_line, created_at)
  select
    _sale_id, (choice ->> 'productId')::uuid, combo.combo_id, choice ->> 'productName',
    (line ->> 'quantity')::numeric, 0, 0, jsonb_build_object('partOf', line -> 'key'),
    combo.created_at + place * interval '1 microsecond'
  from jsonb_array_elements(_lines) as line
  join sale_items as combo on combo.id = (line ->> 'key')::uuid
  cross join jsonb_array_elements(nullif(line -> 'comboSelections', 'null')) with ordinality as chosen(choice, place)
  where combo.combo_id is not null;
end $$;

-- What an order comes to, until a till works it out for the payment.
create function internal.total_order(_sale_id uuid) returns void language sql set search_path = public as $$
  with goods as (
    select
      coalesce(sum(item.subtotal), 0) as whole,
      coalesce(sum(item.subtotal / (1 + case
        when internal.charges_vat(branch_id) then internal.vat_rate(coalesce(cart_line ->> 'vatType', vat_type)) else 0
      end)), 0) as net
    from sale_items as item join sales on sales.id = sale_id left join products on products.id = product_id
    where sale_id = _sale_id
  ), due as (
    select whole - least(discount_amount, whole) as total, net, whole
    from goods, sales where sales.id = _sale_id
  )
  update sales set
    total_amount = total,
    subtotal = round(net * total / coalesce(nullif(whole, 0), 1), 2),
    tax_amount = total - round(net * total / coalesce(nullif(whole, 0), 1), 2)
  from due where sales.id = _sale_id
$$;

-- A table with an open order is taken, whatever it was before.
create function internal.take_table(_table_id uuid, _is_cooking boolean, _guests integer, _waiter_id uuid)
returns void language sql set search_path = public as $$
  update pos_tables set
    status = case
      when _is_cooking then 'in_kitchen'
      when status in ('available', 'seated', 'reserved', 'cleaning', 'closed') then 'ordered'
      else status
    end,
    guest_count = coalesce(nullif(guest_count, 0), _guests, 1),
    assigned_waiter_id = coalesce(assigned_waiter_id, _waiter_id),
    seated_at = coalesce(seated_at, now()),
    occupied_at = coalesce(occupied_at, now())
  where id = _table_id
$$;

create function internal.empty_table(_table_id uuid) returns void language sql set search_path = public as $$
  update pos_tables set
    status = 'available', guest_count = 0, seated_at = null, occupied_at = null, assigned_waiter_id = null
  where id = _table_id
$$;

-- Frees the table of a sale that was paid then, when nothing else is open on it and nobody sat down since. The row is
-- locked first: an order that another till has just put there would not be seen otherwise.
create function internal.leave_table(_table_id uuid, _paid_at timestamptz) returns void
language plpgsql set search_path = public as $$
declare
  _table pos_tables;
begin
  select * into _table from pos_tables where id = _table_id for no key update;
  if _table.status in ('available', 'reserved', 'cleaning', 'closed')
    or greatest(_table.seated_at, _table.occupied_at) > _paid_at
    or exists (select from internal.orders_at(_table)) then
    return;
  end if;
  perform internal.empty_table(_table_id);
end $$;

-- Begins an order, of which a till has said where and whose it is.
create function internal.begin_order(_branch_id uuid, _given sales) returns sales
language plpgsql set search_path = public as $$
declare
  _sale sales;
begin
  insert into sales (
    branch_id, terminal_id, user_id, waiter_id, order_number, order_type, table_id, table_number, guest_count, patron_id,
    customer_name, payment_method, payment_status, order_status
  ) values (
    _branch_id, _given.terminal_id, _given.user_id, _given.waiter_id,
    coalesce(
      (select generate_order_number(code) from branches where id = _branch_id),
      'TAB-' || (extract(epoch from clock_timestamp()) * 1000)::bigint),
    _given.order_type, _given.table_id, _given.table_number, coalesce(_given.guest_count, 1), _given.patron_id,
    _given.customer_name, 'pending', 'pending', 'pending')
  returning * into _sale;
  return _sale;
end $$;

-- What a till says of its lines. Where a request to send them got no answer, it has told the kitchen on paper, and they
-- may have gone there with that request after all: `twice` is what counts as told only once.
create function internal.changes_told_once(_known internal.order_requests, _changes jsonb) returns jsonb
language sql immutable set search_path = public as $$
  select coalesce(jsonb_agg(change || jsonb_build_object('told', once, 'twice', told - once) order by place), '[]')
  from jsonb_array_elements(_changes) with ordinality as given(change, place)
  cross join lateral (
    select coalesce((change ->> 'told')::numeric, 0) as told, coalesce((
      select sum((sent ->> 'quantity')::numeric) from jsonb_array_elements(_known.sent) as sent
      where sent ->> 'key' = change ->> 'key'), 0) as cooked
  ) as paper
  cross join lateral (
    select greatest(told - cooked, (_known.lines #>> array[change ->> 'key', 'told'])::numeric, 0) as once
  ) as counted
$$;

-- Of what a request has sent to the kitchen, what no slip has told it.
create function internal.without_slip(_sent jsonb, _changes jsonb) returns jsonb
language sql immutable set search_path = public as $$
  with sent as (
    select
      line, place, (line ->> 'quantity')::numeric as quantity,
      coalesce((
        select (change ->> 'twice')::numeric from jsonb_array_elements(_changes) as change
        where change ->> 'key' = line ->> 'key'), 0)
      - coalesce(sum((line ->> 'quantity')::numeric) over (
        partition by line ->> 'key' order by place rows between unbounded preceding and 1 preceding), 0) as printed
    from jsonb_array_elements(_sent) with ordinality as each(line, place)
  )
  select coalesce(jsonb_agg(
    line || jsonb_build_object('quantity', quantity - greatest(printed, 0)) order by place), '[]')
  from sent where quantity > greatest(printed, 0)
$$;

-- What a slip says of its order, also once that has been paid: the dishes are still to be cooked.
create function internal.slip_head(_sale_id uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'id', id, 'branch_id', branch_id, 'order_number', order_number, 'table_number', table_number, 'order_type', order_type)
  from sales where id = _sale_id
$$;

-- Takes as much of a line out of the kitchen, beginning with what has been done least for. What somebody has begun stays
-- there, for him to see. With another order it goes on as a part of that.
create function internal.take_from_kitchen(
  _sale_id uuid, _line uuid, _quantity numeric, _next_sale_id uuid default null
) returns void
language plpgsql set search_path = public as $$
declare
  _row order_items;
  _due numeric := _quantity;
begin
  for _row in
    select * from order_items where sale_id = _sale_id and order_line = _line and not is_taken_off
    order by
      array_position('{cancelled,pending,preparing,ready}', status), prepared_at nulls first, created_at desc, id
    for no key update
  loop
    exit when _due <= 0;
    if _row.quantity > _due then
      update order_items set quantity = quantity - _due, subtotal = round(unit_price * (quantity - _due), 2)
      where id = _row.id;
      _row.id := gen_random_uuid();
      _row.quantity := _due;
      _row.subtotal := round(_row.unit_price * _due, 2);
      insert into order_items select _row.*;
    end if;
    if _next_sale_id is not null then
      update order_items set sale_id = _next_sale_id where id = _row.id;
    else
      update order_items set
        is_taken_off = true,
        status = case when status = 'pending' and prepared_at is null then 'cancelled' else status end
      where id = _row.id;
    end if;
    _due := _due - _row.quantity;
  end loop;
end $$;

-- Applies what a till did to an order since it has read it, and sends lines to the kitchen. Lines that the till doesn't
-- name stay as they are. Asked again under the same id, only what is new since then is applied. An order that was settled
-- meanwhile stays as it is, and what was added becomes the table's next one.
create function internal.save_order(_branch_id uuid, _terminal_id uuid, _request jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from branches where id = _branch_id);
  _known internal.order_requests := internal.note_order_request((_request ->> 'id')::uuid, _branch_id);
  _header constant jsonb := coalesce(nullif(_request -> 'header', 'null'), '{}');
  _given sales := jsonb_populate_record(null::sales, _header);
  _send constant uuid[] := array(
    select key::uuid from jsonb_array_elements_text(nullif(_request -> 'send', 'null')) as key);
  _sale sales;
  _table pos_tables;
  _at_table uuid[];
  _changes constant jsonb := internal.changes_told_once(_known, _request -> 'lines');
  _lines jsonb;
  _sent jsonb;
begin
  if _known.revision >= (_request ->> 'revision')::integer then
    return jsonb_build_object(
      'order', internal.open_order(_known.sale_id), 'sent', internal.without_slip(_known.sent, _changes),
      'sentOf', internal.slip_head(_known.sale_id));
  end if;
  _given.terminal_id := _terminal_id;
  _given.user_id := internal.known_person(_given.user_id, _tenant_id);
  _given.waiter_id := internal.known_person(_given.waiter_id, _tenant_id);

  select * into _sale from sales
  where id = coalesce((_request ->> 'orderId')::uuid, _known.sale_id) and branch_id = _branch_id
    and payment_status = 'pending'
  for no key update;
  if not found then
    -- Of an order that it knows, a till doesn't say where it stands.
    if _given.table_id is null and _given.table_number is null then
      -- Without a table it stands at none, whoever has its number now: no table has the order's own id.
      select coalesce(table_id, id), table_number into _given.table_id, _given.table_number from sales
      where id = (_request ->> 'orderId')::uuid and branch_id = _branch_id;
    end if;
    select * into _table from pos_tables
    where branch_id = _branch_id and (id = _given.table_id or _given.table_id is null and table_number = _given.table_number)
    for key share;
    if found then
      perform internal.lock_table_name(array[_table.id]);
      _at_table := internal.lock_orders_at(_table);
      select * into _sale from sales where id = _at_table[1];
      _given.table_id := _table.id;
      _given.table_number := _table.table_number;
    elsif _given.table_id is not null then
      -- The table was deleted while the till had no line. A new one of its number has other guests, so the order waits
      -- among the tabs.
      _given.customer_name := coalesce(nullif(_given.customer_name, ''), 'Table ' || _given.table_number);
      _given.table_id := null;
      _given.table_number := null;
    end if;
  end if;

  with change as (
    select * from rows from (
      jsonb_to_recordset(_changes) as (key uuid, by numeric, told numeric, line jsonb)
    ) with ordinality as given(key, by, told, line, place)
  ), done as (
    select key::uuid, (value ->> 'by')::numeric as by, (value ->> 'told')::numeric as told
    from jsonb_each(_known.lines)
  ), due as (
    select
      key, change.line, place, coalesce(change.by, 0) - coalesce(done.by, 0) as by,
      coalesce(change.told, 0) - coalesce(done.told, 0) as told
    from change full join done using (key) full join (select unnest(_send) as key) as named using (key)
  ), merged as (
    select
      key, place, coalesce(due.line, stored.line) as line, stored.quantity as was,
      coalesce(stored.quantity, 0) + due.by as quantity,
      coalesce(stored.sent, 0) as sent,
      greatest(0, least(due.told, coalesce(stored.quantity, 0) + due.by - coalesce(stored.sent, 0))) as told
    from due left join internal.order_lines(_sale.id) as stored using (key)
    where stored.key is not null or due.by > 0 and due.line is not null
  )
  select coalesce(jsonb_agg(jsonb_build_object(
    'was', was,
    'cook', case when key = any (_send) and not line ? 'refundRef' then greatest(quantity - sent - told, 0) else 0 end,
    'drop', greatest(sent - greatest(quantity, 0), 0),
    'line', line || jsonb_build_object(
      -- A settled order keeps its rows, under the same keys.
      'key', case when was is null and exists (select from sale_items where id = key) then gen_random_uuid() else key end,
      'quantity', quantity,
      'sentQuantity', case when key = any (_send) then quantity else least(quantity, sent + told) end)
  ) order by place), '[]') into _lines
  from merged;

  if _sale.id is null then
    if not exists (select from jsonb_array_elements(_lines) as each where (each #>> '{line,quantity}')::numeric > 0) then
      update internal.order_requests set revision = (_request ->> 'revision')::integer where id = _known.id;
      return jsonb_build_object(
        'order', null, 'sent', internal.without_slip(_known.sent, _changes), 'sentOf', internal.slip_head(_known.sale_id));
    end if;
    _sale := internal.begin_order(_branch_id, _given);
  end if;

  select _sale.total_amount - sum(less * (each #>> '{line,price}')::numeric) into _given.total_amount
  from jsonb_array_elements(_lines) as each
  cross join lateral (
    select (each ->> 'was')::numeric - greatest((each #>> '{line,quantity}')::numeric, 0) as less) as reduced
  where less > 0;
  if _given.total_amount < _sale.total_amount then
    perform internal.note_reduced_order(_sale, _terminal_id, _given, 'order_reduced');
  end if;
  delete from sale_items where sale_id = _sale.id and coalesce(cart_line ->> 'partOf', id::text) in (
    select each #>> '{line,key}' from jsonb_array_elements(_lines) as each
    where (each #>> '{line,quantity}')::numeric <= 0);
  perform internal.write_order_lines(_sale.id, (
    select coalesce(jsonb_agg(each -> 'line' order by place), '[]')
    from jsonb_array_elements(_lines) with ordinality as each(each, place)
    where (each #>> '{line,quantity}')::numeric > 0));

  perform internal.take_from_kitchen(_sale.id, (each #>> '{line,key}')::uuid, (each ->> 'drop')::numeric)
  from jsonb_array_elements(_lines) as each
  where (each ->> 'drop')::numeric > 0;
  select _known.sent || coalesce(jsonb_agg(
    each -> 'line' || jsonb_build_object('quantity', each -> 'cook', 'sentQuantity', 0) order by place), '[]')
  into _sent
  from jsonb_array_elements(_lines) with ordinality as each(each, place)
  where (each ->> 'cook')::numeric > 0;
  insert into order_items (
    sale_id, order_line, product_id, kitchen_station_id, quantity, unit_price, subtotal, notes, status)
  select
    _sale.id, item.id, item.product_id, (each #>> '{line,kitchenStationId}')::uuid, (each ->> 'cook')::numeric,
    (each #>> '{line,price}')::numeric,
    round((each #>> '{line,price}')::numeric * (each ->> 'cook')::numeric, 2), each #>> '{line,kitchenNote}', 'pending'
  from jsonb_array_elements(_lines) as each
  join sale_items as item on item.id = (each #>> '{line,key}')::uuid
  where (each ->> 'cook')::numeric > 0;

  _given := jsonb_populate_record(_sale, _header - '{table_id,table_number}'::text[]);
  update sales set
    terminal_id = _terminal_id,
    user_id = coalesce(internal.known_person(_given.user_id, _tenant_id), user_id),
    waiter_id = coalesce(internal.known_person(_given.waiter_id, _tenant_id), waiter_id),
    order_type = _given.order_type,
    guest_count = _given.guest_count,
    patron_id = _given.patron_id,
    customer_name = _given.customer_name,
    discount_amount = coalesce(_given.discount_amount, 0),
    discount_reason = _given.discount_reason
  where id = _sale.id;
  perform internal.total_order(_sale.id);
  if not exists (select from sale_items where sale_id = _sale.id) then
    update sales set payment_status = 'voided', payment_method = 'voided' where id = _sale.id;
  else
    perform internal.take_table(
      _sale.table_id, _sent <> _known.sent, _given.guest_count, internal.known_person(_given.waiter_id, _tenant_id));
  end if;

  update internal.order_requests set
    revision = (_request ->> 'revision')::integer, sale_id = _sale.id, sent = _sent,
    paid_sale_id = coalesce(
      (select id from sales where id = _known.sale_id and payment_status = 'completed'), paid_sale_id),
    lines = coalesce((
      select jsonb_object_agg(change ->> 'key', jsonb_build_object('by', change -> 'by', 'told', change -> 'told'))
      from jsonb_array_elements(_changes) as change), '{}')
  where id = _known.id;
  return jsonb_build_object(
    'order', internal.open_order(_sale.id), 'sent', internal.without_slip(_sent, _changes),
    'sentOf', internal.slip_head(_sale.id));
end $$;

-- Parts a settled order in two: what the paying till has read or added itself, and what came in since, which stays behind
-- as an order of its own. Returns of each line how much the kitchen has still to be told of.
create function internal.leave_behind(_order sales, _billed jsonb, _asked internal.order_requests) returns jsonb
language plpgsql set search_path = public as $$
declare
  _unsent jsonb;
  _left jsonb;
  _off jsonb;
  _next sales;
begin
  select
    -- What another till has taken off meanwhile was paid all the same.
    jsonb_object_agg(key, greatest(quantity + coalesce(added, 0), coalesce(billed, 0)) - sent),
    jsonb_agg(line || jsonb_build_object(
      'key', key, 'quantity', unseen,
      'sentQuantity', told)) filter (where unseen > 0),
    jsonb_object_agg(key, sent - told - coalesce(billed, 0))
  into _unsent, _left, _off
  from internal.order_lines(_order.id)
  left join lateral (
    select (bill ->> 'read')::numeric as read, (bill ->> 'billed')::numeric as billed
    from jsonb_array_elements(_billed) as bill where (bill ->> 'key')::uuid = key
  ) as bill on true
  cross join lateral (
    select
      billed - read - coalesce((_asked.lines #>> array[key::text, 'by'])::numeric, 0) as added,
      quantity - coalesce(read, 0) - coalesce((_asked.lines #>> array[key::text, 'by'])::numeric, 0) as unseen
  ) as compared
  cross join lateral (select greatest(0, least(unseen, sent - (quantity - unseen))) as told) as unpaid;

  perform internal.take_from_kitchen(_order.id, key::uuid, value::numeric) from jsonb_each_text(_off);
  if _left is not null then
    _next := internal.begin_order(_order.branch_id, _order);
    update sale_items set sale_id = _next.id
    where sale_id = _order.id and id in (select (line ->> 'key')::uuid from jsonb_array_elements(_left) as line);
    perform internal.write_order_lines(_next.id, _left);
    perform internal.take_from_kitchen(
      _order.id, (line ->> 'key')::uuid, (line ->> 'sentQuantity')::numeric, _next.id)
    from jsonb_array_elements(_left) as line;
    perform internal.total_order(_next.id);
    perform internal.total_order(_order.id);
    -- What was voided before the money arrived stays so, but for what was paid.
    if _order.payment_status = 'voided' then
      update sales set payment_status = 'voided', payment_method = 'voided' where id = _next.id;
    end if;
    update internal.order_requests set left_sale_id = _next.id where id = _asked.id;
  end if;
  return coalesce(_unsent, '{}');
end $$;

-- What has stayed open behind a payment, for whoever took the money. Null when that is settled too.
create function internal.left_open(_request_id uuid) returns jsonb
language sql stable strict set search_path = public as $$
  select jsonb_build_object(
    'tableNumber', table_number, 'orderNumber', order_number,
    'goods', (
      select string_agg(trim_scale(quantity) || ' × ' || coalesce(line ->> 'name', 'Unknown'), ', ')
      from internal.order_lines(sales.id)))
  from internal.order_requests as request join sales on sales.id = left_sale_id
  where request.id = _request_id and payment_status = 'pending'
$$;

-- Takes off closed orders what was paid after all: a till that had no line didn't hear that its table was closed, and its
-- request has gone on with the next order.
create function internal.take_paid_off_closed(_paid_id uuid, _billed jsonb) returns void
language plpgsql set search_path = public as $$
declare
  _keys constant uuid[] := array(
    select (bill ->> 'key')::uuid from jsonb_array_elements(_billed) as bill where (bill ->> 'billed')::numeric > 0);
  _closed_id uuid;
  _left jsonb;
begin
  for _closed_id in
    select id from sales
    where id in (select sale_id from sale_items where id = any (_keys)) and id <> _paid_id
      and payment_status = 'voided' and not exists (select from voids where sale_id = sales.id)
    order by created_at, id for no key update
  loop
    select coalesce(jsonb_agg(line || jsonb_build_object('key', key, 'quantity', quantity - billed)), '[]') into _left
    from internal.order_lines(_closed_id)
    join jsonb_to_recordset(_billed) as bill(key uuid, billed numeric) using (key)
    where quantity > billed and billed > 0;
    delete from sale_items where sale_id = _closed_id and coalesce(cart_line ->> 'partOf', id::text) = any (_keys::text[]);
    perform internal.write_order_lines(_closed_id, _left);
    perform internal.total_order(_closed_id);
  end loop;
end $$;
