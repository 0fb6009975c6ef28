import type { Sql } from './db/database'

export interface Message {
  to: string
  text: string
}

/** Both wait for their delivery in the transaction that causes them: what is undone is never sent. */
export async function queueEmail(
  sql: Sql,
  { to, subject, text, html }: Message & { subject: string; html?: string },
): Promise<void> {
  await sql.query(
    `insert into internal.outbox (kind, recipient, subject, body, html) values ('email', $1, $2, $3, $4)`,
    [to, subject, text, html ?? null],
  )
}

export async function queueSms(sql: Sql, { to, text }: Message): Promise<void> {
  await sql.query(`insert into internal.outbox (kind, recipient, body) values ('sms', $1, $2)`, [to, text])
}
