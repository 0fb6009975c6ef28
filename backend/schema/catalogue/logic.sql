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
    if new.base_price is not distinct from old.base_price then
      new.base_price := coalesce(internal.without_vat(new.retail_incl, new.vat_type), new.base_price);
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
  update branch_products listing
  set price = internal.listing_price(now.retail_incl, now.base_price, now.vat_type)
  from products_before before join products_now now using (id)
  where listing.product_id = now.id
    and listing.price is not null
    and internal.listing_price(before.retail_incl, before.base_price, before.vat_type)
      <> internal.listing_price(now.retail_incl, now.base_price, now.vat_type)
    and not internal.is_own_price(before.retail_incl, before.base_price, before.vat_type, listing.price);
  return null;
end $$;
create trigger move_listings after update on products
  referencing old table as products_before new table as products_now
  for each statement execute function move_listings();

-- A scanned code must lead to one product. The table doesn't know the company, so no unique key can see to
-- it.
create function guard_barcode() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  company uuid;
  owner record;
begin
  select customer_id into company from products where id = new.product_id;
  -- Two people may give one code to two products at the same moment.
  perform pg_advisory_xact_lock(hashtextextended(company || new.barcode, 0));
  select name, sku into owner
  from product_barcodes join products on products.id = product_id
  where product_barcodes.barcode = new.barcode and customer_id = company and product_id <> new.product_id
  limit 1;
  if found and access.serves_company(company) then
    raise exception 'Barcode already assigned to "%" (%).', owner.name, owner.sku
      using errcode = 'unique_violation', detail = format('Key (barcode)=(%s) already exists.', new.barcode);
  end if;
  return new;
end $$;
create trigger guard_barcode before insert or update of barcode, product_id on product_barcodes
  for each row execute function guard_barcode();
