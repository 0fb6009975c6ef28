import { z } from 'zod'
import { terminalAction } from '../action'
import { salesWithRows } from './salesHistory'

/** All sales that are filed under a day, paid or not, with their lines and payments. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ tradingDate: z.iso.date() }),
  run: ({ sql, fields, place }) =>
    salesWithRows(sql, 'not is_historical and trading_date = $2 order by created_at', [
      place.branchId,
      fields.tradingDate,
    ]),
})
