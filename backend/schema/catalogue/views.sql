-- The prices of a level as sales documents want them; the till reads the table. Documents work without VAT.
create view price_level_items with (security_invoker = true) as
  select
    id,
    price_level_id,
    product_id,
    price as price_incl,
    case
      when (select vat_type from products where products.id = product_price_level_prices.product_id)
        in ('zero', 'zero_rated', 'exempt', 'none', 'no_vat') then price
      else round(price / 1.15, 4)
    end as price_excl,
    created_at
  from product_price_level_prices;
