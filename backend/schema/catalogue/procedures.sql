-- Makes a department, or a part of one where a parent is named. It runs with the caller's own rights: the row rules say
-- whose company it may be for. A caller who names the id may ask again when the answer was lost.
create function create_department_group(
  _tenant_id uuid,
  _name text,
  _parent_id uuid default null,
  _description text default null,
  _sort_order integer default 0,
  _button_color text default null,
  _button_icon text default null,
  _show_on_pos boolean default true,
  _id uuid default null
) returns uuid
language sql set search_path = public as $$
  insert into department_groups (
    id, tenant_id, name, parent_id, description, sort_order, button_color, button_icon, show_on_pos
  ) values (
    coalesce(_id, gen_random_uuid()),
    _tenant_id, _name, _parent_id, _description, _sort_order, _button_color, _button_icon, coalesce(_show_on_pos, true)
  )
  -- What was corrected before the second try counts.
  on conflict (id) do update set
    name = excluded.name, parent_id = excluded.parent_id, description = excluded.description,
    button_color = excluded.button_color, button_icon = excluded.button_icon
  returning id
$$;
revoke execute on function create_department_group from public, anon;

-- The same comparison as the unique key's. Whom the caller may not see has no SKU for him.
create function check_sku_available(_customer_id uuid, _sku text, _exclude_id uuid default null)
returns table (available boolean, conflict_name text, conflict_id uuid)
language sql stable set search_path = public as $$
  select id is null, name, id
  from (select) one left join products on customer_id = _customer_id and sku = _sku and id is distinct from _exclude_id
$$;
revoke execute on function check_sku_available from public, anon;

-- The products on sale of a company, or of one branch, that no code leads to.
create function get_products_without_barcode(_customer_id uuid, _branch_id uuid default null)
returns table (product_id uuid, name text, sku text, category text)
language sql stable set search_path = public as $$
  select id, name, sku, category
  from products
  where customer_id = _customer_id
    and is_active
    and (_branch_id is null or id in (
      select product_id from branch_products where branch_id = _branch_id and is_available))
    and id not in (select product_id from product_codes where customer_id = _customer_id)
  order by name, id
$$;
revoke execute on function get_products_without_barcode from public, anon;

create function get_barcode_coverage(_customer_id uuid, _branch_id uuid default null)
returns table (total_products integer, covered_products integer, uncovered_products integer, coverage_pct numeric)
language sql stable set search_path = public as $$
  select total, total - without, without, coalesce(round(100.0 * (total - without) / nullif(total, 0), 1), 0)
  from (
    select
      (
        select count(*)::integer from products
        where customer_id = _customer_id
          and is_active
          and (_branch_id is null or id in (
            select product_id from branch_products where branch_id = _branch_id and is_available))
      ) as total,
      (select count(*)::integer from get_products_without_barcode(_customer_id, _branch_id)) as without
  ) counted
$$;
revoke execute on function get_barcode_coverage from public, anon;

-- Lists products at branches, each at its product's price. One that is listed stays as it is. Gives the number of new
-- listings: an import of 10,000 products makes 100,000 of them.
create function list_products(_product_ids uuid[], _branch_ids uuid[]) returns integer
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _count integer;
begin
  if not access.is_server() and not _branch_ids <@ access.branches('manager', '{manage_products}') then
    raise exception 'You have no right to list products at this branch' using errcode = '42501';
  end if;
  insert into branch_products (branch_id, product_id, price)
  select branches.id, products.id, internal.listing_price(retail_incl, base_price, vat_type)
  from products join branches on branches.customer_id = products.customer_id
  where products.id = any (_product_ids) and branches.id = any (_branch_ids)
  on conflict (branch_id, product_id) do nothing;
  get diagnostics _count = row_count;
  return _count;
end $$;
revoke execute on function list_products from public, anon;

-- What a company sells and lists at none of its branches. Ingredients are used, not sold. Only head office sees all
-- listings; for others there is nothing to say.
create function unlisted_products(_customer_id uuid) returns table (product_id uuid, name text)
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  if not access.is_server() and not coalesce(_customer_id = any (access.tenants('office', '{manage_products}')), false) then
    return;
  end if;
  return query
    select p.id, p.name
    from products p
    where p.customer_id = _customer_id
      and p.is_active
      and p.product_type is distinct from 'ingredient'
      -- Tills sell it as the choice of a combo.
      and not exists (select from combo_group_items choice where choice.product_id = p.id)
      and not exists (
        select from branch_products l join branches b on b.id = l.branch_id where l.product_id = p.id and b.is_active)
    order by p.name, p.id;
