-- The statutory firearms registers. Each store has its own licence and its own registers, to which rows are only added.

-- Row rules look at a new row only after its triggers: who may not write it shall neither learn anything from them nor hold up
-- those who may.
create function access.demand_registers(_branch_id uuid, _permissions text[]) returns void
language plpgsql stable set search_path = public as $$
begin
  if not access.is_server() and (_branch_id = any (access.branches('admin', _permissions))) is not true then
    raise exception 'You may not open the firearms registers of this store' using errcode = '42501';
  end if;
end $$;

-- One after the other: numbers have no gaps, and each row holds the hash of the one before it.
create function internal.lock_registers(_branch_id uuid) returns void language sql as $$
  select pg_advisory_xact_lock(hashtextextended('firearms registers ' || _branch_id, 0))
$$;

-- All that the row holds, in a form that no setting of a session changes. Columns that later releases add are empty in older
-- rows, and change nothing of their hash.
create function internal.hash_of_entry(_row fc_register_entries) returns text language sql stable as $$
  select encode(sha256(convert_to(jsonb_strip_nulls(
    to_jsonb(_row) - 'row_hash' || jsonb_build_object('created_at', extract(epoch from _row.created_at)))::text, 'UTF8')), 'hex')
$$;

-- The weekly return on which a register's rows stand. Staff stand on none.
create function internal.return_of(_register_type text) returns text language sql immutable as $$
  select case
    when _register_type = 'stock_ammunition' then 'saps_350b'
    when _register_type in ('stock_firearms', 'safe_custody', 'parts') then 'saps_350a'
  end
$$;

-- Until when the day is closed by a certified month or a return that was made; null where it is open.
create function internal.closed_until(_branch_id uuid, _register_type text, _day date) returns date
language sql stable set search_path = public as $$
  select max(period_end) from (
    select period_start, period_end from fc_certification_packs
    where branch_id = _branch_id and register_type = _register_type
    union all
    select period_start, period_end from fc_cfr_returns
    where branch_id = _branch_id and return_type = internal.return_of(_register_type)
  ) as closed
  where _day between period_start and period_end
$$;

-- Under which date something enters that happened on a day: its own, or the first that is open from today on.
create function internal.entry_day(_branch_id uuid, _register_type text, _day date) returns date
language plpgsql stable set search_path = public as $$
declare
  _closed date := internal.closed_until(_branch_id, _register_type, _day);
begin
  if _closed is null then return _day; end if;
  _day := internal.day_of(now());
  loop
    _closed := internal.closed_until(_branch_id, _register_type, _day);
    exit when _closed is null;
    _day := _closed + 1;
  end loop;
  return _day;
end $$;

create function internal.enter_correction(_row fc_register_entries) returns fc_register_entries
language plpgsql set search_path = public as $$
declare
  _original fc_register_entries;
  _before integer := (select entry_seq from fc_register_entries where supersedes_entry_id = _row.supersedes_entry_id limit 1);
begin
  select * into _original from fc_register_entries
  where id = _row.supersedes_entry_id and branch_id = _row.branch_id and register_type = _row.register_type;
  if not found then
    raise exception 'The row that this corrects is on another register' using errcode = 'check_violation';
  elsif _before is not null then
    raise exception 'Row % was corrected already, by row %', _original.entry_seq, _before using errcode = 'check_violation';
  elsif coalesce(trim(_row.correction_reason), '') = '' then
    raise exception 'Reason is required for a correction' using errcode = 'check_violation';
  end if;
  -- It stands beside the row that it corrects for as long as that row's day is open.
  if _row.entry_date = _original.happened_on
    and internal.closed_until(_row.branch_id, _row.register_type, _original.entry_date) is null then
    _row.entry_date := _original.entry_date;
    _row.happened_on := _original.happened_on;
  end if;
  return _row;
end $$;

