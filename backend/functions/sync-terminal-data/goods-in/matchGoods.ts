/*
 * Suggests a product for each text of a delivery note. The tenant's active products are read once
 * and made into one matcher, which then takes the texts one by one. Replies keep the order of the
 * texts, so a caller pairs them by position, nulls included.
 */
import { z } from 'zod'
import { type GoodsMatch, matchGoods } from '../../../../src/inventory/easy-grv/matching'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { GOODS, type Goods } from './findGoods'
import { receiverOf } from './goodsIn'

const MOST_LINES = 500

/** Which product each line of a delivery note most likely means. Null where nothing is alike. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ texts: z.array(z.string()).max(MOST_LINES), staffId: z.uuid().nullish() }),
  async run(call) {
    const { sql, place, fields } = call
    await receiverOf(call, fields.staffId)
    const goods = await jsonRows<Goods>(
      sql,
      `select ${GOODS} from products as product where customer_id = $1 and is_active order by name, id`,
      [place.tenantId],
    )
    const match = matchGoods(goods)
    return { matches: fields.texts.map((text): GoodsMatch<Goods> | null => match(text)) }
  },
})
