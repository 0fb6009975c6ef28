import type { Sql } from '../db/database'
import { GUN_SHOP, PADSTAL, RESTAURANT, type SeededBranch, SHOP } from './company'
import { DEMO_PASSWORD } from './password'
import { idOf, insertRows } from './rows'

function terminal({ id, code, name }: SeededBranch, number: number, kind = 'pos') {
  const terminalCode = `${code}-T${number}`
  return {
    id: idOf('terminal', terminalCode),
    branchId: id,
    branch: name,
    code: terminalCode,
    username: terminalCode.toLowerCase(),
    password: DEMO_PASSWORD,
    kind,
  }
}

/** What `npm start` prints for whoever wants to open a till. */
export const SEEDED_TERMINALS = [
  terminal(RESTAURANT, 1),
  terminal(RESTAURANT, 2),
  terminal(RESTAURANT, 3, 'kiosk'),
  terminal(SHOP, 1),
  terminal(SHOP, 2),
  terminal(SHOP, 3, 'lookup'),
  terminal(PADSTAL, 1),
  terminal(GUN_SHOP, 1),
]

export const terminalsOf = (branch: SeededBranch) =>
  SEEDED_TERMINALS.filter(({ branchId, kind }) => branchId === branch.id && kind === 'pos')

export async function seedTerminals(sql: Sql, passwordHash: string): Promise<void> {
  // Each branch came with a first terminal of its own.
  await sql.exec('delete from terminals')
  await insertRows(
    sql,
    'terminals',
    SEEDED_TERMINALS.map(({ id, branchId, code, username, kind }) => ({
      id,
      branch_id: branchId,
      terminal_code: code,
      username,
      // A price checker is a till by whose settings it only shows prices.
      kind: kind === 'lookup' ? 'pos' : kind,
      // Known, so that a customer display can be opened from the README.
      customer_display_code: `DISPLAY-${code}`,
    })),
  )
  await insertRows(
    sql,
    'terminal_settings',
    SEEDED_TERMINALS.filter(({ kind }) => kind === 'lookup').map(({ id }) => ({
      terminal_id: id,
      settings: { terminal_mode: { mode: 'lookup' } },
    })),
  )
  await insertRows(
    sql,
    'internal.terminal_credentials',
    SEEDED_TERMINALS.map(({ id }) => ({ terminal_id: id, password_hash: passwordHash })),
  )
}
