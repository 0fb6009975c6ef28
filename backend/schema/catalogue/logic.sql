-- Prices: the twin of src/shared/prices.ts, function by function. `prices.test.ts` compares the two.

-- As vatRateOf: a fraction, 0 for what carries no VAT.
create function internal.vat_rate(_vat_type text) returns numeric language sql immutable as $$
  select case when lower(trim(coalesce(_vat_type, ''))) ~ 'zero|exempt|^none$|^no_vat$' then 0 else 0.15 end
$$;

-- As withVat: an exact half goes down.
create function internal.with_vat(_excl numeric, _vat_type text) returns numeric language sql immutable as $$
  select round(_excl * (1 + internal.vat_rate(_vat_type)) - sign(_excl) * 0.0000001, 2)
$$;

create function internal.without_vat(_incl numeric, _vat_type text) returns numeric language sql immutable as $$
  select round(_incl / (1 + internal.vat_rate(_vat_type)), 2)
$$;

create function internal.listing_price(_retail numeric, _base numeric, _vat_type text) returns numeric
language sql immutable as $$
  select case
    when _base is null or round(_retail, 2) > 0 and round(_base, 2) = internal.without_vat(round(_retail, 2), _vat_type)
      then round(coalesce(_retail, 0), 2)
    else internal.with_vat(_base, _vat_type)
  end
$$;

-- As resolveRetailPrice.
create function internal.till_price(_retail numeric, _base numeric, _vat_type text, _branch_price numeric)
returns numeric language sql immutable as $$
  select case
    when _branch_price > 0
      and (coalesce(_retail, 0) <= 0 or round(abs(_branch_price - _retail), 2) > 0.02)
      and (coalesce(_base, 0) <= 0 or round(abs(_branch_price - _base), 2) > 0.02) then _branch_price
    when _retail > 0 then _retail
    when _base > 0 then internal.with_vat(_base, _vat_type)
    else coalesce(_branch_price, 0)
  end
$$;

create function internal.is_own_price(_retail numeric, _base numeric, _vat_type text, _branch_price numeric)
returns boolean language sql immutable as $$
  select coalesce(_branch_price, 0) > 0 and not exists (
    select from unnest(array[_retail, _base, internal.listing_price(_retail, _base, _vat_type)]) price
    where price > 0 and round(abs(_branch_price - price), 2) <= 0.02)
$$;

-- Products

-- Some imports and screens know a column by another name. Whichever of the two a writer sets or changes
-- counts.
-- What a trigger refuses in place of a unique key names its column as the key would: forms show it there.
create function prepare_product() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  is_new boolean := tg_op = 'INSERT';
  taken_by text;
begin
  if is_new or new.sku <> old.sku then
    select name into taken_by from products
    where customer_id = new.customer_id and sku = new.sku and id <> new.id;
    if found and access.serves_company(new.customer_id) then
      raise exception 'DUPLICATE_SKU: "%" is already used by product "%"', new.sku, taken_by
        using errcode = 'P0SKU', detail = format('Key (sku)=(%s) already exists.', new.sku);
    end if;
  end if;

  if is_new then
    new.cost_excl := coalesce(new.cost_excl, new.cost_price);
    if new.unit is not null and coalesce(new.sold_unit, 'each') = 'each' then
      new.sold_unit := new.unit;
    end if;
    if new.serial_tracking then
      new.tracking_mode := 'serial';
    end if;
    if new.category_id is null and new.category is not null then
      select id into new.category_id from product_categories
      where customer_id = new.customer_id and lower(name) = lower(new.category)
      limit 1;
    end if;
  else
    if new.cost_excl is not distinct from old.cost_excl then
      new.cost_excl := new.cost_price;
    end if;
    if new.sold_unit is not distinct from old.sold_unit then
      new.sold_unit := new.unit;
    end if;
    if new.serial_tracking is distinct from old.serial_tracking then
      if new.serial_tracking then
        new.tracking_mode := 'serial';
      elsif new.tracking_mode = 'serial' then
        new.tracking_mode := 'none';
      end if;
    end if;
    if new.category_id is not distinct from old.category_id
      and new.category is distinct from old.category
    then
      select id into new.category_id from product_categories
      where customer_id = new.customer_id and lower(name) = lower(new.category)
      limit 1;
      if not found then
        new.category_id := null;
      end if;
    elsif new.category_id is null and old.category_id is not null and new.category = old.category then
      new.category := null;
    end if;
  end if;

  -- The prices with and without VAT follow each other. Only who changes both sets them apart.
  if is_new then
    new.retail_incl := coalesce(new.retail_incl, internal.with_vat(new.base_price, new.vat_type));
    new.base_price := coalesce(new.base_price, internal.without_vat(new.retail_incl, new.vat_type));
  elsif new.retail_incl is distinct from old.retail_incl then
    -- Without a price with VAT, tills work it out of the one without.
    if new.base_price is not distinct from old.base_price and new.retail_incl > 0 then
      new.base_price := internal.without_vat(new.retail_incl, new.vat_type);
    end if;
  elsif new.base_price is distinct from old.base_price then
    new.retail_incl := coalesce(internal.with_vat(new.base_price, new.vat_type), new.retail_incl);
  elsif internal.vat_rate(new.vat_type) <> internal.vat_rate(old.vat_type)
    and round(old.base_price, 2) = internal.without_vat(old.retail_incl, old.vat_type)
  then
    -- Customers go on paying what they paid.
    new.base_price := internal.without_vat(new.retail_incl, new.vat_type);
  end if;

  new.cost_price := new.cost_excl;
  new.unit := new.sold_unit;
  new.serial_tracking := coalesce(new.tracking_mode = 'serial', false);
  if new.category_id is not null then
    select name into new.category from product_categories where id = new.category_id;
  end if;
  return new;
