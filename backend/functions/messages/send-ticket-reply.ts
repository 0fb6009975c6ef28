/*
 * Stores an operator's answer in a ticket and mails it to the address the ticket came from, with
 * signed links to the attached files. The row in `support_messages` is written first and, by its
 * id, decides whether this is a new answer or a repeated one. The outcome of the mail goes into
 * `email_audit_log`, where a repeated call looks it up.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/** Whoever was on leave still finds the files. */
const FILES_OPEN_FOR_S = 7 * 24 * 60 * 60

/** Answers a ticket that came by mail: the answer stands in the ticket, and is mailed to who wrote it. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({
    ticketId: z.uuid(),
    /** Made before the first attempt: one that is repeated mails nothing more. */
    messageId: z.uuid(),
    message: z.string().trim().max(20_000),
    attachments: z.array(z.string().max(300)).max(20).default([]),
  }),
  async run({ sql, input, caller, sendEmail, signFile, request }) {
    const { ticketId, messageId, message, attachments } = input
    const { rows } = await sql.query<{ number: string; subject: string | null; address: string | null }>(
      `select ticket_number as number, subject, email_from as address from support_tickets where id = $1`,
      [ticketId],
    )
    const ticket = rows[0]
    if (!ticket?.address) throw new Refusal('This ticket did not come by mail.')
    // The slash at the end matters: the path has to lie inside this ticket's own folder. An empty
    // list passes.
    if (!attachments.every((path) => path.startsWith(`messages/${ticketId}/`))) {
      throw new Refusal('A file belongs to another ticket.')
    }
    const written = await sql.query(
      `insert into support_messages (id, ticket_id, user_id, message, attachments)
       values ($1, $2, $3, $4, $5) on conflict (id) do nothing`,
      [messageId, ticketId, caller.userId, message, attachments],
    )
    // No row was inserted, so this id was stored before. The answer reports how the mail went
    // then: 'sent' gives true, while 'failed' or no entry gives false, and a failed mail is not
    // tried again.
    if (written.affected === 0) {
      const { rows } = await sql.query<{ status: string }>(
        `select status from email_audit_log where recipient_email = $1 and metadata ->> 'message_id' = $2`,
        [ticket.address, messageId],
      )
      return { ok: true as const, stored: true, isMailed: rows[0]?.status === 'sent' }
    }

    const links = await Promise.all(
      attachments.map(async (path) => {
        const address = await signFile('ticket-attachments', path, FILES_OPEN_FOR_S)
        // A relative address is resolved against the one this request came to, since a mail has no
        // page of its own to resolve it; an absolute one stays as it is.
        return new URL(address, request.url).href
      }),
    )
    // An empty subject falls back like a missing one: ticket T-5 without a subject gives "Re: Your
    // question [T-5]".
    const subject = `Re: ${ticket.subject || 'Your question'} [${ticket.number}]`
    let problem: string | null = null
    // After a failed statement Postgres refuses all others in the transaction. Going back to this
    // point keeps the stored answer and lets the failure be logged below.
    await sql.query('savepoint mail')
    try {
      await sendEmail({
        to: ticket.address,
        template: null,
        subject,
        text: [message, ...links].filter(Boolean).join('\n\n'),
      })
    } catch (error) {
      await sql.query('rollback to savepoint mail')
      problem = (error as Error).message
    }
    // Without the text: the log is read by more people than the ticket.
    await sql.query(
      `insert into email_audit_log (recipient_email, template_name, subject, status, error_message, metadata)
       values ($1, 'ticket_reply', $2, $3, $4, $5)`,
      [
        ticket.address,
        subject,
        problem ? 'failed' : 'sent',
        problem,
        JSON.stringify({ ticket_id: ticketId, ticket_number: ticket.number, message_id: messageId }),
      ],
    )
    return { ok: true as const, stored: true, isMailed: problem === null }
  },
})
