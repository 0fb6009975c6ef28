-- The row of the counter stays locked until the caller's transaction ends, so a number is given out once. Whoever needs several
-- takes them in one order, or two tills wait for each other: the sale's, before any goods move, and that of the books last.
create function internal.next_number(counter text) returns bigint language sql as $$
  insert into internal.number_counters as counters (name, last_number) values (counter, 1)
  on conflict (name) do update set last_number = counters.last_number + 1
  returning last_number
$$;

create function internal.padded(number bigint, digits integer) returns text language sql immutable as $$
  select lpad(number::text, greatest(digits, length(number::text)), '0')
$$;

-- Two companies may use the same branch code, and the code is all that a till sends. They then share a
-- counter: gaps do no harm, a number given twice within a branch would.
create function internal.order_counter(code text, day date) returns text language sql stable as $$
  select 'order ' || code || ' ' || day::text
$$;

create function internal.order_number(code text, day date) returns text language sql as $$
  select code || '-' || to_char(day, 'YYYYMMDD') || '-'
    || internal.padded(internal.next_number(internal.order_counter(code, day)), 4)
  where exists (select from branches where branches.code = order_number.code and access.serves(id, 'manager'))
$$;

-- Numbers begin anew at five in the morning. At midnight, two guests who wait for the same one would fetch each other's food.
create function internal.order_day() returns date language sql stable as $$
  select internal.day_of(now() - interval '5 hours')
$$;

-- For who moves goods before he makes the sale that goes with them.
create function internal.hold_order_numbers(_branch_id uuid) returns void language sql set search_path = public as $$
  insert into internal.number_counters as counters (name, last_number)
  select internal.order_counter(code, internal.order_day()), 0 from branches where id = _branch_id
  on conflict (name) do update set last_number = counters.last_number
$$;

-- Both null when no branch of the caller's has the code.
create function generate_order_number(branch_code text) returns text
language sql volatile security definer set search_path = public as $$
  select internal.order_number(branch_code, internal.order_day())
$$;

-- For sales captured later for a past day.
create function generate_order_number_for_date(branch_code text, ymd date) returns text
language sql volatile security definer set search_path = public as $$
  select 'HSD-' || internal.order_number(branch_code, ymd)
$$;

create function generate_invoice_number(p_branch_id uuid) returns text
language sql volatile security definer set search_path = public as $$
  select 'INV-' || code || '-' || internal.padded(internal.next_number('invoice ' || id), 6)
  from branches where id = p_branch_id and access.serves(id, 'manager')
$$;

-- The number doesn't name the branch, so all branches of a company count on together: no two of its quotes
-- or invoices may carry the same one.
create function next_document_number(p_tenant_id uuid, p_branch_id uuid, p_doc_type text, p_prefix text)
returns text language plpgsql volatile security definer set search_path = public as $$
begin
  if not access.serves_company(p_tenant_id) then
    raise exception 'permission denied for document numbers of this company' using errcode = '42501';
  end if;
  return p_prefix || '-' || internal.padded(
    internal.next_number('document ' || p_tenant_id || ' ' || p_doc_type || ' ' || p_prefix), 6);
end $$;

-- These run for every sale of a queue, and plpgsql keeps their plans where sql would plan them anew each time.

-- A person whom a till names. Someone of another company, or who was deleted since, is nobody here: the sale he
-- is named on must still arrive.
create function internal.known_person(_user_id uuid, _tenant_id uuid) returns uuid
language plpgsql stable strict set search_path = public as $$
begin
  return (
    select id from profiles
    where id = _user_id and (
      customer_id = _tenant_id
      or exists (select from access.workplaces where user_id = _user_id and customer_id = _tenant_id)
      or exists (select from user_roles where user_id = _user_id and role in ('super_admin', 'global_admin'))
    )
  );
end $$;

-- Whom a till names as having closed a day or counted a drawer. It must be somebody who works there: the name is taken
-- for his word.
create function internal.known_staff(_user_id uuid, _branch_id uuid) returns uuid
language plpgsql stable strict set search_path = public as $$
begin
  return (
    select id from profiles
    where id = _user_id and (
      exists (
        select from access.workplaces join branches using (customer_id)
        where user_id = _user_id and branches.id = _branch_id and coalesce(branch_id, _branch_id) = _branch_id)
      or exists (select from user_roles where user_id = _user_id and role in ('super_admin', 'global_admin'))
    )
  );
end $$;

-- A session opened offline is known by the id that its device gave it, until the device has learnt the real one.
create function internal.known_session(_given text, _branch_id uuid) returns uuid
language plpgsql stable strict set search_path = public as $$
begin
  return (
    select id from cash_register_sessions
    where branch_id = _branch_id
      and (client_session_id = _given
        or id = case when _given ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then _given::uuid end)
    limit 1
  );
end $$;

-- The shift whose drawer took the cash, for a till that doesn't name it.
create function internal.shift_at(_terminal_id uuid, _at timestamptz) returns uuid
language plpgsql stable strict set search_path = public as $$
begin
  return (
    select id from cash_register_sessions
    where terminal_id = _terminal_id and opened_at <= _at and coalesce(closed_at, 'infinity') >= _at
    order by opened_at desc limit 1
  );
end $$;

-- What doesn't agree in the sale, as text; null when all is well. The goods and the money have changed hands, so
-- the sale is kept as the till made it, and says so.
create function internal.sale_differences(_item jsonb, _total numeric, _reductions numeric) returns text
language plpgsql immutable as $$
declare
  _goods constant numeric := (
    select coalesce(sum((line ->> 'subtotal')::numeric), 0) - _reductions
    from jsonb_array_elements(_item -> 'sale_items') as line);
  _paid constant numeric := (
    select coalesce(sum((part ->> 'amount')::numeric), 0)
    from jsonb_array_elements(_item -> 'pos_payments') as part);
begin
  -- Older tills rounded each line for itself.
  if abs(_goods - _total) > 0.01 or abs(_paid - _total) > 0.01 then
    return format('Amounts differ: total R%s, goods R%s, paid R%s', _total, round(_goods, 2), round(_paid, 2));
  end if;
  return null;
end $$;