end $$;
revoke execute on function unlisted_products from public, anon;

-- Lists them at every branch that is open. Gives how many products and branches that were.
create function list_unlisted_products(_customer_id uuid) returns table (products integer, branches integer)
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _products constant uuid[] := array(select product_id from unlisted_products(_customer_id));
  -- Who may not list them learns nothing of the company either.
  _branches constant uuid[] := array(
    select b.id from branches b where _products <> '{}' and b.customer_id = _customer_id and b.is_active);
begin
  if _products <> '{}' then
    perform list_products(_products, _branches);
  end if;
  return query select cardinality(_products), cardinality(_branches);
end $$;
revoke execute on function list_unlisted_products from public, anon;

-- Who keeps the company's menu, "branch" or "franchisor", and whether the caller is of head office, which always may.
create function menu_lock(_customer_id uuid) returns table (control_level text, is_head_office boolean)
language sql stable set search_path = public as $$
  select coalesce(menu_control_level, 'branch'), id = any (access.tenants('office', '{manage_products}'))
  from customers where id = _customer_id
$$;
revoke execute on function menu_lock from public, anon;

-- What the products page shows of each product, newest first: those that the branch offers, with its price, or all of the
-- company. As one value, for a list of 10,000 rows would go in ten replies.
create function product_list(_customer_id uuid default null, _branch_id uuid default null) returns json
language sql stable set search_path = public as $$
  select coalesce(json_agg(listed order by created_at desc, id), '[]')
  from (
    select
      p.id, p.sku, p.name, p.description, p.category, p.barcode, p.image_url, p.cost_excl, p.retail_incl, p.base_price,
      p.vat_type, p.department_group_id, p.is_active, p.created_at,
      (select price from branch_products l where l.branch_id = _branch_id and l.product_id = p.id) as branch_price,
      coalesce(variants.count, 0) as variant_count,
      coalesce(questions.count, 0) as modifier_count
    from products p
    left join (select product_id, count(*)::integer from product_variants group by 1) variants on variants.product_id = p.id
    left join (
      select product_id, count(*)::integer from product_modifier_groups group by 1
    ) questions on questions.product_id = p.id
    where (_customer_id is null or p.customer_id = _customer_id)
      and (_branch_id is null or p.id in (
        select product_id from branch_products where branch_id = _branch_id and is_available))
  ) listed
$$;
revoke execute on function product_list from public, anon;

-- What recipes are made of and for, and the lines of all of them: each in one reply, for a cost goes through sub-recipes of
-- any depth, and is worked out with every key.
create function recipe_products(_customer_id uuid) returns json
language sql stable set search_path = public as $$
  select coalesce(json_agg(p order by name, id), '[]')
  from (
    select
      id, name, sku, barcode, plu_code, category_id, department_group_id, is_active, sold_unit, base_unit, pack_qty_base,
      cost_excl, base_price, retail_incl, vat_type
    from products where customer_id = _customer_id
  ) p
$$;
revoke execute on function recipe_products from public, anon;

create function recipe_lines(_customer_id uuid) returns json
language sql stable set search_path = public as $$
  select coalesce(json_agg(line order by display_order, created_at, id), '[]')
  from recipe_items line
  where product_id in (select id from products where customer_id = _customer_id)
$$;
revoke execute on function recipe_lines from public, anon;

-- What lies on the shelves of a company, or of one branch, by product. Limits are those of the branches taken together.
create function get_inventory_analytics_tenant(p_customer_id uuid, _branch_id uuid default null)
returns table (
  product_id uuid, product_name text, category text, current_stock numeric, min_quantity numeric, max_quantity numeric,
  stock_status text, branch_count integer
)
language sql stable set search_path = public as $$
  select
    id, name, category, on_hand, lowest, highest,
    case
      when on_hand <= 0 then 'no_stock'
      when on_hand <= lowest then 'low_stock'
      when highest > 0 and on_hand > highest then 'overstock'
      else 'normal'
    end,
    branches
  from products
  join (
    select
      stock.product_id, sum(quantity) as on_hand, sum(coalesce(stock.min_quantity, 0)) as lowest,
      sum(stock.max_quantity) as highest, count(*)::integer as branches
    from branch_stock stock
    where branch_id = _branch_id
      or _branch_id is null and branch_id in (select id from branches where customer_id = p_customer_id)
    group by 1
  ) shelf on shelf.product_id = id
  order by name, id
