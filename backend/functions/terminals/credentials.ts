import { hashPassword } from '../../auth/passwords'
import type { Sql } from '../../db/database'
import type { Caller } from '../../identity'
import { type FunctionCall, Refusal } from '../runtime/define'

/** Somebody may have to type it from paper: no letter looks like a digit. 32 go into a byte without a rest. */
const ALPHABET = 'abcdefghijkmnpqrstuvwxyz23456789'

const randomLetters = (count: number) =>
  Array.from(crypto.getRandomValues(new Uint8Array(count)), (byte) => ALPHABET[byte % 32]).join('')

/** Three groups of four are 60 bits. */
export const newPassword = () => [4, 4, 4].map(randomLetters).join('-')

interface NamedTerminal {
  id: string
  terminal_code: string
  username: string | null
}

/** Branches of companies that don't know each other often have the same code, and a device says only its name. */
async function freeUsername(sql: Sql, terminalCode: string): Promise<string> {
  const slug = terminalCode.toLowerCase().replace(/[^a-z0-9]+/g, '-')
  const plain = slug.replace(/^-|-$/g, '').slice(-40)
  for (let name = plain.length < 3 ? `till-${plain}` : plain; ; name = `${plain}-${randomLetters(4)}`) {
    const { rows } = await sql.query('select from terminals where username = $1', [name])
    if (rows.length === 0) return name
  }
}

/** Names are given one after the other: two that are made at once would else get the same. */
export async function lockNames(sql: Sql): Promise<void> {
  await sql.query(`select pg_advisory_xact_lock(hashtext('names of terminals'))`)
}

/** The terminal's user name, which it gets now where it has none. */
export async function usernameOf(sql: Sql, { id, terminal_code, username }: NamedTerminal): Promise<string> {
  if (username) return username
  const name = await freeUsername(sql, terminal_code)
  await sql.query('update terminals set username = $2 where id = $1', [id, name])
  return name
}

/** Gives a terminal a new password, and a user name where it has none. This reply is the only place to read it. */
export async function giveCredentials(sql: Sql, terminal: NamedTerminal) {
  const password = newPassword()
  const username = await usernameOf(sql, terminal)
  await sql.query('delete from internal.device_credentials where terminal_id = $1', [terminal.id])
  await sql.query(
    `insert into internal.terminal_credentials (terminal_id, password_hash) values ($1, $2)
     on conflict (terminal_id) do update set password_hash = excluded.password_hash`,
    [terminal.id, await hashPassword(password)],
  )
  return { terminal_code: terminal.terminal_code, username, password }
}

const isServer = (caller: Caller) => caller.role === 'service_role'

/** A branch whose terminals the caller may set up. */
export async function administeredBranch({ sql, caller }: FunctionCall<unknown>, branchId: string) {
  const { rows } = await sql.query<{ code: string; is_active: boolean }>(
    `select code, is_active from branches
     where id = $1 and ($2 or id = any (access.branches('admin', '{manage_terminals}')))`,
    [branchId, isServer(caller)],
  )
  if (!rows[0]) throw new Refusal('You have no right to set up terminals at this branch.')
  return rows[0]
}

/** A terminal that the caller may set up, by its id or by its user name. */
export async function administeredTerminal(
  { sql, caller }: FunctionCall<unknown>,
  by: 'id' | 'username',
  value: string,
) {
  const { rows } = await sql.query<
    NamedTerminal & { branch: string; company_id: string; password_hash: string | null }
  >(
    `select t.id, t.terminal_code, t.username, b.name as branch, b.customer_id as company_id, c.password_hash
     from terminals t
     join branches b on b.id = t.branch_id
     left join internal.terminal_credentials c on c.terminal_id = t.id
     where t.${by} = $1 and ($2 or b.id = any (access.branches('admin', '{manage_terminals}')))`,
    [value, isServer(caller)],
  )
  if (!rows[0]) throw new Refusal('You have no right to set up this terminal.')
  return rows[0]
}
