import { z } from 'zod'
import { terminalAction } from '../action'

/** For tills of an earlier release, which number a sale before they send it. Now it gets its numbers when it arrives. */
export default terminalAction({
  fields: z.object({ effectiveTradingDate: z.iso.date().nullish() }),
  async run({ sql, fields, place }) {
    const { rows } = await sql.query<{ order_number: string | null; invoice_number: string | null }>(
      `select
         case when $2::date is null then generate_order_number(code)
           else generate_order_number_for_date(code, $2) end as order_number,
         generate_invoice_number(id) as invoice_number
       from branches where id = $1`,
      [place.branchId, fields.effectiveTradingDate ?? null],
    )
    return rows[0]!
  },
})