-- Thousands of rows may enter at once, by a plan that was made while the register was short.
create function enter_register() returns trigger
language plpgsql security definer set search_path = public set enable_seqscan = off as $$
declare
  _last fc_register_entries;
  _day date;
begin
  perform internal.lock_registers(new.branch_id);
  -- A second attempt after a lost answer: its key says so.
  if exists (select from fc_register_entries where id = new.id) then return new; end if;
  if (case new.register_type
    when 'personnel' then coalesce(trim(new.party_full_names), trim(new.party_surname), '') = ''
    when 'stock_ammunition' then coalesce(trim(new.ammo_calibre), '') = '' or coalesce(new.ammo_quantity, 0) <= 0
    else coalesce(trim(new.make), '') = '' and coalesce(array_to_string(new.serial_numbers, ''), '') = ''
  end) then
    raise exception '%', case new.register_type
      when 'personnel' then 'Enter the name of the person'
      when 'stock_ammunition' then 'Enter the calibre and the number of cartridges'
      else 'Enter a make or a serial number'
    end using errcode = 'check_violation';
  -- It would be in no month that is certified, and in no return. Where today is closed, the next open day stands for it.
  elsif new.source_event_id is null
    and new.entry_date > internal.entry_day(new.branch_id, new.register_type, internal.day_of(now())) then
    raise exception 'This day has not come yet' using errcode = 'check_violation';
  end if;

  new.happened_on := null;
  if new.supersedes_entry_id is not null then new := internal.enter_correction(new); end if;
  _day := internal.entry_day(new.branch_id, new.register_type, new.entry_date);
  if _day <> new.entry_date then
    if new.supersedes_entry_id is null and new.source_event_id is null then
      raise exception '% is closed: its month was certified, or its weekly return was made. The first open day is %',
        new.entry_date, _day using errcode = 'check_violation';
    end if;
    new.happened_on := new.entry_date;
    new.entry_date := _day;
  end if;

  select * into _last from fc_register_entries
  where tenant_id = new.tenant_id and branch_id = new.branch_id and register_type = new.register_type
  order by entry_seq desc limit 1;
  new.entry_seq := coalesce(_last.entry_seq, 0) + 1;
  new.page_no := (new.entry_seq - 1) / 25 + 1;
  new.prev_hash := _last.row_hash;
  new.created_at := now();
  new.created_by := access.author();
  new.recorded_by_name := coalesce(
    nullif(trim(new.recorded_by_name), ''), (select full_name from profiles where id = new.created_by));
  new.row_hash := internal.hash_of_entry(new);
  return new;
end $$;
create trigger enter_register before insert on fc_register_entries
  for each row execute function enter_register();

-- What people enter. Where they fill in the buyer of a sale, what the system knows of it isn't typed anew.
create function admit_entry() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform access.demand_registers(new.branch_id, '{manage_firearms_register}');
  if new.source_event_id is null or exists (select from fc_register_entries where id = new.id) then return new; end if;
  select direction, happened_on into new.direction, new.entry_date from internal.register_movements(new.branch_id)
  where source_event_id = new.source_event_id and register_type = new.register_type;
  if not found then
    raise exception 'This movement is on the register already' using errcode = 'check_violation';
  end if;
  return new;
end $$;
create trigger admit_entry before insert on fc_register_entries
  for each row when (current_user in ('authenticated', 'anon')) execute function admit_entry();

-- What is no firearm any more is sold without a trace, so more people may change a product than may take it off a register.
create function keep_on_register() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not access.is_server() and not exists (
    select from branches
    where customer_id = new.customer_id and id = any (access.branches('admin', '{manage_firearms_register}'))) then
    raise exception 'Only who keeps the firearms registers may take a product off them' using errcode = '42501';
  end if;
  return null;
end $$;
create trigger keep_on_register after update of firearms_register on products
  for each row when (
    old.firearms_register in ('firearm', 'ammunition', 'part') and new.firearms_register is distinct from old.firearms_register)
  execute function keep_on_register();

