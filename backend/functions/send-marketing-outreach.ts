import { z } from 'zod'
import { mailClients, type Recipient } from '../marketing/mailClients'
import { serverFunction } from './runtime/define'

/** Nobody at a till waits while so many are written. */
const MOST_CLIENTS = 200

/** Mails clients at the addresses that the operator has seen. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({
    /** Made with the text: after a lost answer the same mails go out once. */
    id: z.uuid().default(() => crypto.randomUUID()),
    recipients: z.array(z.string().toLowerCase()).max(MOST_CLIENTS),
    subject: z.string().trim().min(1).max(200),
    message: z.string().trim().min(1).max(10_000),
    tenant_ids: z.array(z.uuid()).max(MOST_CLIENTS),
    /** A welcome belongs to the service. All else is advertising, and only for who has agreed to it. */
    kind: z.enum(['outreach', 'welcome']).default('outreach'),
  }),
  async run({ sql, input, pageUrl }) {
    const { id, recipients, subject, message, tenant_ids, kind } = input
    const isWelcome = kind === 'welcome'
    const { rows: clients } = await sql.query<Recipient>(
      `select id, address from internal.client_addresses
       where id = any ($1) and lower(address) = any ($2) and (wants_news or $3)`,
      [tenant_ids, recipients, isWelcome],
    )
    const end = `You get this e-mail because you agreed to receive product updates from Tillora. To stop them:\n${pageUrl('/dashboard?tab=settings&sub=legal')}`
    await mailClients(
      sql,
      {
        id,
        template: isWelcome ? 'client_welcome' : 'marketing_outreach',
        subject,
        text: isWelcome ? message : `${message}\n\n${end}`,
        oncePerAddress: true,
      },
      clients,
    )
    // Also those of an earlier try whose answer was lost.
    const { rows } = await sql.query<{ sent: number; failed: number }>(
      `select count(distinct recipient_email) filter (where status = 'sent')::integer as sent,
         count(distinct recipient_email) filter (where status = 'failed')::integer as failed
       from email_audit_log where tenant_id = any ($1) and metadata ? 'mailing_id' and metadata ->> 'mailing_id' = $2::text`,
      [tenant_ids, id],
    )
    return { ok: true, ...rows[0]! }
  },
})
