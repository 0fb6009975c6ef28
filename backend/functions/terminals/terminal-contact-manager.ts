/*
 * Lets a terminal without a session call for help. The device is recognised by a registration that
 * still stands, together with the matching terminal code, branch and company. The handler then
 * counts the requests of the last hour, collects the administrators' numbers, sends the messages
 * and logs the request, and that log entry is what later requests are counted by.
 */
import { z } from 'zod'
import { isE164Phone, normalizePhoneE164 } from '../../../src/shared/phone'
import { Refusal, serverFunction } from '../runtime/define'

/** Each request sends a message to every administrator, and messages cost money. */
const REQUESTS_AN_HOUR = 3
/**
 * Written to the log and counted from it, so both queries must use the same value.
 */
const ACTION = 'contact_manager'

/** Asks the administrators of the company, by SMS, to help at a terminal that can't sign in. */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    device_id: z.string().min(1),
    customer_id: z.uuid(),
    branch_id: z.uuid(),
    terminal_code: z.string().min(1),
    note: z
      .string()
      .transform((note) => note.trim().slice(0, 80))
      .nullish(),
  }),
  async run({ sql, input, sendSms }) {
    // By the terminal's code and not its state: help is needed most where the terminal was switched off.
    const { rows: terminals } = await sql.query<{ id: string; branch: string }>(
      `select t.id, b.name as branch
       from terminal_trusted_devices d
       join terminals t on t.id = d.terminal_id
       join branches b on b.id = t.branch_id
       where d.device_id = $1 and d.revoked_at is null
         and t.terminal_code = $2 and b.id = $3 and b.customer_id = $4
       for update of t`,
      [input.device_id, input.terminal_code, input.branch_id, input.customer_id],
    )
    // The query locks the terminal's row, so within a transaction a second request for it waits
    // and then counts the first one's entry.
    const terminal = terminals[0]
    if (!terminal) throw new Refusal('This device is not registered for the terminal.')

    const { rows: recent } = await sql.query<{ count: number }>(
      `select count(*)::int from terminal_access_logs
       where terminal_id = $1 and action = $2 and created_at > now() - interval '1 hour'`,
      [terminal.id, ACTION],
    )
    // With 0, 1 or 2 entries in the last hour the request passes; with 3 it is refused.
    if (recent[0]!.count >= REQUESTS_AN_HOUR) {
      throw new Refusal(
        'Your manager was messaged several times already. Please call, or try again in an hour.',
      )
    }

    const { rows: people } = await sql.query<{ phone: string }>(
      `select distinct p.phone from profiles p
       join user_assignments a on a.user_id = p.id and a.customer_id = $1
       join user_roles r on r.user_id = p.id and r.role = 'customer_admin'
       where p.phone is not null and not access.is_blocked(p.id)`,
      [input.customer_id],
    )
    // The query's distinct compares numbers as they were typed. Only after normalising do two
    // spellings of one number fall together in the set.
    const phones = new Set(people.map(({ phone }) => normalizePhoneE164(phone)).filter(isE164Phone))
    if (phones.size === 0) throw new Refusal('No administrator of your company has a mobile number on file.')
    // A note of nothing but spaces was trimmed to an empty string and is left out here.
    const note = input.note ? ` They say: "${input.note}"` : ''
    const text = `Tillora: terminal ${input.terminal_code} at ${terminal.branch} needs help to sign in.${note}`
    for (const to of phones) await sendSms({ to, text })
    // One entry a request, however many people were messaged. It follows the sending, so a send
    // that throws leaves none.
    await sql.query('insert into terminal_access_logs (terminal_id, action) values ($1, $2)', [
      terminal.id,
      ACTION,
    ])
    return { success: true, notified: phones.size }
  },
})
