/*
 * Awards points for a sale that has already arrived. One query finds the sale by id and branch and
 * calls internal.award_sale on its row, so a sale of another branch yields no row and awards
 * nothing.
 */
import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/** For tills of an earlier release, which award the points apart from the sale. */
export default terminalAction({
  fields: z.object({
    saleId: z.uuid(),
    patronId: z.uuid(),
    points: z.number().positive(),
    description: z.string().nullish(),
    createdBy: z.string().nullish(),
  }),
  async run({ sql, fields, place }) {
    const { rows } = await sql.query<{ balance: number | null }>(
      `select internal.award_sale($1, id, $5, $3, $4) as balance from sales where id = $2 and branch_id = $6`,
      [
        fields.patronId,
        fields.saleId,
        fields.points,
        fields.description ?? null,
        place.tenantId,
        place.branchId,
      ],
    )
    const balance = rows[0]?.balance ?? null
    // Null covers both a sale that was not found here and an award that gave no balance. A balance
    // of 0 passes.
    if (balance === null) {
      throw new Refusal('This member is not on a sale of this branch.', { code: 'INVALID' })
    }
    return { newBalance: balance }
  },
})
