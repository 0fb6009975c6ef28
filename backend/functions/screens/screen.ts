import { z } from 'zod'
import { countFailure, type Guarded, secondsToWait } from '../../auth/throttle'
import { requireStation, stationLink } from '../kitchen/stationLink'
import { type FunctionCall, Refusal } from '../runtime/define'
import { placeOf, terminalAuth } from '../runtime/terminals'

/** How a screen without a user says which one it is. */
export const screenIdentity = z.object({
  /** Of a customer display. */
  pairingCode: z.string().max(100).nullish(),
  /** Of a terminal. Who runs one on a device that isn't registered names it, and his own rights count. */
  terminalAuth: terminalAuth.nullish(),
  branchId: z.uuid().nullish(),
  terminalId: z.uuid().nullish(),
  /** Of a kitchen's screen. */
  station: stationLink.nullish(),
})

type ScreenCall = FunctionCall<z.output<typeof screenIdentity>>

interface ShownTerminal {
  id: string
  terminal_code: string
  branch_id: string
  customer_id: string
}

/** What support calls a screen. Throws for who can't prove to be one. */
export async function deviceKeyOf(call: ScreenCall): Promise<string> {
  const { pairingCode, station } = call.input
  if (pairingCode) {
    await pairedTerminal(call, pairingCode)
    return `display:${pairingCode.trim().toUpperCase()}`
  }
  if (station) {
    await requireStation({ ...call, input: station })
    return `kds:${station.branchId}:${station.stationId}`
  }
  const { id, isKiosk } = await ownTerminal(call)
  return `${isKiosk ? 'kiosk' : 'pos'}:${id}`
}

/** The terminal whose customer display has this code. */
export async function pairedTerminal(
  { sql, address, keep }: Pick<ScreenCall, 'sql' | 'address' | 'keep'>,
  typed: string,
): Promise<ShownTerminal> {
  // A code has 40 bits, and each one that is found shows a shop's sales.
  const guesses: Guarded[] = [{ key: `customer display from ${address}`, freeFailures: 30 }]
  const seconds = await secondsToWait(sql, guesses)
  if (seconds > 0) {
    const error = `Too many wrong pairing codes. Please try again in ${seconds} seconds.`
    throw new Refusal(error, { code: 'TOO_MANY_ATTEMPTS' })
  }
  const code = typed.trim().toUpperCase()
  const { rows } = await sql.query<ShownTerminal>(
    `select t.id, t.terminal_code, t.branch_id, b.customer_id
     from terminals t join branches b on b.id = t.branch_id
     where t.customer_display_code = $1 and t.is_active`,
    [code],
  )
  if (rows[0]) return rows[0]
  // A display whose code was renewed goes on asking with the old one, and must not shut out the others of its shop.
  const { rows: isNewGuess } = await sql.query(
    `insert into internal.failed_attempts (key, failures, last_at) values ($1, 1, now())
     on conflict do nothing returning key`,
    [`customer display from ${address} as ${code}`],
  )
  if (isNewGuess.length > 0) await countFailure(sql, guesses)
  await keep()
  throw new Refusal(`Pairing code "${code}" not found.`, { code: 'NOT_PAIRED' })
}

export async function ownTerminal(call: ScreenCall) {
  const place = await placeOf(call, call.input, { openToKiosks: true })
  const { rows } = await call.sql.query<{ id: string; code: string }>(
    'select id, customer_display_code as code from terminals where id = $1 and branch_id = $2',
    [place.terminalId ?? call.input.terminalId ?? null, place.branchId],
  )
  if (!rows[0]) throw new Refusal('This terminal belongs to another branch.', { code: 'OTHER_BRANCH' })
  return { ...rows[0], isKiosk: place.isKiosk }
}
