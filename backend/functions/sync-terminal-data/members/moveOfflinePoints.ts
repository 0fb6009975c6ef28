import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/** Points that wait on a device by themselves. Those that a sale earns need it to have arrived. */
export default terminalAction({
  fields: z.object({
    entryId: z.string().min(1),
    patronId: z.uuid(),
    kind: z.enum(['earn', 'redeem']),
    points: z.number().positive(),
    description: z.string().nullish(),
    saleClientId: z.string().nullish(),
  }),
  async run({ sql, fields, place }) {
    const { entryId, patronId, kind, points, description, saleClientId } = fields
    const { rows: sales } = await sql.query<{ id: string }>(
      'select id from sales where client_sale_id = $1 and branch_id = $2',
      [saleClientId ?? null, place.branchId],
    )
    const saleId = sales[0]?.id ?? null
    if (kind === 'earn' && !saleId) {
      throw new Refusal('The sale that earns these points is not known at this branch.', { code: 'INVALID' })
    }
    const { rows } = await sql.query<{ balance: number | null }>(
      // The device names its entries as it likes; the same name stands for the same movement.
      `select case $6
         when 'earn' then internal.award_sale(id, $3, $2, $4, $5)
         else internal.award_points(id, -$4::numeric, 'redeem', $5, $3, md5($7)::uuid)
       end as balance
       from patrons where id = $1 and customer_id = $2`,
      [patronId, place.tenantId, saleId, points, description ?? `Offline ${kind}`, kind, entryId],
    )
    const balance = rows[0]?.balance ?? null
    if (balance === null) {
      const error = kind === 'earn' ? 'This member is not on the sale.' : 'This member is not known here.'
      throw new Refusal(error, { code: 'INVALID' })
    }
    return { newBalance: balance }
  },
})
