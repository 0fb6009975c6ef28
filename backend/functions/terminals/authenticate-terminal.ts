import { z } from 'zod'
import { passwordMatches } from '../../auth/passwords'
import { countFailure, forgive, type SignInLimits, secondsToWait, signInLimits } from '../../auth/throttle'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import type { TerminalKind } from '../runtime/terminals'

interface KnownTerminal {
  id: string
  terminal_code: string
  branch_id: string
  customer_id: string
  kind: TerminalKind
  is_active: boolean
  password_hash: string | null
  /** Of the password that this device alone has. */
  device_hash: string | null
}

const signIn = z.object({
  username: z.string().min(1).max(200),
  password: z.string().min(1).max(200),
  device_id: z.string().min(1).max(200),
})

/**
 * Signs a terminal in with its own credentials and trusts the device that it runs on. Refusals have a `code`,
 * because a device has to forget what it knows of a terminal that was blocked, and not after a typing error.
 */
export default serverFunction({
  access: 'anyone',
  input: signIn,
  async run(call) {
    const { sql, input } = call
    const { password_hash: _, device_hash: __, is_active, ...terminal } = await identify(call)
    if (!is_active) {
      // The device keeps this text until somebody signs in on it, so it holds on the day after too.
      const error =
        "This terminal was switched off. To use it again, a manager switches it on in the back office, signs in on this device and enters the terminal's password."
      throw new Refusal(error, { code: 'TERMINAL_BLOCKED' })
    }
    await refuseStranger(sql, terminal, input.device_id)
    await trust(call, terminal)
    await sql.query('update terminals set last_login_at = now(), last_activity = now() where id = $1', [
      terminal.id,
    ])
    return { success: true, terminal, device_id: input.device_id }
  },
})

/** Only who knows the password learns anything about the terminal. */
async function identify(call: FunctionCall<z.infer<typeof signIn>>): Promise<KnownTerminal> {
  const { sql, keep } = call
  const { username, password } = call.input
  const { byName, byAddress } = await limitsOf(call)
  // One guess after the other: many sent at once would else all find that none has failed yet.
  await sql.query('select pg_advisory_xact_lock(hashtext($1))', [byName[0]!.key])
  const seconds = await secondsToWait(sql, [...byName, ...byAddress])
  if (seconds > 0) {
    const wait = seconds === 1 ? '1 second' : `${seconds} seconds`
    throw new Refusal(`Too many wrong passwords. Please try again in ${wait}.`, { code: 'TOO_MANY_ATTEMPTS' })
  }
  const { rows } = await sql.query<KnownTerminal>(
    `select t.id, t.terminal_code, t.branch_id, b.customer_id, internal.terminal_kind(t) as kind, t.is_active,
       c.password_hash, d.password_hash as device_hash
     from terminals t
     join branches b on b.id = t.branch_id
     left join internal.terminal_credentials c on c.terminal_id = t.id
     left join internal.device_credentials d on d.terminal_id = t.id and d.device_id = $2
     where t.username = $1`,
    [username, call.input.device_id],
  )
  const terminal = rows[0]
  const isDevices = Boolean(terminal?.device_hash) && (await passwordMatches(password, terminal!.device_hash))
  const isRight = isDevices || (await passwordMatches(password, terminal?.password_hash ?? null))
  if (!terminal || !isRight) {
    await countFailure(sql, [...byName, ...byAddress])
    await keep()
    throw new Refusal('The terminal username or password is wrong.', { code: 'WRONG_CREDENTIALS' })
  }
  await forgive(sql, byName)
  return terminal
}

/** A till's own device counts by itself: nobody keeps it out by failing elsewhere, or in the shop's own network. */
async function limitsOf({
  sql,
  input: { username, device_id },
  address,
}: FunctionCall<z.infer<typeof signIn>>): Promise<SignInLimits> {
  const { rows } = await sql.query(
    `select from terminal_trusted_devices d join terminals t on t.id = d.terminal_id
     where t.username = $1 and d.device_id = $2 and d.revoked_at is null`,
    [username, device_id],
  )
  if (!rows.length) return signInLimits('terminal', username, address)
  return { byName: [{ key: `terminal on ${device_id} as ${username}`, freeFailures: 5 }], byAddress: [] }
}

/**
 * A terminal's password is known to its staff, who could open the till on a laptop at home. So a device becomes a till
 * in the presence of a manager, and so does one again that was reported lost.
 */
async function refuseStranger(sql: Sql, terminal: { id: string; branch_id: string }, deviceId: string) {
  const { rows } = await sql.query<{ isBlocked: boolean | null; isVouchedFor: boolean }>(
    `select
       (select revoked_at is not null from terminal_trusted_devices
        where terminal_id = $1 and device_id = $2) as "isBlocked",
       $3 = any (access.branches('manager')) as "isVouchedFor"`,
    [terminal.id, deviceId, terminal.branch_id],
  )
  const { isBlocked, isVouchedFor } = rows[0]!
  if (isBlocked === false || isVouchedFor) return
  if (isBlocked) {
    const error = 'This device was blocked. A manager must sign in on it before it can be a till again.'
    throw new Refusal(error, { code: 'DEVICE_REVOKED' })
  }
  const error = 'This device is new to the terminal. A manager of the branch must sign in on it first.'
  throw new Refusal(error, { code: 'DEVICE_UNKNOWN' })
}

async function trust(
  { sql, input, address, request }: FunctionCall<z.infer<typeof signIn>>,
  terminal: { id: string; branch_id: string },
): Promise<void> {
  await sql.query(
    `insert into terminal_trusted_devices as known (terminal_id, branch_id, device_id, user_agent, ip_last)
     values ($1, $2, $3, $4, $5)
     on conflict (terminal_id, device_id) do update set
       branch_id = excluded.branch_id, user_agent = excluded.user_agent, ip_last = excluded.ip_last,
       last_seen_at = now(), revoked_at = null, revoked_by = null, revoked_reason = null`,
    [terminal.id, terminal.branch_id, input.device_id, request.headers.get('user-agent'), address],
  )
}
