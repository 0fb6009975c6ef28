create view kitchen_tickets with (security_invoker = true) as
select
  order_items.id,
  sales.branch_id,
  order_items.kitchen_station_id as station_id,
  order_items.status,
  order_items.created_at,
  order_items.created_at as fired_at,
  order_items.prepared_at as completed_at
from order_items
join sales on sales.id = order_items.sale_id;
