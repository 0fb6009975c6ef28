import { z } from 'zod'
import { terminalAction } from '../action'

/** A till learns this of the staff of its own branch and of nobody else. */
export default terminalAction({
  fields: z.object({ userId: z.uuid(), permission: z.string().min(1) }),
  async run({ sql, fields, place }) {
    const { rows } = await sql.query<{ allowed: boolean }>(
      'select internal.may_allow($1, $2, $3, $4, $5) as allowed',
      [fields.userId, fields.permission, place.tenantId, place.branchId, place.terminalId],
    )
    return { allowed: rows[0]!.allowed }
  },
})
