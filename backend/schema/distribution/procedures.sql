-- What a company sells where: its products, and the open branches whose listings the caller may change. `sold` has a 1 for
-- each branch that sells the product, in their order: 10,000 products at 60 branches are 600,000 listings, which would go in
-- 600 replies.
create function product_distribution(_customer_id uuid) returns json
language sql stable set search_path = public as $$
  with kept as (
    select id, name, code, row_number() over (order by name, id)::integer - 1 as place
    from branches
    where customer_id = _customer_id and is_active and id = any (access.branches('manager', '{manage_products}'))
  ), marks as (
    -- Sixty branches to a number: bit strings of any length take twice as long to put together.
    select product_id, place / 60 as part, bit_or(1::bigint << (59 - place % 60)) as bits
    from branch_products join kept on kept.id = branch_id
    where is_available
    group by 1, 2
  ), sold as (
    select p.id, string_agg(coalesce(bits, 0)::bit(60)::text, '' order by parts.part) as sold
    from products p cross join (select distinct place / 60 as part from kept) parts
    left join marks on marks.product_id = p.id and marks.part = parts.part
    where p.customer_id = _customer_id
    group by 1
  )
  select json_build_object(
    'branches',
    (select coalesce(json_agg(json_build_object('id', id, 'name', name, 'code', code) order by place), '[]') from kept),
    'products', (
      select coalesce(json_agg(listed order by name, id), '[]')
      from (
        select p.id, p.name, p.sku, p.retail_incl, p.base_price, p.vat_type, p.category_id, p.department_group_id,
          coalesce(sold, '') as sold
        from products p left join sold using (id)
        where p.customer_id = _customer_id and p.is_active
      ) listed))
$$;
revoke execute on function product_distribution from public, anon;

-- Whether the tills of branches sell products: the same for all of `_product_ids` at all of `_branch_ids`. What is listed
-- there keeps its price and its button. Gives how many listings that has changed.
create function distribute_products(_product_ids uuid[], _branch_ids uuid[], _is_available boolean) returns integer
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _count integer;
begin
  if not access.is_server() and not _branch_ids <@ access.branches('manager', '{manage_products}') then
    raise exception 'You have no right to list products at this branch' using errcode = '42501';
  end if;
  update branch_products set is_available = _is_available
  where branch_id = any (_branch_ids) and product_id = any (_product_ids) and is_available <> _is_available;
  get diagnostics _count = row_count;
  return _count + case when _is_available then list_products(_product_ids, _branch_ids) else 0 end;
end $$;
revoke execute on function distribute_products from public, anon;

-- Changes what branches ask for a product, whether they sell it, and how its button looks there. `_changes` are columns of
-- `branch_products`, each time with the branch and only those that somebody has changed: a price that has moved meanwhile
-- stays. Where the product isn't listed yet, it is, at its own price; to be sold there, the change has to say so.
create function change_listings(_product_id uuid, _changes jsonb) returns integer
language plpgsql set search_path = public as $$
declare
  _change jsonb;
  _is_new boolean;
  _before branch_products;
  _after branch_products;
begin
  for _change in select jsonb_array_elements(_changes) loop
    _is_new := list_products(array[_product_id], array[(_change ->> 'branch_id')::uuid]) > 0;
    select * into _before from branch_products
    where product_id = _product_id and branch_id = (_change ->> 'branch_id')::uuid
    for update;
    update branch_products set
      is_available = coalesce((_change ->> 'is_available')::boolean, is_available and not _is_new),
      price = coalesce((_change ->> 'price')::numeric, price),
      button_color = case when _change ? 'button_color' then _change ->> 'button_color' else button_color end,
      button_size = coalesce(_change ->> 'button_size', button_size)
    where id = _before.id
    returning * into _after;
    if not found then
      raise exception 'This product can''t be listed at this branch' using errcode = '42501';
    end if;
    insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
    select 'branch_product_updated_by_franchisor', 'branch_products', _after.id, customer_id, _after.branch_id, access.caller(),
      case when not _is_new then to_jsonb(_before) end, to_jsonb(_after)
    from branches where id = _after.branch_id;
  end loop;
  return jsonb_array_length(_changes);
end $$;
revoke execute on function change_listings from public, anon;

-- Takes a product off what a branch lists: its tills no longer sell it, and the branch's own price is forgotten. False where
-- it isn't listed any more.
create function reset_listing(_product_id uuid, _branch_id uuid) returns boolean
language plpgsql set search_path = public as $$
declare
  _before branch_products;
begin
  if not access.is_server() and not coalesce(_branch_id = any (access.branches('manager', '{manage_products}')), false) then
    raise exception 'You have no right to list products at this branch' using errcode = '42501';
  end if;
  delete from branch_products where product_id = _product_id and branch_id = _branch_id returning * into _before;
  if not found then
    return false;
  end if;
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data)
  select 'branch_product_reset_by_franchisor', 'branch_products', _before.id, customer_id, id, access.caller(), to_jsonb(_before)
  from branches where id = _branch_id;
  return true;
end $$;
revoke execute on function reset_listing from public, anon;

-- What branches offer of a modifier group: whether at all (`_groups`), which choices and for how much (`_items`). Both hold
-- only what somebody has changed, as `change_listings` does.
create function change_branch_modifiers(_modifier_group_id uuid, _items jsonb, _groups jsonb) returns void
language plpgsql set search_path = public as $$
begin
  if not access.is_server() and not exists (
    select from modifier_groups
    where id = _modifier_group_id and tenant_id = any (access.tenants('office', '{manage_menu_distribution}'))
  ) then
    raise exception 'Only head office decides what branches offer of a modifier group' using errcode = '42501';
  end if;
  insert into branch_modifier_items (branch_id, modifier_item_id)
  select (item ->> 'branch_id')::uuid, (item ->> 'modifier_item_id')::uuid from jsonb_array_elements(_items) item
  on conflict (branch_id, modifier_item_id) do nothing;
  update branch_modifier_items known set
    is_available = coalesce((item ->> 'is_available')::boolean, is_available),
    price_adjustment_override = case
      when item ? 'price_adjustment_override' then (item ->> 'price_adjustment_override')::numeric
      else price_adjustment_override
    end
  from jsonb_array_elements(_items) item
  cross join lateral jsonb_to_record(item) as named (branch_id uuid, modifier_item_id uuid)
  where known.branch_id = named.branch_id and known.modifier_item_id = named.modifier_item_id;

  insert into branch_modifier_groups (branch_id, modifier_group_id, is_enabled)
  select (known ->> 'branch_id')::uuid, _modifier_group_id, (known ->> 'is_enabled')::boolean
  from jsonb_array_elements(_groups) known
  on conflict (branch_id, modifier_group_id) do update set is_enabled = excluded.is_enabled;

  insert into audit_logs (action_type, table_name, record_id, customer_id, user_id, new_data)
  select 'branch_modifier_updated_by_franchisor', 'branch_modifier_items', id, tenant_id, access.caller(),
    jsonb_build_object('item_overrides', _items, 'group_overrides', _groups)
  from modifier_groups where id = _modifier_group_id;
end $$;
revoke execute on function change_branch_modifiers from public, anon;
