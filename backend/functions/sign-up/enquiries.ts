import type { Sql } from '../../db/database'

/** By this, tickets of people who have begun to sign up are told from others. */
const SOURCE = 'website'

interface Enquiry {
  subject: string
  /** Empty ones are left out. */
  lines: Record<string, string | number | null | undefined>
  email: string
  priority: 'low' | 'medium'
  userId?: string
  /** "email" for a question that is answered by mail. */
  source?: 'email' | typeof SOURCE
}

/** Writes down for the sales team what somebody wants who has no account, or has only just opened one. Returns its number. */
export async function noteEnquiry(
  sql: Sql,
  { subject, lines, email, priority, userId, source = SOURCE }: Enquiry,
): Promise<string> {
  const description = Object.entries(lines)
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}: ${value}`)
    .join('\n')
  const { rows } = await sql.query<{ ticket_number: string }>(
    `insert into support_tickets
       (ticket_number, subject, description, priority, status, category, source, email_from, created_by)
     values ('WEB-' || internal.padded(internal.next_number('enquiry'), 6), $1, $2, $3, 'open', 'other', $4, $5, $6)
     returning ticket_number`,
    [subject, description, priority, source, email, userId ?? null],
  )
  return rows[0]!.ticket_number
}

/** Nobody needs to call a person who got by himself what he had begun. Who asked for something else still waits. */
export async function closeEnquiries(sql: Sql, email: string): Promise<void> {
  await sql.query(
    `update support_tickets set status = 'closed' where source = $1 and email_from = $2 and status = 'open' and priority = 'low'`,
    [SOURCE, email],
  )
}