-- What enters by itself

-- The client whom a document names. Sales of a till name one only where he took the goods on account, and else a member.
create function internal.client_of(_document text, _id uuid) returns uuid
language sql stable set search_path = public as $$
  select case
    when _document in ('invoice', 'sales_invoice') then (select customer_id from sales_invoices where id = _id)
    when _document = 'credit_note' then (select customer_id from credit_notes where id = _id)
    when _document = 'sales_order' then (select client_id from sales_orders where id = _id)
    when _document = 'delivery_note' then (
      select coalesce(client_id, invoice.customer_id)
      from delivery_note_items as item
      left join sales_order_lines as line on line.id = item.sales_order_line_id
      left join sales_orders on sales_orders.id = sales_order_id
      left join sales_invoice_lines as billed on billed.delivery_note_item_id = item.id
      left join sales_invoices as invoice on invoice.id = billed.invoice_id and invoice.voided_at is null
      where delivery_note_id = _id
      order by coalesce(client_id, invoice.customer_id) limit 1)
    when _document = 'sale' then (select patron_id from sales where id = _id)
    when _document = 'refund' then (
      select patron_id from refunds join sales on sales.id = original_sale_id where refunds.id = _id)
  end
$$;

-- With whom the goods were, or went: as it stands in the row, for people move and companies change their names.
create function internal.party_of(_document text, _id uuid, _client_id uuid, _branch_id uuid)
returns table (full_names text, surname text, id_number text, registration_no text)
language sql stable set search_path = public as $$
  select
    coalesce(nullif(trim(first_name), ''), name), case when trim(first_name) <> '' then nullif(trim(last_name), '') end,
    (select identifier_value from party_identifiers
      where tenant_id = client.tenant_id and party_type = 'client' and party_id = client.id
        and identifier_type in ('sa_id_number', 'passport')
      order by identifier_type desc, created_at desc limit 1),
    coalesce(nullif(trim(registration_number), ''), (
      select identifier_value from party_identifiers
      where tenant_id = client.tenant_id and party_type = 'client' and party_id = client.id
        and identifier_type = 'company_registration'
      order by created_at desc limit 1))
  from fin_customers as client where id = coalesce(_client_id, internal.client_of(_document, _id))
  union all
  select supplier.name, null, null, null
  from grv_headers join fin_suppliers as supplier on supplier.id = supplier_id
  where grv_headers.id = case _document when 'grv' then _id when 'grv_line' then (select grv_id from grv_lines where id = _id) end
  union all
  select other.name, null, null, (
    select dealer_licence_no from fc_dealer_settings as settings
    where tenant_id = other.customer_id and coalesce(settings.branch_id, other.id) = other.id and dealer_licence_no <> ''
    order by settings.branch_id nulls last limit 1)
  from transfer_headers as transfer
  join branches as other on other.id = case _branch_id when from_branch_id then to_branch_id else from_branch_id end
  where _document = 'transfer' and transfer.id = _id
  limit 1
$$;

-- Serial units that have come to the store or left it. What is picked, lent out or in repair is still its own.
create function internal.unit_movements(_branch_id uuid)
returns table (
  id uuid, unit_id uuid, source_type text, source_id uuid, happened_at timestamptz, is_in boolean, is_sale boolean,
  client_id uuid, earlier_id uuid)
