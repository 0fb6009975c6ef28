/*
 * Mails the operator about a crash that a caller reports, and holds back repeats and floods. The
 * audit log is its memory: each mail leaves a row with its error text, and the next call counts
 * those rows before sending. Held-back reports and a missing recipient still answer `ok`, so only
 * `sent` tells whether a mail went out.
 */
import { z } from 'zod'
import { serverFunction } from './runtime/define'

/** Anyone may call this, and a broken release crashes on every till at once: the operator needs to hear it once. */
const SAME_ERROR_MINUTES = 60
/**
 * Counts different errors together: after 20 mails within an hour the next report is held back,
 * even if its error is new.
 */
const ALERTS_AN_HOUR = 20

const TEMPLATE = 'critical_error_alert'
/**
 * Cuts a long text and doesn't refuse it, so a crash with a huge stack trace still gets reported.
 */
const cut = (length: number) => z.string().transform((text) => text.slice(0, length))

export default serverFunction({
  access: 'anyone',
  input: z.object({
    error_type: cut(100),
    error_message: cut(2_000),
    stack_trace: cut(5_000).nullish(),
    context: z.record(z.string(), z.unknown()).nullish(),
    user_email: cut(320).nullish(),
  }),
  async run({ sql, input, sendEmail, setting }) {
    const recipient = setting('TILLORA_ALERT_EMAIL')?.trim().toLowerCase()
    if (!recipient) return { ok: true, sent: false }

    const subject = `Critical error: ${input.error_type}`
    const error = `${input.error_type}: ${input.error_message}`
    // Held until the transaction ends. Without it, two tills reporting the same crash together
    // could both count 0 and both send.
    await sql.query(`select pg_advisory_xact_lock(hashtext($1))`, [TEMPLATE])
    // `same` is counted among the rows of the last hour, so raising `SAME_ERROR_MINUTES` above 60
    // has no effect unless the `where` is widened too.
    const { rows } = await sql.query<{ total: number; same: number }>(
      `select count(*)::int as total,
         count(*) filter (where metadata->>'error' = $2 and created_at > now() - make_interval(mins => $3))::int as same
       from email_audit_log where template_name = $1 and created_at > now() - interval '1 hour'`,
      [TEMPLATE, error, SAME_ERROR_MINUTES],
    )
    const { total, same } = rows[0]!
    if (same > 0 || total >= ALERTS_AN_HOUR) return { ok: true, sent: false }

    const details = [
      input.error_message,
      input.user_email && `Signed in: ${input.user_email}`,
      input.context && JSON.stringify(input.context, null, 2).slice(0, 5_000),
      input.stack_trace,
    ]
    await sendEmail({ to: recipient, subject, text: details.filter(Boolean).join('\n\n') })
    // `metadata.error` must be the very text that the count above compares, or repeats would no
    // longer be recognised.
    await sql.query(
      `insert into email_audit_log (recipient_email, template_name, subject, status, metadata)
       values ($1, $2, $3, 'sent', $4)`,
      [recipient, TEMPLATE, subject, JSON.stringify({ error })],
    )
    return { ok: true, sent: true }
  },
})
