/*
 * Credits a member with points for a sale, once both are found to belong to the till's own place,
 * and returns the new balance. Zero or negative points are rejected on input.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'

export const awardOfflineLoyalty = terminalAction<'award_offline_loyalty'>({
  fields: z.object({
    saleId: z.uuid(),
    patronId: z.uuid(),
    points: z.number().positive(),
    description: z.string().nullish(),
    createdBy: z.string().nullish(),
  }),
  async run({ sql, fields, place }) {
    // The award sits in the select list, so it runs only for a matching pair; otherwise no row
    // comes back and no points are given.
    const { rows } = await sql.query<{ balance: number }>(
      `select internal.award_points(patrons.id, $3, 'earn', $4, sales.id) as balance
       from patrons, sales
       where patrons.id = $1 and patrons.customer_id = $5 and sales.id = $2 and sales.branch_id = $6`,
      [
        fields.patronId,
        fields.saleId,
        fields.points,
        fields.description ?? null,
        place.customerId,
        place.branchId,
      ],
    )
    if (!rows[0])
      throw new Refusal('The sale or the member is not known at this branch.', { code: 'INVALID' })
    return { newBalance: rows[0].balance }
  },
})