-- What else changes with a sale: its serial units are sold, its quotes settled, its points given, its vouchers noted. A
-- till does this itself once its sale is answered. When that answer was lost the sale stands without it, so a repeat does
-- it too; each part happens once. Returns what a person should look at.
create function internal.follow_up_sale(_sale_id uuid, _tenant_id uuid, _item jsonb) returns text
language plpgsql set search_path = public as $$
declare
  _units constant uuid[] := array(
    select unit::uuid from jsonb_array_elements_text(nullif(_item -> 'stock_unit_ids', 'null')) as unit);
  _quotes constant uuid[] := array(
    select quote::uuid from jsonb_array_elements_text(nullif(_item -> 'quote_ids', 'null')) as quote);
  _redemptions constant uuid[] := array(
    select redemption::uuid from jsonb_array_elements_text(nullif(_item -> 'redemption_ids', 'null')) as redemption);
  _held constant uuid[] := array(
    select held::uuid from jsonb_array_elements_text(nullif(_item -> 'held_order_ids', 'null')) as held);
  _warnings text[] := '{}';
  _points constant numeric := (_item #>> '{loyalty,points_to_award}')::numeric;
begin
  perform internal.charge_arrived_sale(_sale_id, _tenant_id);
  perform internal.give_back_charges(_sale_id, _tenant_id);
  if _redemptions <> '{}' then
    update voucher_redemptions set sale_id = _sale_id
    where id = any (_redemptions) and tenant_id = _tenant_id and sale_id is null;
  end if;
  if _quotes <> '{}' then
    select array_agg('Its quote became sales order ' || order_number || ' before') into _warnings
    from sales_orders where quote_id = any (_quotes) and tenant_id = _tenant_id and voided_at is null;
    update quotes set status = 'converted', converted_sale_id = _sale_id
    from sales
    where sales.id = _sale_id and quotes.id = any (_quotes) and tenant_id = _tenant_id and converted_sale_id is null
      and (quotes.branch_id is null or quotes.branch_id = sales.branch_id);
  end if;
  if _held <> '{}' then
    update held_orders set sale_id = _sale_id
    from sales
    where sales.id = _sale_id and held_orders.id = any (_held) and held_orders.branch_id = sales.branch_id
      and sale_id is null;
    -- A guest at a kiosk was told that he is called by it.
    update sales set customer_name = held.customer_name
    from held_orders as held
    where sales.id = _sale_id and sales.customer_name is null and held.sale_id = _sale_id and held.source = 'kiosk';
    select _warnings || array_agg('Its held order was paid before, as order ' || coalesce(paid.order_number, paid.id::text))
    into _warnings
    from held_orders join sales as paid on paid.id = sale_id join sales as own on own.id = _sale_id
    where held_orders.id = any (_held) and held_orders.branch_id = own.branch_id and paid.id <> own.id;
  end if;
  _warnings := _warnings || internal.settle_web_orders(_sale_id, _item);
  if _points > 0 then
    perform internal.award_sale(
      (_item #>> '{loyalty,patron_id}')::uuid, _sale_id, _tenant_id, _points,
      -- A till that waits for the sale's number can't name it.
      coalesce(
        _item #>> '{loyalty,description}',
        case when _item #>> '{loyalty,program_type}' = 'item_points' then trim_scale(_points) || ' item points — ' else '' end
          || 'Sale ' || coalesce(order_number, id::text)))
    from sales where id = _sale_id;
  end if;
  -- What was discarded on its device arrives as voided, and its goods have stayed.
  if _units <> '{}' and not exists (select from sales where id = _sale_id and payment_status = 'voided') then
    perform internal.move_units(
      -- One that came back since keeps the sale's id and stays on the shelf.
      array(select id from stock_units where id = any (_units) and tenant_id = _tenant_id
        and status <> 'sold' and sale_id is distinct from _sale_id),
      jsonb_build_object('status', 'sold', 'sold_at', created_at, 'sale_id', id, 'client_id', patron_id),
      jsonb_build_object('event_type', 'sold', 'source_type', 'sale', 'source_id', id, 'actor_id', user_id))
    from sales where id = _sale_id;
    if exists (select from stock_units where id = any (_units) and sale_id is distinct from _sale_id) then
      _warnings := _warnings || 'A serial unit of this sale was sold before'::text;
    end if;
  end if;
  return nullif(array_to_string(_warnings, ' | '), '');
end $$;

-- What a sale adds to a stamp card and to what a member has spent. Called once a sale, when it is completed. Returns what
-- the cashier tells the member; null where points say it.
create function internal.award_program(_sale_id uuid, _tenant_id uuid, _total numeric, _loyalty jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  _patron_id constant uuid := (_loyalty ->> 'patron_id')::uuid;
  -- One for each item, whatever the till says.
  _stamps constant integer := least(coalesce((_loyalty ->> 'stamps')::numeric, 0), (
    select floor(sum(greatest(quantity, 0))) from sale_items where sale_id = _sale_id));
  _card loyalty_stamp_cards;
  _spent numeric;
begin
  _spent := internal.note_visit(_sale_id, _tenant_id, _total);
  if _loyalty ->> 'program_type' = 'stamp_card' and _stamps > 0
    and exists (select from patrons where id = _patron_id and customer_id = _tenant_id) then
    _card := internal.add_stamps(_patron_id, _stamps, _sale_id);
    return jsonb_build_object(
      'stamps', _stamps, 'collected', _card.stamps_collected, 'required', _card.stamps_required);
  elsif _loyalty ->> 'program_type' = 'bucket_spend' then
    return jsonb_build_object('spent', _spent);
  end if;
  return null;
end $$;

-- Writes down what stood on an open order from which goods were taken, or that was settled for less: nothing else would
-- tell of its lines.
create function internal.note_reduced_order(
  _order sales, _terminal_id uuid, _settled sales, _action text default 'order_settled_for_less'
) returns void
language sql set search_path = public as $$
  insert into audit_logs (
    action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
  select
    _action, 'pos_terminal', _order.id, customer_id, id,
    -- Who stood at the till comes before who is signed in behind it.
    coalesce(internal.known_person(_settled.waiter_id, customer_id), internal.known_person(_settled.user_id, customer_id)),
    to_jsonb(_order) || jsonb_build_object('sale_items', (
      select jsonb_agg(to_jsonb(sale_items)) from sale_items where sale_id = _order.id)),
    jsonb_build_object(
      'terminal_id', _terminal_id,
      'order_number', _order.order_number,
      'total_amount', _settled.total_amount,
      'reason', format('The order came to R%s', _order.total_amount))
  from branches where id = _order.branch_id
$$;

/*
 * `record_sale` writes a sale that a terminal sends, in the steps that stand before it. They run for every sale of every till.
 * So plpgsql keeps their plans, where sql would plan them anew each time, and they use the settings of `record_sale` rather
 * than setting their own.
 */

-- What the terminal says of the sale itself, at this branch and not in the future. Whom it names is still unchecked.
create function internal.given_sale(_branch_id uuid, _terminal_id uuid, _item jsonb) returns sales
language plpgsql stable as $$
declare
  _defaults constant jsonb := '{
    "guest_count": 1, "subtotal": 0, "tax_amount": 0, "discount_amount": 0, "tip_amount": 0, "total_amount": 0,
    "loyalty_points_redeemed": 0, "loyalty_discount_amount": 0, "payment_status": "completed",
    "is_historical_capture": false, "is_sandbox": false}';
  _given sales := jsonb_populate_record(
    null::sales, _defaults || (jsonb_strip_nulls(_item -> 'sale') - 'cash_session_id'));
begin
  if _given.branch_id is distinct from _branch_id then
    raise exception 'This sale belongs to another branch' using errcode = 'TL001';
  end if;
  _given.terminal_id := coalesce(
    _terminal_id, (select id from terminals where id = _given.terminal_id and branch_id = _branch_id));
  -- A device whose clock is fast must not sell in the future: no cash-up would find it.
  _given.created_at := least(coalesce(_given.created_at, now()), now());
  if _given.effective_trading_date > internal.day_of(now()) then
    _given.effective_trading_date := internal.day_of(now());
  end if;
  -- Tills say it with the discount.
  _given.discount_reason := coalesce(_given.discount_reason, _item -> 'discount' ->> 'reason');
  return _given;
end $$;

-- Answers a till that sends a sale which has arrived whole.
create function internal.answer_repeat(_sale sales, _given sales, _tenant_id uuid, _item jsonb) returns jsonb
language plpgsql as $$
begin
  -- The till gave up waiting and printed a number of its own.
  if _given.offline_sync_status is not null and _given.order_number <> _sale.order_number
    and position(_given.order_number in coalesce(_sale.notes, '')) = 0 then
    update sales set notes = concat_ws(' | ', notes, 'Offline ref: ' || _given.order_number) where id = _sale.id;
  end if;
  return jsonb_build_object(
    'saleId', _sale.id, 'order_number', _sale.order_number, 'invoice_number', _sale.invoice_number,
    'duplicate', true, 'leftOpen', internal.left_open((_item #>> '{open_order,request}')::uuid),
    'warning', internal.follow_up_sale(_sale.id, _tenant_id, _item));
end $$;

-- Finds the open order that a payment completes, and leaves on it what the till has billed. What came in since stays behind
-- as another order. `_unsent` says of each line how much the kitchen has still to be told of.
create function internal.take_open_order(_given sales, _item jsonb, out _sale sales, out _unsent jsonb)
language plpgsql as $$
declare
  _open constant jsonb := nullif(_item -> 'open_order', 'null');
  _asked internal.order_requests;
begin
  _unsent := '{}';
  -- From here on a save of this cart that is still on its way comes too late.
  if _open is not null then
    _asked := internal.note_order_request((_open ->> 'request')::uuid, _given.branch_id);
    update internal.order_requests set revision = 2147483647 where id = _asked.id;
  end if;
  select * into _sale from sales
  where id = coalesce((_item ->> 'open_sale_id')::uuid, _asked.sale_id) and branch_id = _given.branch_id
  for no key update;
  -- Another till was paid for a part of it, and the request has gone on with the table's next order.
  if exists (
    select from jsonb_to_recordset(_open -> 'lines') as bill(key uuid, billed numeric)
    where _asked.paid_sale_id is not null and billed > 0 and (_asked.lines #>> array[key::text, 'by'])::numeric > 0
      and not exists (select from sale_items where sale_id = _sale.id and id = key)) then
    select * into _sale from sales where id = _asked.paid_sale_id;
  end if;
  -- The day end and a table that was closed void what is open, and the money for it may lie in a drawer by then.
  -- What a till had billed before is no open order, also when it was voided or discarded since.
  if _sale.payment_status not in ('pending', 'voided')
    or _sale.payment_status = 'voided' and _sale.client_sale_id is not null
    or exists (select from voids where sale_id = _sale.id) then
    raise exception 'This order was settled on another till: order % is %',
      _sale.order_number, _sale.payment_status using errcode = 'TL002';
  end if;
  if _open is not null and _sale.id is not null then
    _unsent := internal.leave_behind(_sale, _open -> 'lines', _asked);
    perform internal.take_paid_off_closed(_sale.id, _open -> 'lines');
    select * into _sale from sales where id = _sale.id;
  end if;
  _sale.payment_status := 'pending';
  if _given.total_amount < _sale.total_amount then
    perform internal.note_reduced_order(_sale, _given.terminal_id, _given);
  end if;
  -- The cart holds what was on the order, so its lines take the place of the stored ones.
  delete from sale_items where sale_id = _sale.id and id not in (
    select (line ->> 'id')::uuid from jsonb_array_elements(_item -> 'sale_items') as line
  );
end $$;

-- Adds who sold to whom, as far as they are known here, and the shift whose drawer took the money.
create function internal.with_people_and_shift(_given sales, _tenant_id uuid, _item jsonb, _refunds uuid[]) returns sales
language plpgsql stable as $$
declare
  _session constant text := _item #>> '{sale,cash_session_id}';
begin
  -- What goes back goes to whoever bought it: to their account, and off what they have spent.
  if _refunds <> '{}' and _given.patron_id is null then
    select sales.patron_id, sales.customer_name into _given.patron_id, _given.customer_name
    from refunds join sales on sales.id = original_sale_id
    left join internal.refund_credits as credit on refund_id = refunds.id and method = 'account'
    where refunds.id = any (_refunds) and refunds.branch_id = _given.branch_id
      and (sales.patron_id is not null or credit.refund_id is not null)
    order by credit.amount desc nulls last
    limit 1;
  end if;
  _given.user_id := internal.known_person(_given.user_id, _tenant_id);
  _given.waiter_id := internal.known_person(_given.waiter_id, _tenant_id);
  _given.hdc_activated_by := internal.known_person(_given.hdc_activated_by, _tenant_id);
  _given.cash_session_id := case
    -- What is captured for a past day was paid into no drawer of today.
    when _given.is_historical_capture then null
    -- One that was opened offline and hasn't arrived yet takes its sales when it does.
    when _session is not null then internal.known_session(_session, _given.branch_id)
    else internal.shift_at(_given.terminal_id, _given.created_at)
  end;
  return _given;
end $$;

-- Writes the header of a sale that was no open order, still without its rows. Null when the same sale has arrived on another
-- connection and was committed meanwhile.
create function internal.begin_sale(_given sales, _branch_code text, _warning text) returns sales
language plpgsql as $$
declare
  _waited constant boolean := _given.offline_sync_status is not null;
  _number text := _given.order_number;
  _sale sales;
begin
  -- Offline a till counts for itself. The number on the slip stays readable in the notes.
  if _waited or _number is null then
    _number := coalesce(
      case
        when _given.is_historical_capture and _given.effective_trading_date is not null
        then generate_order_number_for_date(_branch_code, _given.effective_trading_date)
        else generate_order_number(_branch_code)
      end,
      _number);
  end if;
  insert into sales (
    client_sale_id, branch_id, terminal_id, user_id, waiter_id, cash_session_id, order_number, invoice_number,
    order_type, table_id, table_number, guest_count, patron_id, customer_name, notes, subtotal, tax_amount,
    discount_amount, discount_reason, tip_amount, total_amount, loyalty_points_redeemed,
    loyalty_discount_amount, payment_method, payment_status, order_status, effective_trading_date,
    is_historical_capture, hdc_session_id, hdc_activated_by, hdc_reason, offline_sync_status, is_sandbox,
    created_at
  ) values (
    _given.client_sale_id, _given.branch_id, _given.terminal_id, _given.user_id,
    _given.waiter_id, _given.cash_session_id, _number,
    -- The customer waits for the receipt that it is printed on. One that waited has long left without.
    coalesce(_given.invoice_number, case when not _waited then generate_invoice_number(_given.branch_id) end),
    _given.order_type,
    _given.table_id, _given.table_number, _given.guest_count, _given.patron_id, _given.customer_name,
    nullif(concat_ws(' | ', _given.notes, 'Offline ref: ' || nullif(_given.order_number, _number), _warning), ''),
    _given.subtotal, _given.tax_amount, _given.discount_amount, _given.discount_reason, _given.tip_amount,
    _given.total_amount, _given.loyalty_points_redeemed, _given.loyalty_discount_amount,
    _given.payment_method, _given.payment_status, 'pending', _given.effective_trading_date,
    _given.is_historical_capture, _given.hdc_session_id, _given.hdc_activated_by, _given.hdc_reason,
    _given.offline_sync_status, _given.is_sandbox,
    _given.created_at
  )
  on conflict (client_sale_id) do nothing
  returning * into _sale;
  return _sale;
end $$;

-- Writes the goods of a sale, with what was chosen for them.
create function internal.write_sale_lines(_sale_id uuid, _lines jsonb) returns void
language plpgsql as $$
declare
  _written_at constant timestamptz := clock_timestamp();
  _count constant integer := jsonb_array_length(_lines);
  _written integer;
begin
  insert into sale_items (
    id, sale_id, product_id, combo_id, product_name, quantity, unit_price, discount_amount, subtotal, created_at
  )
  select
    line.id, _sale_id, line.product_id, line.combo_id, line.product_name, line.quantity, line.unit_price,
    line.discount_amount, line.subtotal,
    -- A combo's choices follow it, also where the clock is coarse.
    _written_at + place * interval '1 microsecond'
  from jsonb_array_elements(_lines) with ordinality as given(item, place)
  cross join jsonb_populate_record(null::sale_items, item) as line
  on conflict (id) do nothing;
  get diagnostics _written = row_count;
  if _written < _count and _count > (
    select count(*) from sale_items where sale_id = _sale_id and id in (
      select (line ->> 'id')::uuid from jsonb_array_elements(_lines) as line
    )
  ) then
    raise exception 'Lines of this sale belong to another one';
  end if;

  insert into sale_modifiers (id, sale_item_id, modifier_item_id, name, price_adjustment, quantity)
  select
    choice.id, (line ->> 'id')::uuid, choice."modifierItemId", choice.name,
    coalesce(choice."priceAdjustment", choice.price, 0), coalesce(choice.quantity, 1)
  from jsonb_array_elements(_lines) as line
  cross join jsonb_to_recordset(nullif(line -> 'modifiers', 'null')) as choice(
    id uuid, "modifierItemId" uuid, name text, "priceAdjustment" numeric, price numeric, quantity numeric)
  on conflict (id) do nothing;
end $$;

-- Writes what the kitchen gets, but for what it has been told of an open order before.
create function internal.write_kitchen_lines(_sale_id uuid, _lines jsonb, _unsent jsonb) returns void
language plpgsql as $$
begin
  insert into order_items (
    id, sale_id, product_id, kitchen_station_id, quantity, unit_price, subtotal, notes, status
  )
  select
    line.id, _sale_id, line.product_id, line.kitchen_station_id, due, line.unit_price, line.subtotal,
    line.notes, coalesce(line.status, 'pending')
  from jsonb_array_elements(_lines) as given
  cross join jsonb_populate_record(null::order_items, given) as line
  -- Another till may have sent the same line of an open order since.
  cross join least(line.quantity, (_unsent ->> (given ->> 'line'))::numeric) as due
  where due > 0
  on conflict (id) do nothing;
end $$;

-- Writes the discount, the tip and the payments of a sale. Most have neither of the first two.
create function internal.write_sale_money(_sale_id uuid, _given sales, _tenant_id uuid, _item jsonb) returns void
language plpgsql as $$
begin
  if _item ->> 'discount' is not null then
    insert into order_discounts (id, sale_id, discount_type, discount_value, reason, applied_by)
    select
      id, _sale_id, discount_type, discount_value, reason, internal.known_person(applied_by, _tenant_id)
    from jsonb_populate_record(null::order_discounts, _item -> 'discount')
    where id is not null
    on conflict (id) do nothing;
  end if;

  if _item ->> 'tip' is not null then
    insert into waiter_tips (id, sale_id, branch_id, waiter_id, tip_amount, tip_type, is_pooled)
    select
      id, _sale_id, _given.branch_id, internal.known_person(waiter_id, _tenant_id),
      -- The waiter is paid this, and only what stands on the sale is counted.
      least(tip_amount, _given.tip_amount), tip_type,
      coalesce(is_pooled, false)
    from jsonb_populate_record(null::waiter_tips, _item -> 'tip')
    where id is not null
    on conflict do nothing;
  end if;

  insert into pos_payments (id, sale_id, client_leg_id, payment_method, amount, tendered, tip_amount)
  select id, _sale_id, client_leg_id, payment_method, amount, tendered, tip_amount
  from jsonb_populate_recordset(null::pos_payments, _item -> 'pos_payments')
  on conflict do nothing;
end $$;

-- Completes the header, once all rows are there. That of an open order takes over what the till gives.
create function internal.complete_sale(_sale sales, _given sales, _is_discarded boolean, _warning text) returns sales
language plpgsql as $$
declare
  _waited constant boolean := _given.offline_sync_status is not null;
begin
  if _sale.payment_status <> 'pending' then
    update sales set
      payment_status = case when _is_discarded then 'voided' else payment_status end,
      order_status = 'completed',
      offline_sync_status = case
        when _is_discarded then 'discarded' when _waited then 'synced' else offline_sync_status end,
      offline_synced_at = case when _waited then now() else offline_synced_at end
    where id = _sale.id;
    return _sale;
  end if;
  update sales set
    client_sale_id = _given.client_sale_id,
    terminal_id = _given.terminal_id,
    user_id = _given.user_id,
    waiter_id = _given.waiter_id,
    cash_session_id = _given.cash_session_id,
    shift_id = null,
    order_type = _given.order_type,
    -- It may have moved to another table since.
    table_id = coalesce(table_id, _given.table_id),
    table_number = coalesce(table_number, _given.table_number),
    patron_id = _given.patron_id,
    customer_name = _given.customer_name,
    notes = nullif(concat_ws(
      ' | ', notes, case when _waited then 'Offline ref: ' || _given.order_number end, _warning), ''),
    subtotal = _given.subtotal,
    tax_amount = _given.tax_amount,
    discount_amount = _given.discount_amount,
    discount_reason = _given.discount_reason,
    tip_amount = _given.tip_amount,
    total_amount = _given.total_amount,
    loyalty_points_redeemed = _given.loyalty_points_redeemed,
    loyalty_discount_amount = _given.loyalty_discount_amount,
    payment_method = _given.payment_method,
    payment_status = _given.payment_status,
    order_status = 'completed',
    -- It belongs to the day and the drawer that took the money, not to those in which the guests sat down.
    created_at = _given.created_at,
    trading_date = coalesce(_given.effective_trading_date, internal.day_of(_given.created_at)),
    invoice_number = coalesce(
      invoice_number, _given.invoice_number, case when not _waited then generate_invoice_number(_given.branch_id) end),
    offline_sync_status = case when _is_discarded then 'discarded' when _waited then 'synced' end,
    offline_synced_at = case when _waited then now() end
  where id = _sale.id
  returning * into _sale;
  update external_orders set payment_state = 'paid' where tillora_sale_id = _sale.id;
  return _sale;
end $$;

-- Writes a sale that a terminal sends, with all of its rows. Every row brings its id, so what an earlier attempt
-- has written, on whichever road, stays as it is and the rest is added. The header is completed last: stock, late
-- sales and ledger follow that and must find the rows. A completed sale is whole and is never touched again; a
-- line that was taken off since would else come back. A sale that was discarded on its device arrives as voided.
create function internal.record_sale(_branch_id uuid, _terminal_id uuid, _item jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  _is_discarded constant boolean := coalesce(jsonb_typeof(_item -> 'discarded') = 'object', false);
  _refunds constant uuid[] := array(
    select refund::uuid from jsonb_array_elements_text(nullif(_item -> 'refund_ids', 'null')) as refund);
  _tenant_id uuid;
  _branch_code text;
  _given sales;
  _sale sales;
  _taken record;
  _unsent jsonb := '{}';
  _unexplained text;
  _warning text;
begin
  select customer_id, code into _tenant_id, _branch_code from branches where id = _branch_id;
  _given := internal.given_sale(_branch_id, _terminal_id, _item);
  -- Before any row is locked: the day end that it may have to wait for locks some of them.
  perform internal.join_trading_day(_branch_id);
  -- Often it is for its missing lines that a sale is discarded.
  if jsonb_array_length(_item -> 'sale_items') = 0 and not _is_discarded then
    raise exception 'Refused to sync sale with zero line items — item payload missing (needs review).';
  end if;

  select * into _sale from sales where client_sale_id = _given.client_sale_id for no key update;
  if found then
    if _sale.branch_id is distinct from _branch_id then
      raise exception 'This sale belongs to another branch' using errcode = 'TL001';
    end if;
    -- Older tills completed the header first, and may have lost the line before its rows.
    if _sale.order_status = 'completed' and exists (select from sale_items where sale_id = _sale.id) then
      return internal.answer_repeat(_sale, _given, _tenant_id, _item);
    end if;
  elsif coalesce(_item ->> 'open_sale_id', _item ->> 'open_order') is not null then
    _taken := internal.take_open_order(_given, _item);
    _sale := _taken._sale;
    _unsent := _taken._unsent;
  end if;

  if not _is_discarded then
    perform internal.demand_unsold_web_orders(_branch_id, _item);
    _unsent := _unsent || internal.told_web_lines(_branch_id, _item);
  end if;
  _unexplained := internal.refund_differences(_item, _branch_id);
  _warning := nullif(concat_ws(' | ',
    internal.sale_differences(_item, _given.total_amount, _given.discount_amount + _given.loyalty_discount_amount),
    _unexplained), '');
  _given := internal.with_people_and_shift(_given, _tenant_id, _item, _refunds);

  if _sale.id is null then
    _sale := internal.begin_sale(_given, _branch_code, _warning);
    if _sale.id is null then return internal.record_sale(_branch_id, _terminal_id, _item); end if;
  end if;
  perform internal.write_sale_lines(_sale.id, _item -> 'sale_items');
  perform internal.write_kitchen_lines(_sale.id, _item -> 'order_items', _unsent);
  perform internal.write_sale_money(_sale.id, _given, _tenant_id, _item);
  _sale := internal.complete_sale(_sale, _given, _is_discarded, _warning);

  if _refunds <> '{}' then
    perform internal.pay_refunds(_sale, _tenant_id, _refunds);
  end if;
  -- The drawer agrees with it, so nobody else would ask.
  if _unexplained is not null then
    perform internal.note_risk(
      _tenant_id, _branch_id, 'money_back_without_refund', 'sale', _given.user_id, _given.total_amount,
      concat_ws(': ', _sale.order_number, _unexplained), _given.created_at);
  end if;
  if _sale.table_id is not null and not _given.is_historical_capture and not _is_discarded then
    perform internal.leave_table(
      _sale.table_id, case when _given.offline_sync_status is not null then _given.created_at else now() end);
  end if;
  return jsonb_build_object(
    'saleId', _sale.id, 'order_number', _sale.order_number, 'invoice_number', _sale.invoice_number,
    'duplicate', false,
    'unsent', _unsent,
    'leftOpen', internal.left_open((_item #>> '{open_order,request}')::uuid),
    'loyalty', internal.award_program(_sale.id, _tenant_id, _given.total_amount, nullif(_item -> 'loyalty', 'null')),
    'warning', nullif(concat_ws(' | ', _warning, internal.follow_up_sale(_sale.id, _tenant_id, _item)), ''));
end $$;

-- Writes down once that a sale was given up before it was sent, and whether the backend had the word of who allowed it.
create function internal.note_discarded_sale(_branch_id uuid, _terminal_id uuid, _sale_id uuid, _discarded jsonb)
returns void language plpgsql set search_path = public as $$
declare
  _manager profiles;
begin
  if exists (select from audit_logs where id = (_discarded ->> 'id')::uuid) then
    return;
  end if;
  select manager.* into _manager
  from internal.take_approval(
    (_discarded ->> 'approvalId')::uuid, (_discarded ->> 'managerId')::uuid, _branch_id, _terminal_id,
    'void_transactions') as manager_id
  join profiles as manager on manager.id = manager_id;
  insert into audit_logs (id, action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
  select
    (_discarded ->> 'id')::uuid, 'queued_sale_discarded', 'pos_terminal', _sale_id, branches.customer_id, _branch_id,
    internal.known_person((_discarded ->> 'staffId')::uuid, branches.customer_id),
    jsonb_build_object(
      'terminal_id', _terminal_id,
      'timestamp', _discarded -> 'at',
      'override_method', 'manager_pin',
      'authorized_by_id', coalesce(to_jsonb(_manager.id), _discarded -> 'managerId'),
      'authorized_by_name', coalesce(to_jsonb(_manager.full_name), _discarded -> 'managerName'),
      'manager_confirmed', _manager.id is not null,
      'order_number', sales.order_number,
      'total_amount', sales.total_amount,
      'payment_method', sales.payment_method,
      'reason', case
        when sales.offline_sync_status is distinct from 'discarded' then 'It had arrived before, and stands'
        when _manager.id is null then 'Discarded on the till, allowed without a line'
        else 'Discarded on the till'
      end)
  from sales join branches on branches.id = sales.branch_id
  where sales.id = _sale_id
  on conflict (id) do nothing;
end $$;

-- Each sale by itself: one that can't be written doesn't hold back the others of its batch, and its code tells the
-- till whether to send it again. Errors of the server's own go on to the caller and undo everything.
create function internal.record_sales(_branch_id uuid, _terminal_id uuid, _items jsonb) returns setof jsonb
language plpgsql set search_path = public as $$
declare
  _item jsonb;
  _written jsonb;
begin
  -- Two devices may send the same sales in another order, such as after a till was replaced.
  perform from sales
  where client_sale_id in (select item ->> 'client_sale_id' from jsonb_array_elements(_items) as item)
  order by id
  for no key update;
  -- It holds the goods of all its sales until it ends, so it takes them as any single sale does.
  if jsonb_array_length(_items) > 1 then
    perform internal.join_trading_day(_branch_id);
    perform internal.hold_order_numbers(_branch_id);
    perform from branch_stock
    where branch_id = _branch_id and product_id in (
      select part.product_id
      -- As texts: an id that is none must refuse its own sale alone.
      from (
        select distinct line ->> 'product_id' as id
        from jsonb_array_elements(_items) as item, jsonb_array_elements(item -> 'sale_items') as line
      ) as sold
      join products on products.customer_id = (select customer_id from branches where id = _branch_id)
        and products.id::text = sold.id
      cross join internal.stock_sold_with(_branch_id, products.id, 1) as part)
    order by product_id
    for no key update;
  end if;
  for _item in select value from jsonb_array_elements(_items) loop
    begin
      _written := internal.record_sale(_branch_id, _terminal_id, _item);
      if jsonb_typeof(_item -> 'discarded') = 'object' then
        perform internal.note_discarded_sale(
          _branch_id, _terminal_id, (_written ->> 'saleId')::uuid, _item -> 'discarded');
      end if;
      return next _written || jsonb_build_object('ok', true, 'client_sale_id', _item -> 'client_sale_id');
    exception
      -- A batch holds the goods of all its sales at once, so it may lock itself out with another till.
      when deadlock_detected or lock_not_available or serialization_failure
        or sqlstate 'TL001' or sqlstate 'TL002'
        or data_exception or integrity_constraint_violation or raise_exception then
        -- Alone it is sent again as a whole, while the till waits for its number.
        if sqlstate like '40%' and jsonb_array_length(_items) = 1 then raise; end if;
        return next jsonb_build_object(
          'ok', false, 'client_sale_id', _item -> 'client_sale_id', 'error', sqlerrm,
          'code', case sqlstate
            when 'TL001' then 'OTHER_BRANCH'
            when 'TL002' then 'ORDER_SETTLED'
            when '40P01' then 'BUSY'
            when '55P03' then 'BUSY'
            when '40001' then 'BUSY'
            else 'INVALID'
          end);
    end;
  end loop;
end $$;

-- The sales that `internal.sales_by_day` counts, one by one. It has no settings of its own, or Postgres would read all
-- of them before it looked at what is asked.
create function internal.counted_sales(_branch_ids uuid[], _from date, _to date) returns setof sales
language sql stable as $$
  select * from public.sales
  where branch_id = any (_branch_ids) and trading_date between _from and _to
    and payment_status = 'completed' and order_status = 'completed' and not is_historical
    and internal.counts_among(is_sandbox, _branch_ids)
$$;

-- How much of its product a line has sold. What came back has a price below zero, and a quantity above it.
create function internal.quantity_sold(_line sale_items) returns numeric language sql immutable as $$
  select case when _line.unit_price < 0 then -_line.quantity else _line.quantity end
$$;

-- Notes with each line of a sale what it has brought, its VAT and what its goods have cost, so that lines add up to the sale
-- and its VAT to the cent. A discount of the sale lowers what is sold, and not what comes back. What was noted once stays:
-- the product may have another VAT type by now, or the dish another recipe.
create function internal.note_line_figures(_sale sales) returns void
language plpgsql set search_path = public as $$
declare
  -- Of an amount with VAT.
  _usual constant numeric := 3.0 / 23;
begin
  if (
    select bool_and(net_amount is not null and cost_amount is not null)
      and (sum(net_amount + vat_amount), sum(vat_amount)) = (_sale.total_amount, _sale.tax_amount)
    from sale_items where sale_id = _sale.id
  ) then
    return;
  end if;
  with line as (
    select
      item.id, item.product_id, quantity, subtotal, unit_price, cost_amount,
      case when net_amount is null then internal.tax_code_of(vat_type) else coalesce(vat_code, 'STD') end as code,
      greatest(subtotal, 0) as share, item.created_at
    from sale_items as item left join products on products.id = product_id
    where sale_id = _sale.id
  ), sums as (
    select sum(subtotal) - _sale.total_amount as discount, sum(share) as sold, sum(subtotal) as goods from line
  ), weighed as (
    select
      line.*, discount,
      case when sold > 0 then share else subtotal end as weight,
      nullif(case when sold > 0 then sold else goods end, 0) as whole,
      sum(case when sold > 0 then share else subtotal end) over (order by code = 'STD', created_at, id) as reached
    from line, sums
  ), priced as (
    select
      *, subtotal - coalesce(round(discount * reached / whole, 2) - round(discount * (reached - weight) / whole, 2), 0) as gross
    from weighed
  ), taxed as (
    select
      *, sum(gross) filter (where code = 'STD') over () as taxable,
      coalesce(sum(gross) filter (where code = 'STD') over (order by created_at, id), 0) as taxable_so_far,
      row_number() over (order by code = 'STD' desc, abs(gross) desc, id) as place
    from priced
  ), rated as (
    select
      *, case
        when _sale.tax_amount = 0 and not internal.charges_vat(_sale.branch_id) then 0
        -- Goods that are exchanged for others leave next to nothing, from which no rate can be read.
        when taxable = 0 or abs(taxable * _usual - _sale.tax_amount) <= greatest(0.05, abs(_sale.tax_amount) * 0.02) then _usual
        else _sale.tax_amount / taxable
      end as rate
    from taxed
  ), vat as (
    select
      *, case when code = 'STD'
        then round(taxable_so_far * rate, 2) - round((taxable_so_far - gross) * rate, 2) else 0 end as vat
    from rated
  ), figures as (
    select
      id, gross, vat + case place when 1 then _sale.tax_amount - sum(vat) over () else 0 end as vat,
      case
        when code = 'STD' then case when rate <> 0 then code end
        -- Bread is zero-rated only where somebody charges VAT at all.
        when _sale.tax_amount <> 0 or internal.charges_vat(_sale.branch_id) is not false then code
      end as code,
      coalesce(cost_amount, internal.cost_of_line(_sale, id, product_id, quantity, unit_price < 0)) as cost
    from vat
  )
  update sale_items as item set
    net_amount = gross - figures.vat, vat_amount = figures.vat, vat_code = figures.code, cost_amount = figures.cost
  from figures
  where item.id = figures.id
    and (net_amount, vat_amount, vat_code, cost_amount) is distinct from (gross - figures.vat, figures.vat, figures.code, figures.cost);
end $$;

-- What the goods of a line have cost by the movements of its sale, a dish by its ingredients. What came back is worth what it
-- had cost, and cooked food nothing.
create function internal.cost_of_line(
  _sale sales, _item_id uuid, _product_id uuid, _quantity numeric, _came_back boolean
) returns numeric
language plpgsql stable set search_path = public as $$
declare
  _documents constant uuid[] := case
    when _came_back then array(select id from refunds where paid_sale_id = _sale.id)
    else array[_sale.id]
  end;
  _type constant text := case when _came_back then 'refund' else 'sale' end;
  _unit_cost numeric;
begin
  select sum(quantity * unit_cost) / nullif(sum(quantity), 0) into _unit_cost
  from stock_movements
  where reference_id = any (_documents) and reference_type = _type and product_id = _product_id;
  if _unit_cost is null or exists (select from sale_modifiers where sale_item_id = _item_id) then
    select sum(part.quantity * moved.unit_cost) / nullif(_quantity, 0) into _unit_cost
    from (
      select * from internal.stock_sold_with_line(_sale.branch_id, _item_id, _product_id, _quantity) where not _came_back
      union all
      select * from internal.stock_sold_with(_sale.branch_id, _product_id, _quantity, false)
      where _came_back and _product_id is not null
    ) as part
    cross join lateral (
      select sum(quantity * unit_cost) / nullif(sum(quantity), 0) as unit_cost
      from stock_movements
      where reference_id = any (_documents) and reference_type = _type and product_id = part.product_id
    ) as moved;
  end if;
  return round(coalesce(_unit_cost * _quantity, 0), 2) * case when _came_back then -1 else 1 end;
end $$;

-- What was sold on some days, and as many days before each of them. A day that isn't over is measured against the same
-- hours of the earlier one, or every morning would look like a disaster.
create function internal.sales_before(_branch_ids uuid[], _from date, _to date, _days integer) returns jsonb
language plpgsql stable set search_path = public as $$
begin
  return (
    select jsonb_build_object(
      'total', coalesce(whole.total, 0) - later.total, 'count', coalesce(whole.count, 0) - later.count)
    from
      (
        select sum(total) as total, sum(orders) as count
        from internal.sales_by_day(_branch_ids, _from - _days, _to - _days)) as whole,
      (
        select coalesce(sum(total_amount), 0) as total, count(*) filter (where internal.sells(sale)) as count
        from internal.counted_sales(_branch_ids, _to - _days, _to - _days) as sale
        -- What was captured afterwards has no hour in that day.
        where created_at > now() - _days * interval '1 day'
          and created_at < internal.start_of(_to - _days + 1)) as later);
end $$;

-- What the shops of a company where the caller works have sold on some days, and `_days` earlier. Pages ask for today
-- again and again, and for the days before it once an hour.
create function company_sales(_customer_id uuid, _from date, _to date, _days integer) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _managed constant uuid[] := access.branches('manager');
  _branches constant uuid[] := array(
    select id from branches
    where customer_id = _customer_id and id = any (access.branches())
      and is_active and internal.counts_in_figures(branches));
begin
  if access.caller() is null then
    raise exception 'permission denied for the sales of companies' using errcode = '42501';
  end if;
  return (
    with sold as materialized (
      select branch_id, trading_date, total, orders from internal.sales_by_day(_branches, _from, _to)
    )
    select jsonb_build_object(
      'branches', (
        select coalesce(jsonb_agg(jsonb_build_object(
          'id', id, 'name', name, 'code', code, 'total', coalesce(own.total, 0), 'count', coalesce(own.count, 0),
          'health', overall_score, 'risk', risk_band) order by name, id), '[]')
        from branches
        left join (select branch_id, sum(total) as total, sum(orders) as count from sold group by 1) as own
          on own.branch_id = id
        left join lateral (
          select overall_score, risk_band from health_scores
          where store_id = branches.id and store_id = any (_managed) order by score_date desc limit 1) as health on true
        where id = any (_branches)),
      'days', (
        select coalesce(jsonb_agg(jsonb_build_object(
          'date', trading_date, 'total', total, 'count', count) order by trading_date), '[]')
        from (select trading_date, sum(total) as total, sum(orders) as count from sold group by 1) as days),
      'order_types', (
        select coalesce(jsonb_object_agg(type, count), '{}')
        from (
          select coalesce(nullif(order_type, ''), 'unknown') as type, count(*) as count
          from internal.counted_sales(_branches, _from, _to)
          where id not in (select id from internal.credits(_branches, _from, _to))
          group by 1) as types),
      'before', internal.sales_before(_branches, _from, _to, _days)));
end $$;

-- Today at a branch: what its command centre shows, read at one moment. While a night goes on, what it has sold since midnight
-- is part of its day there, though the books have it under the next one.
create function branch_figures(_branch_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _today constant date := internal.day_under_way(_branch_id);
  _until constant date := least(_today + 1, internal.day_of(now()));
  _begins constant timestamptz := internal.start_of(_today);
begin
  if not access.serves(_branch_id) then
    raise exception 'permission denied for this branch' using errcode = '42501';
  end if;
  return jsonb_build_object(
    'trading_date', _today,
    'until', _until,
    'sales', (
      select jsonb_build_object('total', coalesce(sum(total), 0), 'count', coalesce(sum(orders), 0))
      from internal.sales_by_day(array[_branch_id], _today, _until)),
    'before', internal.sales_before(array[_branch_id], _today, _until, 1),
    'refunds', (
      select jsonb_build_object('total', coalesce(sum(total_amount), 0), 'count', count(*))
      from refunds
      where branch_id = _branch_id and status in ('processed', 'approved')
        and created_at >= _begins and created_at < internal.start_of(_until + 1)),
    'cash_variance', (
      select coalesce(sum(abs(variance)), 0) from cash_register_sessions
      where branch_id = _branch_id and status <> 'open' and closed_at >= _begins),
    'low_stock', (
      select count(*) from branch_stock
      where branch_id = _branch_id and min_quantity > 0 and quantity <= min_quantity),
    'open_registers', (
      select count(*) from cash_register_sessions where branch_id = _branch_id and status = 'open'),
    'staff_on_shift', (
      select count(*) from staff_attendance where branch_id = _branch_id and clock_out is null),
    'open_tabs', jsonb_array_length(internal.day_end_blockers(_branch_id, _today) -> 'orders'),
    'deliveries', (
      select count(*) from delivery_orders where branch_id = _branch_id and status in ('pending', 'preparing')),
    'receipts', (select count(*) from goods_receipts where branch_id = _branch_id and status = 'pending'),
    'hours', (
      select coalesce(jsonb_agg(to_jsonb(hours)), '[]')
      from (
        select
          day = _today as is_today,
          -- The hours of a night go on after 23.
          floor(extract(epoch from created_at - internal.start_of(day)) / 3600)::integer as hour,
          sum(total_amount) as total, count(*) filter (where internal.sells(sale)) as count
        from (values (_today), (_today - 1)) as shown (day)
        join internal.counted_sales(array[_branch_id], _today - 1, _until) as sale
          on trading_date between day and day + (_until - _today)
        -- What was rung after the last close, or captured afterwards, has no hour in this day.
        where internal.day_of(created_at) = trading_date
          and created_at < internal.start_of(day + 1) + interval '5 hours'
        group by 1, 2) as hours),
    'top_sellers', (
      select coalesce(jsonb_agg(to_jsonb(best)), '[]')
      from (
        select coalesce(products.name, own_name, 'Unknown') as name, quantity, total
        from (
          select
            product_id, case when product_id is null then product_name end as own_name,
            sum(internal.quantity_sold(sale_items)) as quantity,
            sum(net_amount + vat_amount) as total, min(sale_items.created_at) as first_sold
          from internal.counted_sales(array[_branch_id], _today, _until) as sale join sale_items on sale_id = sale.id
          group by 1, 2) as lines
        left join products on products.id = product_id
        where quantity > 0
        order by quantity desc, first_sold
        limit 5) as best));
end $$;

-- Whether an order that is to be paid at the counter can still be paid. A guest who stood in the queue for longer than his
-- voucher lasts has it taken all the same, until the night in which he ordered is over.
create function internal.can_be_paid(_order held_orders) returns boolean language sql stable as $$
  select _order.voucher_expires_at is null or now() < greatest(
    _order.voucher_expires_at,
    (internal.day_of(_order.held_at - interval '5 hours') + 1 + time '05:00') at time zone interval '2 hours')
$$;
