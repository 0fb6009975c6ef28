import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

interface PriceLevel
  extends Pick<Row<'price_levels'>, 'id' | 'name' | 'default_discount_percent' | 'is_active'> {
  /** By product, with VAT. */
  prices: Record<string, number>
}

interface Terms {
  account: Pick<
    Row<'patron_accounts'>,
    'id' | 'account_number' | 'balance' | 'credit_limit' | 'status'
  > | null
  outstanding: number | null
  priceLevel: PriceLevel | null
}

/**
 * What somebody buys on: his account, what he owes as a client, and his price list. All its prices come in one
 * value: as rows, a hosted service would cut them off at a thousand.
 */
export default terminalAction({
  fields: z.object({
    patronId: z.uuid().nullish(),
    clientId: z.uuid().nullish(),
    priceLevelId: z.uuid().nullish(),
  }),
  async run({ sql, fields, place }) {
    const [terms] = await jsonRows<Terms>(
      sql,
      `select
         (select to_json(found) from (
           select id, account_number, balance, credit_limit, status from patron_accounts
           where patron_id = $2 and customer_id = $1 and status = 'active' order by created_at limit 1
         ) as found) as account,
         (select internal.client_outstanding(id) from fin_customers where id = $3 and tenant_id = $1) as outstanding,
         (select to_json(found) from (
           select id, name, default_discount_percent, is_active,
             (select coalesce(json_object_agg(product_id, price), '{}') from product_price_level_prices
              where price_level_id = price_levels.id and is_active and price is not null) as prices
           from price_levels where id = $4 and tenant_id = $1
         ) as found) as "priceLevel"`,
      [place.tenantId, fields.patronId ?? null, fields.clientId ?? null, fields.priceLevelId ?? null],
    )
    return terms!
  },
})
