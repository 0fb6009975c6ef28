import { z } from 'zod'
import { sastDateString } from '../../../src/shared/tradingDay'
import { Refusal, serverFunction } from '../runtime/define'
import { isWithinLimit } from '../runtime/limits'

/** An evening's reports for a few people. More than that is somebody who uses our name for his own letters. */
const PER_HOUR = { most: 50, minutes: 60 }

/** In base64. Two thousand rows are a tenth of it. */
const LARGEST = 10_000_000

/** Mails a report that a page has drawn to somebody, in the name of whoever is signed in. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    to: z.email('Enter a valid email address'),
    /** Of whom the report speaks. An earlier release says nothing. */
    tenantId: z.uuid().optional(),
    reportTitle: z.string().trim().min(1).max(200),
    pdfBase64: z.base64().max(LARGEST, 'This report is too long for a mail. Choose fewer days.'),
  }),
  async run({ sql, caller, input, sendEmail }) {
    const { to, reportTitle, pdfBase64 } = input
    if (!pdfBase64.startsWith('JVBERi')) throw new Refusal('This is no PDF.')
    const { rows } = await sql.query<{ email: string; tenantId: string | null; branchId: string | null }>(
      `select email, tenant as "tenantId", (
         -- Whoever works for single stores writes for one of these, and the others needn't know to whom.
         select id from branches where customer_id = tenant and tenant <> all (access.tenants('office', '{view_analytics}'))
           and id = any (access.branches('manager', '{view_analytics}')) order by id limit 1) as "branchId"
       from profiles left join unnest(access.tenants('manager', '{view_analytics}')) as tenant
         on tenant = coalesce($2, tenant)
       where profiles.id = $1 limit 1`,
      [caller.userId, input.tenantId ?? null],
    )
    const [person] = rows
    if (!person?.tenantId) throw new Refusal('You have no right to send reports.', {}, 403)
    if (!(await isWithinLimit(sql, `reports mailed by ${caller.userId}`, PER_HOUR)))
      throw new Refusal('You have sent very many reports within the hour. Please try again later.')
    const title = reportTitle.replace(/\s+/g, ' ')
    const subject = `${title} — ${sastDateString()}`
    await sendEmail({
      to,
      companyId: person.tenantId,
      template: null,
      subject,
      text: `${person.email} sends you the report "${title}". It is attached.`,
      attachments: [
        {
          filename: `${title.replace(/[^a-z0-9]+/gi, '_').toLowerCase()}.pdf`,
          contentType: 'application/pdf',
          content: pdfBase64,
        },
      ],
    })
    await sql.query(
      `insert into email_audit_log (tenant_id, branch_id, recipient_email, template_name, subject, status)
       values ($1, $2, $3, 'report-email', $4, 'sent')`,
      [person.tenantId, person.branchId, to.toLowerCase(), subject],
    )
    return { ok: true }
  },
})
