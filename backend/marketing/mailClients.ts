import type { Sql } from '../db/database'
import { canBeMailed, type Email, queueEmail } from '../outbox'

/** One text for many clients. */
export interface Mailing extends Omit<Email, 'to' | 'subject'> {
  /** What is sent again under the same id reaches nobody twice. */
  id: string
  /** What the client's history calls it. */
  template: string
  subject: string
  /** Closes the text: why somebody gets it. */
  why?: string
  /** Somebody with two companies gets it once. Both have it in their history. */
  oncePerAddress?: boolean
}

export interface Recipient {
  id: string
  address: string
}

const PREVIEW_LENGTH = 500

/** Mails those who haven't had it yet, and writes it into their histories. Gives how many these were. */
export async function mailClients(
  sql: Sql,
  { id, template, why, oncePerAddress = false, ...mail }: Mailing,
  clients: readonly Recipient[],
): Promise<number> {
  const text = why ? `${mail.text}\n\n${why}` : mail.text
  const { rows } = await sql.query<{ address: string; status: string; isNew: boolean }>(
    `with noted as (
       insert into email_audit_log (tenant_id, recipient_email, template_name, subject, status, error_message, metadata)
       select id, lower(address), $2, $3, case when fault is null then 'sent' else 'failed' end, fault,
         jsonb_build_object('mailing_id', $4::text, 'text_preview', $5::text)
       from jsonb_to_recordset($1) as client(id uuid, address text, fault text)
       on conflict (tenant_id, (metadata ->> 'mailing_id'), recipient_email) where metadata ? 'mailing_id' do nothing
       returning recipient_email as address, status)
     select address, status, not exists (
       select from email_audit_log where recipient_email = address and metadata ->> 'mailing_id' = $4::text) as "isNew"
     from noted`,
    [
      JSON.stringify(
        clients.map(({ id, address }) => ({
          id,
          address,
          fault: canBeMailed(address) ? null : 'No mail can reach this address',
        })),
      ),
      template,
      mail.subject,
      id,
      mail.text.slice(0, PREVIEW_LENGTH),
    ],
  )
  const due = rows.filter(({ status, isNew }) => status === 'sent' && (isNew || !oncePerAddress))
  const addresses = due.map(({ address }) => address)
  for (const to of oncePerAddress ? new Set(addresses) : addresses)
    await queueEmail(sql, { ...mail, template: null, text, to })
  return rows.length
}
