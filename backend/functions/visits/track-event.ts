import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { browserOf, deviceOf, placeOf, systemOf } from './visitor'

/**
 * Anyone may report, so nobody may fill the table. A day of 100,000 page views has 70 a minute, each with up to two reports
 * of how long it lasted, and ten times as many in its busiest minutes.
 */
const EVENTS_A_MINUTE = 2_500
/** What the column holds: a tab may stay open for longer than these 24 days. */
const LONGEST_MS = 2 ** 31 - 1

const text = (length: number) =>
  z
    .string()
    .transform((given) => given.slice(0, length))
    .nullish()

const TOLD = {
  visitor_id: text(100),
  session_id: text(100),
  path: text(2_000),
  full_url: text(2_000),
  referrer: text(2_000),
  language: text(50),
  screen: text(50),
  utm_source: text(200),
  utm_medium: text(200),
  utm_campaign: text(200),
  utm_content: text(200),
  utm_term: text(200),
  fbclid: text(500),
  gclid: text(500),
}

/** Records what a visitor has looked at, and for how long. */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    event_name: z.string().check(z.minLength(1), z.maxLength(50)),
    duration_ms: z
      .number()
      .nonnegative()
      .transform((length) => Math.min(Math.round(length), LONGEST_MS))
      .nullish(),
    ...TOLD,
  }),
  async run({ sql, input, request }) {
    // Counted from the newest backwards: the database would else look through all events that there are.
    const { rows } = await sql.query<{ isRecent: boolean }>(
      `select created_at > now() - interval '1 minute' as "isRecent" from analytics_events
       order by created_at desc offset $1 limit 1`,
      [EVENTS_A_MINUTE - 1],
    )
    if (rows[0]?.isRecent) throw new Refusal('Too many events.')
    const agent = request.headers.get('user-agent') ?? ''
    const row = {
      ...input,
      referrer_host: referrerHost(input.referrer, input.full_url),
      device_type: deviceOf(agent),
      browser: browserOf(agent),
      os: systemOf(agent),
      ...placeOf(request.headers),
    }
    const columns = Object.keys(row)
    await sql.query(
      `insert into analytics_events (${columns}) values (${columns.map((_, at) => `$${at + 1}`)})`,
      Object.values(row).map((value) => value ?? null),
    )
    return { ok: true }
  },
})

const hostOf = (address?: string | null) => (address && URL.canParse(address) ? new URL(address).host : null)

/** The site itself sends nobody: a reload would else make it the source of all its visits. */
function referrerHost(referrer?: string | null, page?: string | null): string | null {
  const host = hostOf(referrer)
  return host === hostOf(page) ? null : host
}
