/*
 * Claims untold tickets one at a time, oldest first, and queues a mail to the desk for each until
 * a round finds none. With neither address set it returns before it claims anything, so tickets
 * stay unmarked.
 */
import type { BackendContext } from '../context'
import type { Database } from '../db/database'
import { queueEmail } from '../outbox'

interface NewTicket {
  id: string
  number: string | null
  subject: string | null
  description: string | null
  priority: string
  category: string | null
  writer: string
}

/** One mail for each new ticket, whoever wrote it: somebody at the desk, a customer, a terminal or a printer. */
export async function tellSupportDesk(db: Database, setting: BackendContext['setting']): Promise<void> {
  const desk = setting('TILLORA_SUPPORT_DESK_EMAIL')?.trim() || setting('TILLORA_ALERT_EMAIL')?.trim()
  if (!desk) return
  for (;;) {
    // The mark and the queueing share one transaction, so if queueEmail throws, told_at is not
    // kept and a later run can take the ticket again.
    const isTold = await db.transaction(async (sql) => {
      // "skip locked" lets two runs at once claim different tickets instead of waiting for each
      // other. A ticket still untold after a day is no longer picked.
      const { rows } = await sql.query<NewTicket>(
        `update support_tickets as ticket set told_at = now()
         where id = (
           select id from support_tickets
           where told_at is null and created_at > now() - interval '1 day'
           order by created_at limit 1 for update skip locked)
         returning id, ticket_number as number, subject, description, priority, category, coalesce(
           (select coalesce(nullif(full_name, ''), email) from profiles where id = ticket.created_by),
           email_from, 'Unknown') as writer`,
      )
      const ticket = rows[0]
      if (!ticket) return false
      await queueEmail(sql, {
        to: desk,
        template: 'new_ticket',
        subject: `[${ticket.priority}] ${ticket.subject || 'New ticket'} (${ticket.number})`,
        text: [`From: ${ticket.writer}`, `Category: ${ticket.category ?? '—'}`, ticket.description]
          .filter(Boolean)
          .join('\n\n'),
      })
      return true
    })
    if (!isTold) return
  }
}
