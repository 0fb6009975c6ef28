import { escapeHtml } from '../../src/shared/html'
import type { Database, Sql } from '../db/database'
import { mailClients, type Recipient } from './mailClients'

interface Template {
  id: string
  subject: string
  body_html: string
  trial_day: number | null
}

const WHY = 'You get this e-mail because your company is trying Tillora out. If you need help, just reply.'

const page = ({ subject, body_html }: Template) => `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${escapeHtml(subject)}</title></head>
<body style="margin:0 auto;max-width:600px;padding:24px;font-family:sans-serif;font-size:16px;line-height:1.5;color:#1f2937">
<p style="margin:0 0 24px;font-size:20px;font-weight:bold">Tillora</p>
${body_html}
<p style="margin:32px 0 0;padding-top:16px;border-top:1px solid #d1d5db;font-size:13px;color:#6b7280">${WHY}</p>
</body>
</html>`

const ENTITIES: Record<string, string> = { nbsp: ' ', lt: '<', gt: '>', quot: '"', '#39': "'", amp: '&' }

/** What programs show that have no HTML. */
const plainText = (html: string) =>
  html
    .replace(/<(script|style)\b.*?<\/\1>/gis, '')
    .replace(/\s+/g, ' ')
    .replace(/<li\b[^>]*>/gi, '\n- ')
    .replace(/<br\b[^>]*>/gi, '\n')
    .replace(/<\/(p|div|ul|ol|h\d|table|tr)>/gi, '\n\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(nbsp|lt|gt|quot|#39|amp);/g, (_, name: string) => ENTITIES[name]!)
    .replace(/ *\n */g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

/** Mails it to the trials that are in its day, or to all where it has none. Gives how many got it now and not before. */
async function sendTemplate(sql: Sql, template: Template): Promise<number> {
  const { rows } = await sql.query<Recipient>(
    `select id, contact_email as address from internal.trials
     where coalesce(day = $2, true) and not exists (
       select from email_audit_log where tenant_id = trials.id and metadata ? 'mailing_id' and metadata ->> 'mailing_id' = $1::text)`,
    [template.id, template.trial_day],
  )
  if (rows.length === 0) return 0
  const mailing = {
    id: template.id,
    template: 'trial_drip',
    subject: template.subject,
    text: plainText(template.body_html),
    why: WHY,
    html: page(template),
  }
  return mailClients(sql, mailing, rows)
}

const COLUMNS = 'select id, subject, body_html, trial_day from marketing_email_templates'

/** Also one that is paused or has no day: somebody asks for it. Undefined when it is gone. */
export async function sendTrialMail(sql: Sql, templateId: string): Promise<number | undefined> {
  const { rows } = await sql.query<Template>(`${COLUMNS} where id = $1`, [templateId])
  return rows[0] && sendTemplate(sql, rows[0])
}

/** What is due today. Asked again, it sends what a crash has kept back. */
export async function sendTrialMails(db: Database): Promise<void> {
  const { rows } = await db.query<Template>(`${COLUMNS} where is_active and trial_day is not null`)
  for (const template of rows) await db.transaction((sql) => sendTemplate(sql, template))
}
