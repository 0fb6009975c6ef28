/*
 * Sends a conversation with the assistant to the caller's own address, or turns it into a support
 * ticket. Both ways first pass through the same checks, which yield the address and a transcript
 * with its links rewritten. A ticket also gets the places and the page it was asked from, and is
 * then tied to the caller's help session.
 */
import { type FunctionCall, Refusal } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'
import { placeOf } from './conversation'

const A_DAY = 20

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller' | 'accounts' | 'sendEmail' | 'pageUrl'> & {
  input: {
    transcript: string
    session_id?: string | null
    page_context?: string | null
    customer_id?: string | null
    branch_id?: string | null
  }
}

/** Refusals have a status that says so: the page looks at nothing else. */
const refuse = (text: string) => new Refusal(text, {}, 422)

/** The caller's own address and what he wrote, with links that also work in a mail. */
async function sender({ sql, caller, accounts, pageUrl, input }: Call, what: string) {
  // The caller must be signed in, as his id is taken for granted here.
  const account = await accounts.find('id', caller.userId!)
  if (!account?.email) throw refuse('Your account has no e-mail address.')
  if (!input.transcript.trim()) throw refuse('There is no conversation yet.')
  // Asked last, so a call without an address or a text is refused before it gets here. `what` is
  // part of the key, which gives mails and tickets a limit of 20 a day each.
  if (!(await isWithinLimit(sql, `${what} of ${caller.userId}`, aDay(A_DAY)))) {
    throw new Refusal('That was very often today. Please try again tomorrow.', {}, 429)
  }
  // Only paths from the root are rewritten: `[Products](/stock)` becomes "Products (…)" with what
  // `pageUrl` makes of `/stock`. Other links stay as they are.
  const transcript = input.transcript.replace(
    /\[([^\]\n]+)\]\((\/[^)\s]*)\)/g,
    (_, title: string, path: string) => `${title} (${pageUrl(path)})`,
  )
  return { email: account.email, transcript }
}

export async function mailTranscript(call: Call): Promise<{ ok: true }> {
  const { email, transcript } = await sender(call, 'transcripts')
  await call.sendEmail({
    to: email,
    template: 'help_transcript',
    subject: 'Your conversation with Zippi',
    text: transcript,
  })
  return { ok: true }
}

/** A ticket that is answered by mail, as if its writer had sent one. */
export async function openTicket(call: Call): Promise<{ ticket_number: string }> {
  const { sql, caller, input } = call
  const { email, transcript } = await sender(call, 'help tickets')
  // The ids come from the page, so a name is read only where the caller has access. Any other id
  // finds no row, and the ticket goes on without that name.
  const { rows: places } = await sql.query<{ name: string }>(
    `select name from customers where id = $1 and id = any (access.tenants())
     union all select name from branches where id = $2 and id = any (access.branches())`,
    [input.customer_id, input.branch_id],
  )
  const page = placeOf(input.page_context)
  const facts = [...places.map(({ name }) => name), page].filter(Boolean).join(', ')
  // `created_by` is looked up and not passed directly, so a caller without a profile gives null
  // there.
  const { rows } = await sql.query<{ id: string; ticket_number: string }>(
    `insert into support_tickets
       (ticket_number, subject, description, priority, status, category, source, email_from, created_by)
     values ('HELP-' || internal.padded(internal.next_number('help'), 6), 'Question to the help assistant', $1, 'medium', 'open',
       'other', 'email', $2, (select id from profiles where id = $3))
     returning id, ticket_number`,
    [[facts, transcript].filter(Boolean).join('\n\n'), email, caller.userId],
  )
  const { id, ticket_number } = rows[0]!
  // The condition on the user keeps one person from tying a ticket to another's session. If no
  // session matches, nothing is updated and the ticket number is still returned.
  await sql.query('update zippie_help_sessions set support_ticket_id = $1 where id = $2 and user_id = $3', [
    id,
    input.session_id,
    caller.userId,
  ])
  return { ticket_number }
}
