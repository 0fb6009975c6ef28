-- New questions about new products. Those that there are belong to all branches and to who works for them; these concern
-- nobody yet but the manager who brings them with his dishes.
create function add_scanned_modifiers(_customer_id uuid, _groups jsonb, _product_ids uuid[]) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _item record;
  _products uuid[];
  _added integer := 0;
  _refused jsonb := '[]';
begin
  if not access.is_server() and not coalesce(_customer_id = any (access.tenants('manager', '{manage_products}')), false) then
    raise exception 'You have no right to add products to this company' using errcode = '42501';
  end if;
  _products := array(select id from products where customer_id = _customer_id and id = any (_product_ids));
  for _item in
    select * from jsonb_to_recordset(_groups)
      as (id uuid, name text, is_required boolean, max_select integer, options jsonb, product_ids uuid[])
  loop
    begin
      insert into modifier_groups (id, tenant_id, name, is_required, min_select, max_select)
      values (_item.id, _customer_id, _item.name, _item.is_required, _item.is_required::integer, _item.max_select)
      on conflict (id) do nothing;
      if found then
        insert into modifier_items (group_id, name, price_adjustment, display_order)
        select _item.id, option ->> 'name', coalesce((option ->> 'price_adjustment')::numeric, 0), place - 1
        from jsonb_array_elements(_item.options) with ordinality options (option, place);
      end if;
      insert into product_modifier_groups (product_id, modifier_group_id)
      select product_id, known.id from unnest(_products) product_id
      join modifier_groups known on known.id = _item.id and known.tenant_id = _customer_id
      where _item.product_ids is null or product_id = any (_item.product_ids)
      on conflict do nothing;
      _added := _added + 1;
    exception when integrity_constraint_violation or data_exception then
      _refused := _refused || jsonb_build_object('name', _item.name, 'code', sqlstate, 'message', sqlerrm);
    end;
  end loop;
  return jsonb_build_object('added', _added, 'refused', _refused);
end $$;
revoke execute on function add_scanned_modifiers from public, anon;

-- Writes what was read of a menu, with the caller's own rights and in one transaction: who photographs a menu stands in his
-- restaurant with a phone, and a line that breaks must leave no half of it. The caller has made the ids of products and
-- choices, so a repeat after a lost answer adds nothing. What can't be saved is left out and named.
create function import_menu(_customer_id uuid, _menu jsonb, _branch_id uuid default null) returns jsonb
language plpgsql set search_path = public as $$
declare
  _highest bigint;
  _number text;
  _item record;
  _written uuid[] := '{}';
  _questions jsonb;
  _refused jsonb := '[]';
begin
  if not access.is_server() and not coalesce(_customer_id = any (access.tenants('manager', '{manage_products}')), false) then
    raise exception 'You have no right to add products to this company' using errcode = '42501';
  end if;
  -- No key keeps two imports from making the same department, or from counting on from the same number.
  perform pg_advisory_xact_lock(hashtextextended(_customer_id::text, 0));

  insert into department_groups (tenant_id, name, sort_order)
  select _customer_id, department ->> 'name', min(place)
  from jsonb_array_elements(_menu -> 'departments') with ordinality wanted (department, place)
  where not exists (
    select from department_groups
    where tenant_id = _customer_id and parent_id is null and name = department ->> 'name')
  group by department ->> 'name';

  insert into department_groups (tenant_id, parent_id, name, sort_order)
  select _customer_id, major.id, minor, min(place)
  from jsonb_array_elements(_menu -> 'departments') department
  cross join lateral jsonb_array_elements_text(department -> 'sub_departments') with ordinality minors (minor, place)
  cross join lateral (
    select id from department_groups
    where tenant_id = _customer_id and parent_id is null and name = department ->> 'name'
    order by is_active desc, created_at, id limit 1
  ) major
  where not exists (select from department_groups known where known.parent_id = major.id and known.name = minor)
  group by major.id, minor;

  insert into product_categories (customer_id, name)
  select _customer_id, min(department ->> 'name')
  from jsonb_array_elements(_menu -> 'departments') department
  where not exists (
    select from product_categories
    where customer_id = _customer_id and lower(name) = lower(department ->> 'name'))
  group by lower(department ->> 'name');

  select coalesce(max(substring(sku from 6)::bigint), 0) into _highest
  from products where customer_id = _customer_id and sku ~ '^MENU-\d{1,12}$';
  for _item in
    select wanted.*, coalesce(minor.id, major.id) as department_id
    from rows from (
      jsonb_to_recordset(_menu -> 'products')
        as (id uuid, sku text, name text, description text, price numeric, department text, sub_department text)
    ) with ordinality wanted (id, sku, name, description, price, department, sub_department, place)
    left join lateral (
      select id from department_groups
      where tenant_id = _customer_id and parent_id is null and name = wanted.department
      order by is_active desc, created_at, id limit 1
    ) major on true
    left join lateral (
      select id from department_groups
      where parent_id = major.id and name = wanted.sub_department
      order by is_active desc, created_at, id limit 1
    ) minor on true
    order by place
  loop
    _number := _highest + _item.place;
    begin
      insert into products (id, customer_id, sku, name, description, retail_incl, category, department_group_id)
      values (
        _item.id, _customer_id, coalesce(_item.sku, 'MENU-' || repeat('0', 4 - length(_number)) || _number), _item.name,
        _item.description, _item.price, _item.department, _item.department_id)
      -- What was corrected before the second try counts.
      on conflict (id) do update set
        sku = coalesce(_item.sku, products.sku), name = excluded.name, description = excluded.description,
        retail_incl = excluded.retail_incl, category_id = excluded.category_id,
        department_group_id = excluded.department_group_id;
      _written := _written || _item.id;
    exception when integrity_constraint_violation or data_exception or sqlstate 'P0SKU' then
      _refused := _refused || jsonb_build_object('name', _item.name, 'code', sqlstate, 'message', sqlerrm);
    end;
  end loop;
  if _branch_id is not null then
    perform list_products(_written, array[_branch_id]);
  end if;

  _questions := add_scanned_modifiers(_customer_id, _menu -> 'modifier_groups', _written);
  return jsonb_build_object(
    'departments', jsonb_array_length(_menu -> 'departments'),
    'products', (select count(distinct name) from products where id = any (_written)),
    'modifier_groups', _questions -> 'added',
    'refused', _refused || (_questions -> 'refused'));
end $$;
revoke execute on function import_menu from public, anon;
