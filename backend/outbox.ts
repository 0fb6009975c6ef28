import type { Sql } from './db/database'

export interface Message {
  to: string
  text: string
  /**
   * The company in whose name it goes to people who aren't its own. Where others only train, it is kept and never sent: their
   * made-up addresses belong to somebody.
   */
  companyId?: string | null
}

export interface Attachment {
  filename: string
  contentType: string
  /** In base64. */
  content: string
}

export interface Email extends Message {
  subject: string
  /**
   * What the log of mails calls it. Null for one that isn't to stand there, or that the caller writes down there himself, with
   * what he looks for later.
   */
  template: string | null
  html?: string
  cc?: readonly string[]
  attachments?: readonly Attachment[]
}

/** No mail ever gets there, so the sending service refuses such an address at once. */
const NOWHERE = /@(.+\.)?invalid$/i

/** For whoever mails many people and must not fail because of one. */
export const canBeMailed = (address: string) => /^\S+@\S+$/.test(address) && !NOWHERE.test(address)

/** What stands on a line of its own at the head of a mail is an order to who delivers it, and people type some subjects. */
const onOneLine = (subject: string) => subject.replace(/[\r\n]+/g, ' ')

/** Both wait for their delivery in the transaction that causes them: what is undone is never sent. Gives the message's id. */
export async function queueEmail(
  sql: Sql,
  { to, cc = [], subject, template, text, html, attachments = [], companyId = null }: Email,
): Promise<string> {
  if (NOWHERE.test(to)) throw new Error(`No mail can reach ${to}`)
  const { rows } = await sql.query<{ id: number; isKept: boolean }>(
    `insert into internal.outbox (kind, recipient, cc, subject, body, html, attachments, customer_id)
     values ('email', $1, $2, $3, $4, $5, $6, $7) returning id, sent_at is not null as "isKept"`,
    [to, cc, onOneLine(subject), text, html ?? null, JSON.stringify(attachments), companyId],
  )
  const { id, isKept } = rows[0]!
  const messageId = `outbox-${id}`
  // What a demonstration or the robot writes is never sent.
  if (template && !isKept) {
    await sql.query(
      `insert into email_audit_log (recipient_email, template_name, subject, status, resend_id)
       values ($1, $2, $3, 'sent', $4)`,
      [to.toLowerCase(), template, onOneLine(subject), messageId],
    )
  }
  return messageId
}

export async function queueSms(sql: Sql, { to, text, companyId = null }: Message): Promise<void> {
  await sql.query(
    `insert into internal.outbox (kind, recipient, body, customer_id) values ('sms', $1, $2, $3)`,
    [to, text, companyId],
  )
}
