/*
 * Gives the demonstration company its price levels, vouchers and a promotion. Wholesale prices are
 * calculated from the seeded catalogue and point at its products by id.
 */
import { roundCents } from '../../src/shared/money'
import type { Sql } from '../db/database'
import { SEEDED_PRODUCTS } from './catalogue'
import { DEMO_TENANT_ID } from './company'
import { at, idOf, insertRows } from './rows'

const tenant_id = DEMO_TENANT_ID

/**
 * Derived from the name, so other seeds can point at this level without a query.
 */
export const WHOLESALE_ID = idOf('price level', 'Wholesale')

/** Prices for certain customers, vouchers and promotions. */
export async function seedPriceLevels(sql: Sql): Promise<void> {
  await insertRows(sql, 'price_levels', [
    {
      id: WHOLESALE_ID,
      tenant_id,
      name: 'Wholesale',
      description: 'Spaza shops and caterers',
      default_discount_percent: 5,
    },
    { id: idOf('price level', 'Staff'), tenant_id, name: 'Staff', default_discount_percent: 15 },
  ])
  // Only staples get a price of their own, 8 percent below the normal one and rounded to cents:
  // 49.99 becomes 45.99.
  await insertRows(
    sql,
    'product_price_level_prices',
    SEEDED_PRODUCTS.filter(({ group }) => group.name === 'Staples').map(({ id, price }) => ({
      price_level_id: WHOLESALE_ID,
      product_id: id,
      price: roundCents(price * 0.92),
    })),
  )
  await insertRows(sql, 'vouchers', [
    { tenant_id, code: 'WELKOM50', voucher_type: 'fixed', value: 50, min_order_amount: 200, max_uses: 500 },
    { tenant_id, code: 'BRAAI10', voucher_type: 'percentage', value: 10, max_uses: 500 },
  ])
  // Began 30 days ago and ends in 90, so it is current whenever the seed runs.
  await insertRows(sql, 'promotions', [
    {
      tenant_id,
      name: 'Happy hour',
      description: 'Draught beer from 16:00 to 18:00',
      promotion_type: 'happy_hour',
      value: 20,
      start_date: at(-30, '16:00'),
      end_date: at(90, '18:00'),
      applies_to: 'category',
    },
  ])
}