end $$;
create trigger prepare_product before insert or update on products
  for each row execute function prepare_product();

create function rename_category_of_products() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update products set category = new.name where category_id = new.id;
  return null;
end $$;
create trigger rename_category_of_products after update of name on product_categories
  for each row when (old.name <> new.name) execute function rename_category_of_products();

create function record_price_change() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into price_change_history (customer_id, product_id, field, old_value, new_value, changed_by_email)
  select
    new.customer_id, new.id, field, old_value, new_value, (select email from profiles where id = auth.uid())
  from (
    values ('retail_incl', old.retail_incl, new.retail_incl), ('base_price', old.base_price, new.base_price)
  ) change (field, old_value, new_value)
  where old_value is distinct from new_value;
  return null;
end $$;
create trigger record_price_change after update on products
  for each row when ((old.retail_incl, old.base_price) is distinct from (new.retail_incl, new.base_price))
  execute function record_price_change();

-- A listing that repeated the product's old price would look like the branch's own to the till, so it moves along. It
-- does so at every branch, whoever changed the price: a branch manager may write his own listings only.
create function move_listings() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  -- Grouped and not joined: Postgres knows nothing of these two tables, and compares each row of one with all of the other.
  with prices as (
    select false as is_new, id, retail_incl, base_price, vat_type from products_before
    union all
    select true, id, retail_incl, base_price, vat_type from products_now
  ), product as (
    select
      id,
      max(retail_incl) filter (where not is_new) as retail_incl,
      max(base_price) filter (where not is_new) as base_price,
      max(vat_type) filter (where not is_new) as vat_type,
      max(internal.listing_price(retail_incl, base_price, vat_type)) filter (where is_new) as new_price
    from prices
    group by id
    having count(distinct internal.listing_price(retail_incl, base_price, vat_type)) > 1
  )
  update branch_products listing
  set price = new_price
  from product
  where listing.product_id = product.id
    and listing.price is not null
    and not internal.is_own_price(retail_incl, base_price, vat_type, listing.price);
  return null;
end $$;
create trigger move_listings after update on products
  referencing old table as products_before new table as products_now
  for each statement execute function move_listings();

-- With a product that somebody deletes would go what lies on the shelf, and the record of it. What goes with its whole
-- company goes.
create function keep_stocked_product() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if pg_trigger_depth() = 1 and not access.is_server()
    and exists (select from branch_stock where product_id = old.id and quantity <> 0)
  then
    raise exception 'There is stock of "%" on hand.', old.name using errcode = 'foreign_key_violation';
  end if;
  return old;
end $$;
create trigger keep_stocked_product before delete on products
  for each row execute function keep_stocked_product();

-- A scanned code must lead to one product: a till takes the first that it finds. The code may be the product's own, that
-- of a variant or a unit, or a further one, so no unique key can see to it. Codes are looked up by their exact text, and
-- scanners and people add blanks.
create function guard_barcode() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _product uuid;
  _company uuid;
  _holder uuid;
  _owner record;
begin
  new.barcode := nullif(regexp_replace(new.barcode, '\s', '', 'g'), '');
  if new.barcode is null then
    return new;
  elsif tg_table_name = 'products' then
    _product := new.id;
    _company := new.customer_id;
    -- Forms write it back as it was, and a code that has two owners from earlier must not close them.
    if tg_op = 'UPDATE' and new.barcode = old.barcode then
      return new;
    end if;
  else
    _product := new.product_id;
    select customer_id into _company from products where id = _product;
    if tg_op = 'UPDATE' and (new.barcode, new.product_id) = (old.barcode, old.product_id) then
      return new;
    end if;
  end if;
  -- Two people may give one code to two products at the same moment. A lock for each code would be more than Postgres has
  -- room for when thousands are written at once.
  perform pg_advisory_xact_lock(hashtextextended(_company::text, hashtext(new.barcode) & 1023));
  -- One step after the other, and by the code first. An import begins with empty tables, for which Postgres would settle on
  -- a plan that reads all products for each new one.
  for _holder in
    select id from products where barcode = new.barcode
    union all select product_id from product_barcodes where barcode = new.barcode
    union all select product_id from product_variants where barcode = new.barcode
    union all select product_id from product_units where barcode = new.barcode
  loop
    select name, sku into _owner from products where id = _holder and id <> _product and customer_id = _company;
    exit when found;
  end loop;
  if _owner is not null and access.serves_company(_company) then
    raise exception 'Barcode already assigned to "%" (%).', _owner.name, _owner.sku
      using errcode = 'unique_violation', detail = format('Key (barcode)=(%s) already exists.', new.barcode);
  end if;
  return new;
