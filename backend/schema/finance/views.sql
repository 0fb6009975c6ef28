-- At the average costs by which account 1310 holds the stock.
create view v_inventory_valuation with (security_invoker = true) as
  select
    branch_stock.id,
    branch_stock.branch_id,
    branches.book_id,
    branches.name as branch_name,
    branch_stock.product_id,
    products.name as product_name,
    products.sku,
    branch_stock.quantity as qty_on_hand,
    coalesce(average_cost, 0) as unit_cost,
    round(branch_stock.quantity * coalesce(average_cost, 0), 2) as valuation
  from branch_stock
  join branches on branches.id = branch_stock.branch_id
  join products on products.id = branch_stock.product_id
  where branch_stock.quantity <> 0;
