-- As with the lines of a sale, a row sent late must not fail for a product or station deleted meanwhile.
create function prepare_order_item() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  company uuid := internal.company_of_sale(new.sale_id);
begin
  if not exists (select from products where id = new.product_id and customer_id = coalesce(company, customer_id)) then
    new.product_id := null;
  end if;
  if not exists (
    select from kitchen_stations join branches on branches.id = branch_id
    where kitchen_stations.id = new.kitchen_station_id and customer_id = coalesce(company, customer_id)
  ) then
    new.kitchen_station_id := null;
  end if;
  return new;
end $$;
create trigger prepare_order_item before insert on order_items
  for each row execute function prepare_order_item();