language sql stable set search_path = public as $$
  with event as (
    select
      event.*, unit.client_id,
      count(*) filter (where new_status in ('in_stock', 'allocated')) over (partition by unit_id order by occurred_at, event.id)
        as stay
    from products as product
    join stock_units as unit on unit.product_id = product.id
    join stock_unit_events as event on event.unit_id = unit.id
    where product.customer_id = (select customer_id from branches where branches.id = _branch_id)
      and product.firearms_register in ('firearm', 'part') and not event.is_sandbox
      -- A note that is dispatched and delivered says so too, and moves nothing.
      and new_status is not null
  ), placed as (
    select
      event.id, event.unit_id, event.source_type, event.source_id, event.occurred_at, event.to_branch_id as place,
      -- What is picked still lies in the store, until a delivery note takes it along. As `internal.is_on_hand` has it.
      event.new_status not in ('sold', 'in_transit', 'written_off', 'lost_stolen') and not (
        event.new_status = 'picked'
        and bool_or(event.source_type = 'delivery_note' and event.new_status = 'picked')
          over (partition by unit_id, stay order by occurred_at, event.id)) as is_here,
      event.source_type = 'delivery_note' or event.new_status = 'sold' or event.previous_status is not distinct from 'sold'
        as is_sale,
      event.client_id
    from event
  ), step as (
    select
      *, lag(is_here) over past as was_here, lag(place) over past as former_place, lag(placed.id) over past as earlier_id,
      lead(placed.id) over past is null as is_last
    from placed window past as (partition by placed.unit_id order by occurred_at, placed.id)
  )
  select
    step.id, unit_id, source_type, source_id,
    -- A till without a line tells of them later.
    coalesce(
      case when source_type = 'sale' and not is_here then (select created_at from sales where sales.id = source_id) end,
      case when source_type = 'refund' then (select created_at from refunds where refunds.id = source_id) end, occurred_at),
    way.is_in, is_sale, case when source_type = 'manual' and is_sale and is_last and not is_here then client_id end, earlier_id
  from step
  cross join lateral (
    select true as is_in where is_here and place = _branch_id and (was_here and former_place = _branch_id) is not true
    union all
    select false where coalesce(was_here, true) and coalesce(former_place, place) = _branch_id
      and (not is_here or place <> _branch_id)
  ) as way
$$;

-- Ammunition is counted in cartridges, whatever pack it is sold in. An opened pack stays in the store.
create function internal.ammunition_movements(_branch_id uuid)
returns table (
  id uuid, product_id uuid, source_type text, source_id uuid, happened_at timestamptz, is_in boolean, is_sale boolean,
  cartridges numeric, earlier_id uuid)
language sql stable set search_path = public as $$
  select
    moved.id, moved.product_id, reference_type, reference_id, moved_at, quantity > 0, movement_type = 'sale',
    abs(quantity) * coalesce(nullif(pack_qty_base, 0), 1),
    case when quantity > 0 and reference_type in ('sale', 'refund') then (
      select sold.id from stock_movements as sold
      where sold.reference_type = 'sale' and sold.product_id = moved.product_id and sold.quantity < 0
        and sold.reference_id = case reference_type
          when 'sale' then moved.reference_id else (select original_sale_id from refunds where refunds.id = moved.reference_id) end
      order by sold.created_at desc limit 1) end
  from products join stock_movements as moved on moved.product_id = products.id and branch_id = _branch_id
  where firearms_register = 'ammunition' and not moved.is_sandbox and reference_type is distinct from 'product_bundle'
$$;

-- What the registers of the store don't have yet, as it will stand there.
create function internal.register_movements(_branch_id uuid)
returns table (
  source_event_id uuid, register_type text, happened_on date, happened_at timestamptz, direction text, make text, model text,
  calibre text, stock_number text, serial_numbers text[], ammo_calibre text, ammo_make text, ammo_quantity numeric,
  party_full_names text, party_surname text, party_id_number text, party_registration_no text, lacks_buyer boolean)
