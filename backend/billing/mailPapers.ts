import { renderA4DocumentPdf } from '../../src/sales-documents/paper/a4Pdf'
import { money } from '../../src/shared/officeText'
import type { BackendContext } from '../context'
import type { Database, Sql } from '../db/database'
import { queueEmail } from '../outbox'
import { readBillPaper } from './papers'

type Setting = BackendContext['setting']

/** On the day on which most bills are opened there are thousands, and tills are answered in between. */
const PAUSE_MS = 20

interface Wanted {
  id: string
  tenantId: string
  to: string | null
  type: string
  link: string | null
  /** Why it could not be collected. */
  refusal: string | null
}

/** Mails the papers that wait for it. Each is written down as mailed with its mail: two of these at once send it once. */
export async function mailBillPapers(db: Database, setting: Setting): Promise<void> {
  while (await db.transaction((sql) => mailNext(sql, setting))) {
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
}

async function mailNext(sql: Sql, setting: Setting): Promise<boolean> {
  const { rows } = await sql.query<Wanted>(
    `update subscription_invoices as invoice set mail_wanted_at = null
     from customers left join debtor_billing_profiles as profile on profile.tenant_id = customers.id
     where customers.id = invoice.tenant_id and invoice.id = (
       select id from subscription_invoices where mail_wanted_at is not null
       order by mail_wanted_at limit 1 for update skip locked)
     returning invoice.id, invoice.tenant_id as "tenantId", document_type as type, payment_link as link,
       (select notes from subscription_billing_runs where id = billing_run_id and status = 'failed') as refusal,
       coalesce(nullif(trim(billing_email), ''), contact_email) as to`,
  )
  const [wanted] = rows
  if (!wanted) return false
  await sql.query('savepoint mail')
  let subject = ''
  let error: string | null = null
  try {
    const letter = await write(sql, setting, wanted)
    subject = letter.subject
    if (!wanted.to) throw new Error('The company has no e-mail address')
    await queueEmail(sql, { to: wanted.to, template: null, ...letter })
  } catch (caught) {
    // One that can't be sent holds up no other.
    await sql.query('rollback to savepoint mail')
    console.error(`[billing] The paper ${wanted.id} was not mailed:`, caught)
    error = (caught as Error).message
  }
  await sql.query(
    `insert into email_audit_log (tenant_id, recipient_email, template_name, subject, status, error_message)
     values ($1, $2, $3, $4, $5, $6)`,
    [
      ...[wanted.tenantId, wanted.to, wanted.type === 'tax_invoice' ? 'payment_success' : 'billing_invoice'],
      ...[subject, error ? 'failed' : 'sent', error],
    ],
  )
  return true
}

async function write(sql: Sql, setting: Setting, { id, type, link, refusal }: Wanted) {
  const paper = (await readBillPaper(sql, setting, id))!
  const name = `${paper.title} ${paper.number}`
  const site = setting('TILLORA_PUBLIC_URL')
  return {
    subject: `${name} from ${paper.seller.name}`,
    text: [
      `${name} for ${money(paper.totals.totalIncl)} is attached. ${paper.layout.header_note}`,
      type === 'proforma' && refusal && `It could not be collected: ${refusal}.`,
      type === 'proforma' &&
        `Pay online, or change how you pay, under "My Subscription"${site && link ? `: ${site}${link}` : '.'}`,
      type === 'tax_invoice' && 'Thank you for your payment.',
    ]
      .filter(Boolean)
      .join('\n\n'),
    attachments: [
      {
        filename: `${name.replace(/[^\w.-]+/g, '_')}.pdf`,
        contentType: 'application/pdf',
        content: renderA4DocumentPdf(paper),
      },
    ],
  }
}
