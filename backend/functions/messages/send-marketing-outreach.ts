import { z } from 'zod'
import { mailClients, type Recipient } from '../../marketing/mailClients'
import { serverFunction } from '../runtime/define'

/** Nobody at a till waits while so many mails are written. */
const MOST_CLIENTS = 200

/** A welcome belongs to the service and goes to the client's own address. News are only for who has agreed to them. */
const KINDS = {
  outreach: {
    template: 'marketing_outreach',
    recipients:
      'select client_id as id, email as address from internal.news_readers where client_id = any ($1)',
  },
  welcome: {
    template: 'client_welcome',
    recipients: `select id, contact_email as address from customers where id = any ($1) and contact_email <> ''`,
  },
}

export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({
    /** Made with the text: sent again after a lost answer, it reaches nobody twice. */
    id: z.uuid(),
    kind: z.enum(['outreach', 'welcome']),
    subject: z.string().trim().min(1).max(200),
    message: z.string().trim().min(1).max(10_000),
    tenant_ids: z.array(z.uuid()).max(MOST_CLIENTS),
  }),
  async run({ sql, input, pageUrl }) {
    const { id, kind, subject, message, tenant_ids } = input
    const { template, recipients } = KINDS[kind]
    const { rows: clients } = await sql.query<Recipient>(recipients, [tenant_ids])
    const howToStop = `You get this e-mail because you agreed to receive product updates from Tillora. To stop them:\n${pageUrl('/dashboard?tab=settings&sub=legal')}`
    await mailClients(
      sql,
      {
        id,
        template,
        subject,
        text: message,
        why: kind === 'outreach' ? howToStop : undefined,
        oncePerAddress: true,
      },
      clients,
    )
    // Also those of an earlier try whose answer was lost.
    const { rows } = await sql.query<{ sent: number; failed: number }>(
      `select count(distinct recipient_email) filter (where status = 'sent')::integer as sent,
         count(distinct recipient_email) filter (where status = 'failed')::integer as failed
       from email_audit_log
       where tenant_id = any ($1) and metadata ? 'mailing_id' and metadata ->> 'mailing_id' = $2::text`,
      [tenant_ids, id],
    )
    return { ok: true, ...rows[0]! }
  },
})