language sql stable set search_path = public as $$
  with moved as (
    select
      movement.id, product_id, source_type, source_id, happened_at, is_in, is_sale, movement.client_id, earlier_id,
      unit_number, null::numeric as cartridges,
      array_remove(array[serial_number] || array(
        select identifier_value from stock_unit_identifiers as mark
        where mark.unit_id = unit.id and identifier_value is distinct from serial_number order by mark.created_at, mark.id),
        null) as serial_numbers
    from internal.unit_movements(_branch_id) as movement join stock_units as unit on unit.id = movement.unit_id
    where not exists (
      select from fc_register_entries as entry where entry.source_event_id = movement.id and entry.branch_id = _branch_id)
    union all
    select id, product_id, source_type, source_id, happened_at, is_in, is_sale, null, earlier_id, null, cartridges, null
    from internal.ammunition_movements(_branch_id) as movement
    where not exists (
      select from fc_register_entries as entry where entry.source_event_id = movement.id and entry.branch_id = _branch_id)
  )
  select
    moved.id,
    case firearms_register when 'ammunition' then 'stock_ammunition' when 'part' then 'parts' else 'stock_firearms' end,
    internal.day_of(happened_at), happened_at, case when is_in then 'debit' else 'credit' end,
    case when cartridges is null then coalesce(product_make, brand, product.name) end,
    case when cartridges is null then coalesce(product.model, product.name) end, case when cartridges is null then product.calibre end,
    coalesce(unit_number, sku), serial_numbers,
    case when cartridges > 0 then coalesce(product.calibre, product.name) end,
    case when cartridges > 0 then coalesce(product_make, brand, product.name) end, cartridges,
    coalesce(
      party.full_names, former.party_full_names, member.name,
      case source_type
        when 'sale' then (select customer_name from sales where sales.id = source_id)
        when 'delivery_note' then (select customer_name from delivery_notes where delivery_notes.id = source_id)
      end),
    case when party.full_names is null then former.party_surname else party.surname end,
    coalesce(party.id_number, former.party_id_number), coalesce(party.registration_no, former.party_registration_no),
    is_sale and coalesce(
      party.id_number, party.registration_no, former.party_id_number, former.party_registration_no, '') = ''
  from moved
  join products as product on product.id = product_id
  left join lateral internal.party_of(source_type, source_id, moved.client_id, _branch_id) as party on true
  left join patrons as member on member.id = internal.client_of(source_type, source_id)
  -- What comes back comes from the buyer, as somebody has written him down.
  left join lateral (
    select entry.party_full_names, entry.party_surname, entry.party_id_number, entry.party_registration_no
    from fc_register_entries as entry
    left join fc_register_entries as original on original.id = entry.supersedes_entry_id
    where earlier_id in (entry.source_event_id, original.source_event_id) and entry.branch_id = _branch_id
    order by entry.entry_seq desc limit 1
  ) as former on is_in and is_sale
$$;

create function internal.file_movements(_branch_id uuid, _from date default '-infinity', _to date default 'infinity')
returns integer
language plpgsql set search_path = public as $$
declare
  _filed integer;
begin
  perform internal.lock_registers(_branch_id);
  insert into fc_register_entries (
    tenant_id, branch_id, register_type, entry_date, direction, make, model, calibre, stock_number, serial_numbers, ammo_calibre,
    ammo_make, ammo_quantity, party_full_names, party_surname, party_id_number, party_registration_no, source_event_id)
  select
    branches.customer_id, _branch_id, register_type, happened_on, direction, make, model, calibre, stock_number, serial_numbers,
    ammo_calibre, ammo_make, ammo_quantity, party_full_names, party_surname, party_id_number, party_registration_no,
    source_event_id
  from internal.register_movements(_branch_id) join branches on branches.id = _branch_id
  where not lacks_buyer and happened_on between _from and _to
  order by happened_on, happened_at, serial_numbers, source_event_id;
  get diagnostics _filed = row_count;
  return _filed;
end $$;

-- Closing

-- Brings the registers up to date for a period that is about to be closed.
create function internal.complete_period(_branch_id uuid, _registers text[], _end date) returns void
language plpgsql set search_path = public as $$
declare
  _missing integer;
