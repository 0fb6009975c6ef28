-- Every code that leads to a product, wherever it was written down. `barcode_id` is its row in `product_barcodes`, if it
-- has one.
create view product_codes with (security_invoker = true) as
  select customer_id, barcode, id as product_id, null::uuid as barcode_id
  from products where barcode is not null
  union all
  select customer_id, further.barcode, product_id, further.id
  from product_barcodes further join products on products.id = product_id
  union all
  select customer_id, variant.barcode, product_id, null
  from product_variants variant join products on products.id = product_id where variant.barcode is not null
  union all
  select customer_id, unit.barcode, product_id, null
  from product_units unit join products on products.id = product_id where unit.barcode is not null;
