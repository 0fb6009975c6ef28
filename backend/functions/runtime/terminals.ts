import { z } from 'zod'
import type { Place as AnyPlace } from '../../../src/core/place'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal } from './define'

/** How a terminal says who it is, whoever is signed in on it. */
export const terminalAuth = z.object({
  terminalId: z.uuid(),
  branchId: z.uuid().nullish(),
  customerId: z.uuid().nullish(),
  deviceId: z.string().min(1),
})

export interface Terminal {
  id: string
  branchId: string
  tenantId: string
  kind: TerminalKind
}

/** A till, or a device that customers use by themselves: to order, or to see what something costs. */
export type TerminalKind = 'pos' | 'kiosk' | 'lookup'

/** What a till may do, and a manager anywhere. Each function and action says for itself who else may do it. */
export interface Openness {
  /** Price checkers too: whatever stands in a public place has the rights of a kiosk. */
  openToKiosks?: boolean
  /** All staff of the branch may ask away from a till too, from their pages of the back office. */
  openToStaff?: boolean
}

/**
 * The terminal that a device really is. Its own word for the branch and the company counts for nothing but a
 * contradiction. The page stops asking in the terminal's name when it reads "not trusted", so these words stand
 * for nothing else.
 *
 * A kiosk stands where everybody can take it apart, so it is refused whatever isn't opened to it.
 */
export async function trustedTerminal(
  sql: Sql,
  auth: z.infer<typeof terminalAuth>,
  { openToKiosks = false }: Openness = {},
): Promise<Terminal> {
  const { rows } = await sql.query<Terminal>(
    `select t.id, t.branch_id as "branchId", b.customer_id as "tenantId", internal.terminal_kind(t) as kind
     from terminal_trusted_devices d
     join terminals t on t.id = d.terminal_id
     join branches b on b.id = t.branch_id
     where d.terminal_id = $1 and d.device_id = $2 and d.revoked_at is null and t.is_active`,
    [auth.terminalId, auth.deviceId],
  )
  const terminal = rows[0]
  const contradicts =
    (auth.branchId && auth.branchId !== terminal?.branchId) ||
    (auth.customerId && auth.customerId !== terminal?.tenantId)
  if (!terminal || contradicts) {
    throw new Refusal('This device is not trusted for the terminal.', {}, 403)
  }
  if (terminal.kind !== 'pos' && !openToKiosks) {
    throw new Refusal('A self-service kiosk may not do this.', { code: 'NOT_FOR_KIOSKS' })
  }
  return terminal
}

/**
 * The branch for which a request may act, and the terminal that sent it: none for a person who asks from elsewhere, such
 * as a manager's laptop.
 */
export interface Place extends AnyPlace {
  /** Whoever asks stands at a kiosk, and may only touch what is his own order. */
  isKiosk: boolean
}

interface PlaceRequest {
  branchId?: string | null
  terminalAuth?: z.infer<typeof terminalAuth> | null
}

/**
 * Who names a terminal must be it, whoever is signed in: a device that was blocked stays out. Cashiers work on tills,
 * which ask in their own name. So whoever asks without one must be a manager of the branch, at his desk or on a till
 * that he has launched; what a till does would else be done from any phone.
 */
export async function placeOf(
  { sql, caller }: Pick<FunctionCall<unknown>, 'sql' | 'caller'>,
  { branchId, terminalAuth: auth }: PlaceRequest,
  openness?: Openness,
): Promise<Place> {
  if (auth) {
    const terminal = await trustedTerminal(sql, auth, openness)
    if (branchId && branchId !== terminal.branchId) {
      throw new Refusal('This terminal belongs to another branch.', { code: 'OTHER_BRANCH' }, 403)
    }
    const { id: terminalId, tenantId, kind } = terminal
    return { branchId: terminal.branchId, tenantId, terminalId, isKiosk: kind !== 'pos' }
  }
  const { rows } = await sql.query<Place>(
    `select id as "branchId", customer_id as "tenantId", null as "terminalId", false as "isKiosk"
     from branches
     where id = $1 and ($2 or id = any (access.branches($3)))`,
    [branchId ?? null, caller.role === 'service_role', openness?.openToStaff ? 'member' : 'manager'],
  )
  if (rows[0]) return rows[0]
  if (caller.role === 'anon') throw new Refusal('Please sign in, or register this terminal.', {}, 401)
  const error = 'You have no rights at this branch for this. Use one of its tills, or ask a manager.'
  throw new Refusal(error, { code: 'OTHER_BRANCH' }, 403)
}