begin
  if _end > internal.day_of(now()) then
    raise exception 'This period isn''t over: its last day is %', _end using errcode = 'check_violation';
  end if;
  perform internal.file_movements(_branch_id);
  select count(*) into _missing from internal.register_movements(_branch_id)
  where register_type = any (_registers) and internal.entry_day(_branch_id, register_type, happened_on) <= _end;
  if _missing > 0 then
    raise exception 'The buyer of % isn''t on record yet. Fill in who it was under "Generate from movements"',
      case _missing when 1 then '1 sale' else _missing || ' sales' end using errcode = 'check_violation';
  end if;
end $$;

create function certify_month() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _rows integer;
begin
  perform access.demand_registers(new.branch_id, '{certify_firearms_register}');
  perform internal.lock_registers(new.branch_id);
  if exists (select from fc_certification_packs where id = new.id) then return new; end if;
  new.period_start := date_trunc('month', new.period_start);
  new.period_end := new.period_start + interval '1 month' - interval '1 day';
  if exists (
    select from fc_certification_packs
    where branch_id = new.branch_id and register_type = new.register_type and period_start = new.period_start) then
    raise exception 'This month is certified already' using errcode = 'check_violation';
  end if;
  perform internal.complete_period(new.branch_id, array[new.register_type], new.period_end);
  select count(*), min(entry_seq), max(entry_seq) into _rows, new.first_entry_seq, new.last_entry_seq
  from fc_register_entries
  where branch_id = new.branch_id and register_type = new.register_type
    and entry_date between new.period_start and new.period_end;
  if _rows = 0 then raise exception 'No entries in that period' using errcode = 'check_violation'; end if;
  new.page_count := ceil(_rows / 25.0);
  new.last_row_hash := (
    select row_hash from fc_register_entries
    where branch_id = new.branch_id and register_type = new.register_type and entry_seq = new.last_entry_seq);
  new.status := 'generated';
  return new;
end $$;
create trigger certify_month before insert on fc_certification_packs
  for each row execute function certify_month();

create function make_return() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _registers constant text[] := array(
    select type from unnest('{stock_firearms,safe_custody,parts,stock_ammunition}'::text[]) as type
    where internal.return_of(type) = new.return_type);
begin
  perform access.demand_registers(new.branch_id, '{manage_firearms_register}');
  perform internal.lock_registers(new.branch_id);
  if exists (select from fc_cfr_returns where id = new.id) then return new; end if;
  if _registers = '{}' or (new.period_start <= new.period_end) is not true then
    raise exception 'Choose the kind of return and its period' using errcode = 'check_violation';
  -- One that was marked nil by mistake, or not, can be made anew until it is sent.
  elsif exists (
    select from fc_cfr_returns
    where branch_id = new.branch_id and return_type = new.return_type
      and period_start = new.period_start and period_end = new.period_end
      and (submitted_at is not null or is_nil = coalesce(new.is_nil, false) or entry_count = 0)) then
    raise exception 'This return was made already' using errcode = 'check_violation';
  end if;
  perform internal.complete_period(new.branch_id, _registers, new.period_end);
  -- A row doesn't count beside its correction.
  select count(*) into new.entry_count
  from fc_register_entries as entry
  where branch_id = new.branch_id and register_type = any (_registers)
    and entry_date between new.period_start and new.period_end
    and not exists (
      select from fc_register_entries as correction
      where correction.supersedes_entry_id = entry.id and correction.entry_date between new.period_start and new.period_end);
  new.is_nil := coalesce(new.is_nil, false) or new.entry_count = 0;
  new.submitted_at := null;
  new.acknowledged_at := null;
  return new;
end $$;
create trigger make_return before insert on fc_cfr_returns
  for each row execute function make_return();

create function keep_submitted_return() returns trigger language plpgsql as $$
begin
  raise exception 'This return was submitted, and can''t be changed any more' using errcode = 'check_violation';
end $$;
create trigger keep_submitted after update on fc_cfr_returns
  for each row when (old.submitted_at is not null) execute function keep_submitted_return();
