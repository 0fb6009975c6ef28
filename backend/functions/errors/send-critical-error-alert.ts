/*
 * Mails the operator about a critical error, unless the same cause was mailed within the hour or
 * the caller's address has used up its share. The email_audit_log is its memory: each mail sent
 * leaves a row with cause and address, and the next call counts those rows.
 */
import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { causeOf } from './cause'
import { reporterOf } from './reporter'

/** A broken release crashes on every till at once: the operator needs to hear it once. */
const SAME_CAUSE_MINUTES = 60
/** Anyone may call this. Whoever floods it is silenced alone, so that another shop's fault is still mailed. */
const ALERTS_AN_HOUR = 20

/**
 * Also the key of the lock. The count finds earlier alerts by this name, so the insert must write
 * the same one.
 */
const TEMPLATE = 'critical_error_alert'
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
  async run({ sql, input, caller, address, sendEmail, setting }) {
    const recipient = setting('TILLORA_ALERT_EMAIL')?.trim().toLowerCase()
    if (!recipient) return { ok: true, sent: false }

    const subject = `Critical error: ${input.error_type}`
    const cause = causeOf({ ...input, address: input.context?.url, status: input.context?.status })
    // Held until the transaction ends, so that two tills with one crash are counted in turn and
    // don't both find no mail.
    await sql.query(`select pg_advisory_xact_lock(hashtext($1))`, [TEMPLATE])
    // The outer condition looks back one hour, so SAME_CAUSE_MINUTES has no effect beyond 60.
    const { rows } = await sql.query<{ mine: number; same: number }>(
      `select count(*) filter (where metadata->>'address' = $3)::int as mine,
         count(*) filter (where metadata->>'cause' = md5($2) and created_at > now() - make_interval(mins => $4))::int as same
       from email_audit_log where template_name = $1 and created_at > now() - interval '1 hour'`,
      [TEMPLATE, cause, address, SAME_CAUSE_MINUTES],
    )
    const { mine, same } = rows[0]!
    // Leaves no row, so suppressed alerts don't prolong the silence.
    if (same > 0 || mine >= ALERTS_AN_HOUR) return { ok: true, sent: false }

    const reporter = await reporterOf(sql, caller)
    const details = [
      input.error_message,
      reporter?.email && `Signed in: ${reporter.email}`,
      input.context && JSON.stringify(input.context, null, 2).slice(0, 5_000),
      input.stack_trace,
    ]
    await sendEmail({ to: recipient, template: null, subject, text: details.filter(Boolean).join('\n\n') })
    // Comes after the mail: if sending throws, nothing is noted that would silence the next
    // attempt.
    await sql.query(
      `insert into email_audit_log (recipient_email, template_name, subject, status, metadata)
       values ($1, $2, $3, 'sent', jsonb_build_object('cause', md5($4), 'address', $5::text))`,
      [recipient, TEMPLATE, subject, cause, address],
    )
    return { ok: true, sent: true }
  },
})
