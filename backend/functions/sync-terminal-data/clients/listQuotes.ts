/*
 * Reads a branch's open quotes, and holds the condition for "open" that loadQuote puts into its
 * own queries too. It takes the tenant as $1 and the branch as $2, so whoever uses it passes these
 * two first.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

const SHOWN = 200

/**
 * Nothing checks these names against the columns selected below, so a change here needs the same
 * change there.
 */
export type OpenQuote = Pick<
  Row<'quotes'>,
  | 'id'
  | 'quote_number'
  | 'status'
  | 'client_id'
  | 'customer_name'
  | 'total_amount'
  | 'created_at'
  | 'valid_until'
>

/** Of these quotes a till may sell the goods. */
export const OPEN_QUOTES = `tenant_id = $1 and (branch_id is null or branch_id = $2) and converted_sale_id is null
  and voided_at is null and status in ('draft', 'sent', 'accepted')`

/** The quotes that wait for their customer, the newest first. */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }) {
    const quotes = await jsonRows<OpenQuote>(
      sql,
      `select id, quote_number, status, client_id, customer_name, total_amount, created_at, valid_until
       from quotes where ${OPEN_QUOTES} order by created_at desc limit ${SHOWN}`,
      [place.tenantId, place.branchId],
    )
    return { quotes }
  },
})
