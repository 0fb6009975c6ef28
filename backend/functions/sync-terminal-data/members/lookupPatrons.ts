/*
 * Finds up to five active members of the company for what was typed at the till, which may be part
 * of a number, a name or an email. Those who visited last come first, and forTills shapes each row
 * for the reply.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { numbersLike } from '../../../../src/shared/phone'
import { forTills } from '../../members/registerMember'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { containing } from '../searchText'

const MEMBERS_SHOWN = 5

export default terminalAction({
  fields: z.object({ phone: z.string() }),
  async run({ sql, fields, place }) {
    const text = fields.phone.trim()
    // Counted after trimming, so " ab " is answered with an empty list and no query.
    if (text.length < 3) return { patrons: [] }
    const patrons = await jsonRows<Row<'patrons'>>(
      sql,
      `select * from patrons
       where customer_id = $1 and is_active
         and (phone_number ilike any ($2) or name ilike $3 or email ilike $3)
       order by last_visit desc nulls last limit ${MEMBERS_SHOWN}`,
      [place.tenantId, numbersLike(text).map(containing), containing(text)],
    )
    return { patrons: patrons.map(forTills) }
  },
})
