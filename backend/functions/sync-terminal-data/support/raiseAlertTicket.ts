import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import { type ActionCall, terminalAction } from '../action'

const REPEATED = '\n\nRepeated '

/** A terminal has a few. Whoever copies a kiosk's identity could else bury what other shops need help with. */
const MOST_OPEN = 20

const ticketFields = z.object({
  ticketNumber: z.string().min(1).max(50),
  subject: z.string().min(1).max(300),
  description: z.string().max(4_000),
  priority: z.enum(['low', 'medium', 'high', 'urgent', 'critical']),
})

export default terminalAction({
  openToKiosks: true,
  fields: ticketFields.extend({
    /** For who has no terminal's identity. */
    terminalId: z.uuid().nullish(),
  }),
  async run({ fields: { terminalId, ...ticket }, place, ...call }) {
    // Who runs a till on a device that isn't registered says which one it is.
    const { rows } = await call.sql.query<{ id: string }>(
      'select id from terminals where id = $1 and branch_id = $2',
      [place.terminalId ?? terminalId ?? null, place.branchId],
    )
    const at = rows[0]?.id ?? null
    await refuseTooMany(call.sql, at, ticket.subject)
    return raiseTicket({ ...call, place: { ...place, terminalId: at } }, ticket)
  },
})

async function refuseTooMany(sql: Sql, terminalId: string | null, subject: string): Promise<void> {
  const { rows } = await sql.query<{ others: number }>(
    `select count(*)::int as others
     from internal.terminal_alerts alert join support_tickets ticket on ticket.id = alert.ticket_id
     where alert.terminal_id = $1 and alert.subject <> $2 and ticket.status not in ('resolved', 'closed')`,
    [terminalId, subject],
  )
  if (rows[0]!.others < MOST_OPEN) return
  throw new Refusal('Support has too many open alerts of this terminal.', { code: 'BUSY' })
}

/**
 * Tells support that something at a terminal is wrong. A terminal in trouble says so every few seconds: as long as
 * the ticket is open, the repeats are counted in it and only the latest one is kept in full.
 */
export async function raiseTicket(
  { sql, place, caller }: Pick<ActionCall<unknown>, 'sql' | 'place' | 'caller'>,
  { ticketNumber, subject, description, priority }: z.infer<typeof ticketFields>,
) {
  await sql.query('select from terminals where id = $1 for update', [place.terminalId])
  const open = await sql.query<{ id: string; number: string }>(
    `update internal.terminal_alerts alert set repeats = alert.repeats + 1
     from support_tickets ticket
     where alert.terminal_id = $1 and alert.subject = $2
       and ticket.id = alert.ticket_id and ticket.status not in ('resolved', 'closed')
     returning ticket.id, ticket.ticket_number as number`,
    [place.terminalId, subject],
  )
  const ticket = open.rows[0]
  if (ticket) {
    await sql.query(
      `update support_tickets set description = split_part(description, $2, 1) || $2 ||
         (select repeats from internal.terminal_alerts where ticket_id = $1) || E' times. The latest:\\n' || $3
       where id = $1`,
      [ticket.id, REPEATED, description],
    )
    return { ticketNumber: ticket.number, repeated: true }
  }
  await sql.query(
    `with ticket as (
       insert into support_tickets (ticket_number, subject, description, priority, status, category, created_by)
       values (
         $3, $2,
         -- Terminals name their store alone, and many companies have one of that name.
         concat($4::text, E'\\nClient: ' || (select name from customers where id = $7)), $5, 'open', 'hardware',
         (select id from profiles where id = $6))
       returning id)
     insert into internal.terminal_alerts (terminal_id, subject, ticket_id)
     select $1, $2, id from ticket where $1::uuid is not null
     on conflict (terminal_id, subject) do update set ticket_id = excluded.ticket_id, repeats = 0`,
    [place.terminalId, subject, ticketNumber, description, priority, caller.userId ?? null, place.tenantId],
  )
  return { ticketNumber, repeated: false }
}
