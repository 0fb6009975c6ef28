/*
 * Stores error reports from signed-in and anonymous callers alike. Input that is too long or has
 * an unknown severity is trimmed or replaced rather than refused, then the rows of the last minute
 * are counted, and only below the limit is the report inserted.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from './runtime/define'

/** Anyone may report, so a page gone wild must not fill the table. A till sends 20 a minute at the most. */
const REPORTS_A_MINUTE = 300
const CONTEXT_CHARACTERS = 20_000

/**
 * Shortens instead of refusing, so a report with a huge stack trace still gets in. An
 * `error_message` of 5,000 characters keeps its first 4,000.
 */
const cut = (length: number) => z.string().transform((text) => text.slice(0, length))

export default serverFunction({
  access: 'anyone',
  input: z.object({
    error_type: cut(100),
    error_message: cut(4_000),
    stack_trace: cut(20_000).nullish(),
    context: z.record(z.string(), z.unknown()).nullish(),
    severity: z.enum(['low', 'medium', 'high', 'critical']).catch('medium'),
    user_email: cut(320).nullish(),
  }),
  async run({ sql, input }) {
    const recent = await sql.query<{ count: number }>(
      `select count(*) from error_logs where created_at > now() - interval '1 minute'`,
    )
    if (recent.rows[0]!.count >= REPORTS_A_MINUTE) throw new Refusal('Too many error reports.')
    // Measured as JSON text, because the record itself has no limit. Text cut in the middle would
    // no longer parse, so the first 20,000 characters are wrapped as a string under `cut`, which
    // is valid JSON again.
    const context = JSON.stringify(input.context ?? {})
    await sql.query(
      `insert into error_logs (error_type, error_message, stack_trace, context, severity, user_email)
       values ($1, $2, $3, $4, $5, $6)`,
      [
        input.error_type,
        input.error_message,
        input.stack_trace ?? null,
        context.length > CONTEXT_CHARACTERS
          ? JSON.stringify({ cut: context.slice(0, CONTEXT_CHARACTERS) })
          : context,
        input.severity,
        input.user_email ?? null,
      ],
    )
    return { ok: true }
  },
})
