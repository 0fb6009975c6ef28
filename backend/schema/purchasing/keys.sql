-- Most lines of old orders have arrived. Those that haven't are found without them.
create index on purchase_order_items (purchase_order_id) where quantity > coalesce(quantity_received, 0);