end $$;
create trigger guard_barcode before insert or update of barcode on products
  for each row execute function guard_barcode();
create trigger guard_barcode before insert or update of barcode, product_id on product_barcodes
  for each row execute function guard_barcode();
create trigger guard_barcode before insert or update of barcode, product_id on product_variants
  for each row execute function guard_barcode();
create trigger guard_barcode before insert or update of barcode, product_id on product_units
  for each row execute function guard_barcode();

-- However a product is switched on: the next time that it goes off by itself it is to stay off.
create function forget_off_with_department() returns trigger language plpgsql as $$
begin
  new.off_with_department := false;
  return new;
end $$;
create trigger forget_off_with_department before update of is_active on products
  for each row when (new.is_active and new.off_with_department) execute function forget_off_with_department();

-- The companies where head office alone keeps the menu, and where the caller isn't of head office: by where he works, and
-- not by his role, for an administrator may be that of one branch.
create function access.locked_menus() returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if access.is_server() then
    return '{}';
  end if;
  return array(
    select id from customers
    where menu_control_level = 'franchisor'
      and id = any (access.tenants())
      and id <> all (access.tenants('office', '{manage_products}')));
end $$;

-- Its first argument says which of the rows in `changed` are refused, `$1` being those companies. The columns in the second
-- stay open.
create function refuse_under_menu_lock() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _locked constant uuid[] := access.locked_menus();
  _changed text := '';
  _is_refused boolean;
begin
  if _locked = '{}' then
    return null;
  end if;
  if tg_op = 'UPDATE' then
    select format(
        'with changed as (select %1$s from rows_now except select %1$s from rows_before) ',
        string_agg(quote_ident(attname), ', '))
      into _changed
      from pg_attribute
      where attrelid = tg_relid and attnum > 0 and not attisdropped and attname <> all (tg_argv[1]::text[]);
  end if;
  execute format('%s select exists (select from changed where %s)', _changed, tg_argv[0]) into _is_refused using _locked;
  if _is_refused then
    raise exception 'Menu locked by Head Office — view only' using errcode = '42501';
  end if;
  return null;
end $$;

do $$
declare
  _locked record;
begin
  for _locked in
    select * from (values
      -- Goods receiving writes what was paid, and adds what nobody knew at its cost. Nothing sells that before it is listed.
      ('products', 'customer_id = any ($1)', ' and base_price is distinct from coalesce(cost_excl, 0)', '{cost_excl,cost_price}'),
      -- What a branch takes along when it is switched off was allowed with that.
      ('branch_products',
       'pg_trigger_depth() = 1 and branch_id in (select id from branches where customer_id = any ($1))', '', '{}'),
      ('product_variants', 'product_id in (select id from products where customer_id = any ($1))', '', '{stock_quantity}'),
      ('product_units', 'product_id in (select id from products where customer_id = any ($1))', '', '{}'),
      ('product_modifier_groups', 'product_id in (select id from products where customer_id = any ($1))', '', '{}'),
      ('product_groups', 'tenant_id = any ($1)', '', '{}'),
      ('department_groups', 'tenant_id = any ($1)', '', '{}'),
      -- Head office writes what these say, some minutes later and with its own rights.
      ('csv_import_batches', 'customer_id = any ($1) and entity_type = ''products''', '', '{}'),
      ('csv_import_staging', 'batch_id in (
         select id from csv_import_batches where customer_id = any ($1) and entity_type = ''products'')', '', '{}'),
      ('csv_import_collisions', 'batch_id in (
         select id from csv_import_batches where customer_id = any ($1) and entity_type = ''products'')', '', '{}')
    ) locked (name, rows, but_new, open)
  loop
    execute format(
      'create trigger menu_lock_added after insert on %1$I referencing new table as changed
         for each statement execute function refuse_under_menu_lock(%2$L);
       create trigger menu_lock_removed after delete on %1$I referencing old table as changed
         for each statement execute function refuse_under_menu_lock(%3$L);
       create trigger menu_lock_changed after update on %1$I referencing old table as rows_before new table as rows_now
         for each statement execute function refuse_under_menu_lock(%3$L, %4$L);',
      _locked.name, _locked.rows || _locked.but_new, _locked.rows, _locked.open);
  end loop;
end $$;
