/*
 * Returns the history of one support ticket, oldest event first, with the id settling the order of
 * events from the same moment.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'

type TicketEvent = Pick<
  Row<'patron_support_ticket_events'>,
  'id' | 'event_type' | 'created_at' | 'from_status' | 'to_status' | 'note'
>

/** What became of a member's request for help, in the order in which it happened. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({ ticketId: z.uuid() }),
  async run({ sql, scope, fields }) {
    // The join to the ticket is there for the company check. A ticket of another company, or one
    // that doesn't exist, gives an empty list and no error.
    const events = await jsonRows<TicketEvent>(
      sql,
      `select event.id, event_type, event.created_at, from_status, to_status, note
       from patron_support_ticket_events as event join patron_support_tickets as ticket on ticket.id = ticket_id
       where ticket_id = $1 and customer_id = $2 order by event.created_at, event.id`,
      [fields.ticketId, scope.customerId],
    )
    return { events }
  },
})