$$;
revoke execute on function get_inventory_analytics_tenant from public, anon;

-- How many products stand at each level, and each of them where the whole list is asked for. In one value: page by page the
-- stock of every store would be added up once for each page.
create function stock_levels(
  _customer_id uuid default null, _branch_id uuid default null, _is_whole boolean default false
) returns jsonb
language sql stable set search_path = public as $$
  with level as materialized (select * from get_inventory_analytics_tenant(_customer_id, _branch_id))
  select jsonb_build_object(
    'counts', (
      select coalesce(jsonb_object_agg(stock_status, products), '{}')
      from (select stock_status, count(*) as products from level group by 1) as counted),
    'rows', case when _is_whole then (select coalesce(jsonb_agg(to_jsonb(level)), '[]') from level) end)
$$;
revoke execute on function stock_levels from public, anon;

-- A voucher for empties is owed until a till takes it. It is valid, whatever the books can take: what they can't is noted.
create function internal.post_empties(_voucher refund_vouchers) returns void
language plpgsql set search_path = public as $$
begin
  perform internal.write_journal(
    book_id,
    jsonb_build_object(
      'branch_id', id, 'description', 'Deposits paid back', 'reference', _voucher.voucher_code, 'source_module', 'empties',
      'source_id', _voucher.id, 'created_by', _voucher.issued_by),
    jsonb_build_array(
      jsonb_build_object('account', '5100', 'amount', _voucher.original_amount),
      jsonb_build_object('account', '1160', 'amount', -_voucher.original_amount)))
  from branches where id = _voucher.branch_id and book_id is not null;
exception
  when others then perform internal.note_unposted('empties', _voucher.id::text, sqlstate, sqlerrm);
end $$;

-- Pays deposits back: a voucher that any till takes, with the containers that it stands for. What a container is worth is
-- looked up here, for the voucher is money. Its id is made by the page, so who asks again after a lost answer gets the same.
create function issue_empties_voucher(_id uuid, _branch_id uuid, _items jsonb, _customer_name text default null) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from branches where id = _branch_id);
begin
  if not (_branch_id = any (access.branches('manager', '{voucher_gift_card}'))) then
    raise exception 'You have no right to issue vouchers at this branch' using errcode = '42501';
  end if;
  insert into refund_vouchers (id, tenant_id, branch_id, voucher_code, original_amount, remaining_balance, issued_by)
  select _id, _tenant_id, _branch_id, 'EMP-' || substr(internal.new_voucher_code(), 5), total, total, access.caller()
  from (
    select sum(qty * deposit_amount) as total
    from jsonb_to_recordset(_items) as item(deposit_item_id uuid, qty integer)
    join deposit_items on id = deposit_item_id and tenant_id = _tenant_id and is_active
    having count(*) = jsonb_array_length(_items) and min(qty) > 0 and sum(qty * deposit_amount) > 0
  ) as returned
  on conflict (id) do nothing;
  if found then
    insert into empties_returns (
      tenant_id, branch_id, deposit_item_id, qty, unit_amount, total_amount, voucher_id, customer_name, created_by)
    select
      _tenant_id, _branch_id, id, qty, deposit_amount, qty * deposit_amount, _id, nullif(trim(_customer_name), ''),
      access.caller()
    from jsonb_to_recordset(_items) as item(deposit_item_id uuid, qty integer)
    join deposit_items on id = deposit_item_id;
    perform internal.post_empties(refund_vouchers) from refund_vouchers where id = _id;
  elsif not exists (select from empties_returns where voucher_id = _id and branch_id = _branch_id) then
    raise exception 'One of these items has no deposit any more. Remove it and try again.' using errcode = 'P0001';
  end if;
  return (
    select jsonb_build_object(
      'voucher_code', voucher_code, 'amount', original_amount, 'expires_at', expires_at,
      'items', (
        select jsonb_agg(jsonb_build_object('name', name, 'qty', qty, 'total_amount', total_amount) order by name)
        from empties_returns join deposit_items on deposit_items.id = deposit_item_id where voucher_id = _id))
    from refund_vouchers where id = _id);
end $$;
revoke execute on function issue_empties_voucher from public, anon;
