/*
 * Stores error reports from any caller as one open row per cause and day, and counts repeats on
 * that row. A report is cut to length, reduced to its cause and held against the hourly limit
 * before anything is written. The insert itself then decides between a new row and a repeat.
 */
import { z } from 'zod'
import { wellFormed } from '../../../src/shared/wellFormed'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
import { causeOf } from './cause'
import { reporterOf } from './reporter'

/**
 * Anyone may report, so a page gone wild must not fill the table: a shop's devices share an address, and one of them alone
 * can send 20 a minute. Repeats make no rows and are always counted.
 */
const NEW_CAUSES_AN_HOUR = 200
const CONTEXT_CHARACTERS = 20_000

/**
 * Shortens instead of refusing. The slice may split an emoji into halves, so wellFormed has to
 * come after it.
 */
const cut = (length: number) => z.string().transform((text) => wellFormed(text.slice(0, length)))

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
  async run({ sql, input, caller, address }) {
    const cause = causeOf({
      ...input,
      address: input.context?.failed_url,
      status: input.context?.status,
    })
    await mustBeKnownOrFew(sql, cause, address)
    const reporter = await reporterOf(sql, caller)
    // The user_email column takes only the address of a profile; a claimed one is kept apart in
    // the context.
    const claimed = !reporter && input.user_email ? { said_user_email: input.user_email } : {}
    // Measured as JSON text. Cut JSON would no longer parse, so a longer one is stored as a string
    // under "cut".
    const context = JSON.stringify({ ...input.context, ...claimed })
    // A repeat leaves message, stack and context as first reported. Severity only rises: critical
    // (4) replaces high (3), low (1) doesn't. Once tenant_id is null it stays null, since null
    // equals nothing.
    await sql.query(
      `insert into error_logs as known
         (error_type, error_message, stack_trace, context, severity, user_email, tenant_id, ip_address, cause)
       values ($1, $2, $3, $4, $5, $6, $7, $8, md5($9))
       on conflict (cause, internal.day_of(created_at)) where not is_resolved do update set
         occurrences = known.occurrences + 1,
         timestamp = now(),
         severity = case
           when array_position($10::text[], excluded.severity) > array_position($10, known.severity) then excluded.severity
           else known.severity end,
         user_email = coalesce(known.user_email, excluded.user_email),
         -- What several companies meet is no single one's.
         tenant_id = case when known.tenant_id = excluded.tenant_id then known.tenant_id end`,
      [
        input.error_type,
        input.error_message,
        input.stack_trace ?? null,
        context.length > CONTEXT_CHARACTERS
          ? JSON.stringify({ cut: wellFormed(context.slice(0, CONTEXT_CHARACTERS)) })
          : context,
        input.severity,
        reporter?.email ?? null,
        reporter?.customer_id ?? null,
        address,
        cause,
        ['low', 'medium', 'high', 'critical'],
      ],
    )
    return { ok: true }
  },
})

async function mustBeKnownOrFew(sql: Sql, cause: string, address: string): Promise<void> {
  // "known" must match the conflict clause of the insert, or repeats could be refused as new
  // causes. "fresh" counts rows, not occurrences.
  const { rows } = await sql.query<{ known: boolean; fresh: number }>(
    `select
       exists (select from error_logs
         where cause = md5($1) and internal.day_of(created_at) = internal.day_of(now()) and not is_resolved) as known,
       (select count(*)::integer from error_logs
         where ip_address = $2 and created_at > now() - interval '1 hour') as fresh`,
    [cause, address],
  )
  const { known, fresh } = rows[0]!
  // With 199 rows in the past hour a new cause still gets in, with 200 it doesn't.
  if (!known && fresh >= NEW_CAUSES_AN_HOUR) throw new Refusal('Too many error reports.')
}
