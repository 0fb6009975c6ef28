create view v_branch_available_stock with (security_invoker = true) as
  select
    id,
    branch_id,
    product_id,
    quantity - coalesce((
      select sum(stock_allocations.quantity)
      from stock_allocations
      where stock_allocations.branch_id = branch_stock.branch_id
        and stock_allocations.product_id = branch_stock.product_id
        and not released
    ), 0) as available_quantity
  from branch_stock;
