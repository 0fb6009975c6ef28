-- What came back is a small part of what was sold.
create index on sale_items (sale_id) where subtotal < 0;
