/*
 * Lists the requests for help that a company's members have sent, a page at a time, through
 * readPage. The query has $1 as its one parameter, the company, which readPage fills in from the
 * scope.
 */
import type { Row } from '../../../src/core/writes'
import { centreAction } from './action'
import { anywhereIn, pageFields, readPage } from './pages'

type Ticket = Pick<
  Row<'patron_support_tickets'>,
  'id' | 'ticket_number' | 'category' | 'context_type' | 'subject' | 'message' | 'status' | 'created_at'
>

/** What members have asked for help with. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    // The search covers number, subject and category; the message is returned but not searched.
    const { rows, total } = await readPage<Ticket>(
      sql,
      scope,
      {
        rows: `select id, ticket_number, category, context_type, subject, message, status, created_at
          from patron_support_tickets where customer_id = $1`,
        columns: ['created_at', 'status'],
        search: anywhereIn('ticket_number', 'subject', 'category'),
      },
      fields,
    )
    return { tickets: rows, total }
  },
})
