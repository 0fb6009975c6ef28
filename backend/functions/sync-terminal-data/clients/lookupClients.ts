/*
 * Searches a company's active clients for a till, or lists the first by name when there is too
 * little text to search by. One query does both: a null pattern switches its text filter off.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { containing } from '../searchText'

type TillClient = Pick<
  Row<'fin_customers'>,
  | 'id'
  | 'name'
  | 'phone'
  | 'email'
  | 'client_code'
  | 'credit_limit'
  | 'credit_status'
  | 'is_on_hold'
  | 'price_level_id'
  | 'address'
  | 'vat_number'
>

const CLIENTS_SHOWN = 25
const MATCHES_SHOWN = 15
/**
 * Counted after trimming. "a" is too short to filter by and gives the first 15 by name, "an" gives
 * up to 15 matches, and an empty text the first 25.
 */
const SHORTEST_SEARCH = 2

/** The debtors of the company: those whose name, phone, code or e-mail holds the text, or the first of all. */
export default terminalAction({
  fields: z.object({ text: z.string() }),
  async run({ sql, fields, place }) {
    const text = fields.text.trim()
    const clients = await jsonRows<TillClient>(
      sql,
      `select id, name, phone, email, client_code, credit_limit, credit_status, is_on_hold, price_level_id,
         address, vat_number
       from fin_customers
       where tenant_id = $1 and is_active
         and ($2::text is null or name ilike $2 or phone ilike $2 or client_code ilike $2 or email ilike $2)
       order by name, id limit ${text ? MATCHES_SHOWN : CLIENTS_SHOWN}`,
      [place.tenantId, text.length < SHORTEST_SEARCH ? null : containing(text)],
    )
    return { clients }
  },
})
