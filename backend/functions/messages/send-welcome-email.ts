/*
 * Mails a welcome to the signed-in person unless one is on record. A lock for each account makes
 * simultaneous calls wait for each other, then the log and the sign-ups are searched, and the mail
 * is sent and logged. The log entry is what stops later calls, so its template name and `user_id`
 * must match what the search looks for.
 */
import { z } from 'zod'
import { serverFunction } from '../runtime/define'

const TEMPLATE = 'user_welcome'
const SUBJECT = 'Welcome to Tillora'

/** Called after every sign-in, also by several tabs at once: whether it is the first is known only here. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({}),
  async run({ sql, caller, accounts, sendEmail }) {
    // A caller without a user id or an account without an address gets no mail, and that counts as
    // a normal answer.
    const account = caller.userId ? await accounts.find('id', caller.userId) : undefined
    if (!account?.email) return { ok: true, sent: false }

    // Must come before the search. It is held until the transaction ends, so a second tab searches
    // only once the first one's entry is there to be found.
    await sql.query('select pg_advisory_xact_lock(hashtext($1))', [`${TEMPLATE} ${account.id}`])
    const { rows } = await sql.query<{ name: string | null; tenant: string | null; welcomed: boolean }>(
      `select p.full_name as name, p.customer_id as tenant, exists (
         select from email_audit_log where template_name = $2 and metadata->>'user_id' = $1::text
         -- The mail that confirms the address of whoever signs up welcomes him.
         union all select from internal.sign_ups where user_id = $1
       ) as welcomed
       from (select $1::uuid as id) person left join profiles p using (id)`,
      [account.id, TEMPLATE],
    )
    // The query starts from a row made of the id itself, so there is one even without a profile;
    // name and tenant are then null.
    const { name, tenant, welcomed } = rows[0]!
    if (welcomed) return { ok: true, sent: false }

    await sendEmail({
      to: account.email,
      template: null,
      subject: SUBJECT,
      text: [
        name ? `Hello ${name},` : 'Hello,',
        'your account is ready. You can sign in on any computer, tablet or phone with this e-mail address.',
        'If you did not expect this message, tell the person who manages Tillora in your company.',
      ].join('\n\n'),
    })
    // Written after the sending: if `sendEmail` throws, nothing is logged here, and the next
    // sign-in tries again.
    await sql.query(
      `insert into email_audit_log (tenant_id, recipient_email, template_name, subject, status, metadata)
       values ($1, $2, $3, $4, 'sent', $5)`,
      [tenant, account.email.toLowerCase(), TEMPLATE, SUBJECT, JSON.stringify({ user_id: account.id })],
    )
    return { ok: true, sent: true }
  },
})
