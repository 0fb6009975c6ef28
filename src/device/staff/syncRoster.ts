import { backendClient } from '@/core/backendClient'
import { readAllPages, readByIds } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { isNoConnection } from '../queue/uploadErrors'
import { getTerminalAuth, noteTerminalProxyError } from '../terminalAuth'
import { isKiosk } from '../terminalSession'
import { OFFLINE_MANAGER_PERMISSIONS } from './managerRights'
import {
  hasOfflineWaiterRoster,
  type OfflineWaiter,
  type RosterPerson,
  readOfflineRoster,
  type StaffWithCode,
  writeOfflineRoster,
} from './offlineRoster'

/** The roster as the backend gives it to this terminal; null when the device isn't one of the branch. */
export async function fetchTrustedTerminalRoster(
  branchId: string,
  tenantId?: string | null,
): Promise<RosterPerson[] | null> {
  const terminalAuth = getTerminalAuth({ branchId })
  if (!terminalAuth) return null
  const identity = { ...terminalAuth, customerId: tenantId || terminalAuth.customerId }
  try {
    const fallback = 'Offline roster sync failed'
    const reply = await callServerFunction('terminal-offline-roster', identity, {
      fallback,
      mustConfirm: true,
    })
    return reply.waiters ?? []
  } catch (error) {
    noteTerminalProxyError(error)
    throw error
  }
}

type Hear = (userIds: ReadonlySet<string>) => void

const leaving = new Set<Hear>()

/** Calls back with the people whom the backend no longer names as staff of the branch. Returns how to stop that. */
export function onStaffLeft(hear: Hear): () => void {
  leaving.add(hear)
  return () => void leaving.delete(hear)
}

async function tellWhoLeft(branchId: string, people: RosterPerson[]): Promise<void> {
  const here = new Set(people.map(({ id }) => id))
  const { waiters } = await readOfflineRoster(branchId)
  const left = new Set(waiters.map(({ id }) => id).filter((id) => !here.has(id)))
  if (left.size) for (const hear of leaving) hear(left)
}

/**
 * Fetches the branch's people anew and returns their number. Whoever has left is gone afterwards. Throws when the
 * backend can't be asked; the device then keeps the people it knows.
 */
export async function syncOfflineWaiterRoster(
  branchId: string | null | undefined,
  tenantId?: string | null,
): Promise<number> {
  // Whoever takes a kiosk apart could try all codes on the list at home.
  if (!branchId || isKiosk()) return 0
  const people = await fetchRoster(branchId, tenantId)
  await writeOfflineRoster(branchId, people)
  return people.length
}

async function fetchRoster(branchId: string, tenantId?: string | null): Promise<RosterPerson[]> {
  let refusal: unknown
  try {
    const people = await fetchTrustedTerminalRoster(branchId, tenantId)
    // What a user sees is no measure: it lacks those who work for the whole company.
    if (people) {
      await tellWhoLeft(branchId, people)
      return people
    }
  } catch (error) {
    // A user sees only those who are assigned to the branch. In a hiccup the owner's PIN must not get lost.
    if (isNoConnection(error) && hasOfflineWaiterRoster(branchId)) throw error
    console.warn('[offlineWaiters] trusted terminal roster sync failed; falling back', error)
    refusal = error
  }
  return readAsUser(branchId, tenantId).catch((error) => {
    throw refusal ?? error
  })
}

/** For a till that runs under a back-office user on a device that was never registered. */
async function readAsUser(branchId: string, tenantId?: string | null): Promise<RosterPerson[]> {
  const { data } = await backendClient.auth.getSession()
  // Row rules answer a stranger with no rows, which would empty the roster.
  if (!data.session) throw new Error('Nobody is signed in, and this terminal is not registered')
  const assignments = await readAllPages((from, to) =>
    backendClient
      .from('user_assignments')
      .select('id, profiles (id, full_name, waiter_code, phone, phone_mfa_verified_at)')
      .eq('branch_id', branchId)
      .is('profiles.blocked_at', null)
      .order('id')
      .range(from, to),
  )
  const staff = new Map(
    assignments.flatMap(({ profiles }) => (profiles ? [[profiles.id, profiles] as const] : [])),
  )
  const rights = await readRights([...staff.keys()], branchId, tenantId)
  const { waiters } = await readOfflineRoster(branchId)
  const known = new Map(waiters.map((waiter) => [waiter.id, waiter]))
  return [...staff.values()].flatMap(({ waiter_code, ...person }): RosterPerson[] => {
    if (waiter_code) return [{ ...person, waiter_code, ...rights(person.id) }]
    // Only managers see the codes of others. Who isn't one must not lock his colleagues out.
    const before: OfflineWaiter | undefined = known.get(person.id)
    return before ? [before] : []
  })
}

type Rights = Pick<StaffWithCode, 'roles' | 'manager_permissions'>

async function readRights(
  ids: string[],
  branchId: string,
  tenantId?: string | null,
): Promise<(userId: string) => Rights> {
  try {
    const [roles, grants] = await Promise.all([
      readByIds(ids, (chunk, from, to) =>
        backendClient
          .from('user_roles')
          .select('user_id, role')
          .in('user_id', chunk)
          .order('id')
          .range(from, to),
      ),
      readByIds(ids, (chunk, from, to) =>
        backendClient
          .from('user_permissions')
          .select('user_id, permission, customer_id, branch_id')
          .in('user_id', chunk)
          .in('permission', OFFLINE_MANAGER_PERMISSIONS)
          .or(`branch_id.is.null,branch_id.eq.${branchId}`)
          .order('id')
          .range(from, to),
      ),
    ])
    const holdsHere = (grant: (typeof grants)[number]) =>
      (!grant.customer_id || !tenantId || grant.customer_id === tenantId) &&
      (!grant.branch_id || grant.branch_id === branchId)
    const ofUser = <Row extends { user_id: string | null }>(rows: Row[], userId: string) =>
      rows.filter((row) => row.user_id === userId)
    return (userId) => ({
      roles: ofUser(roles, userId).map(({ role }) => role),
      manager_permissions: [
        ...new Set(ofUser(grants.filter(holdsHere), userId).map(({ permission }) => permission)),
      ],
    })
  } catch (error) {
    console.warn('[offlineWaiters] role/perm cache failed', error)
    return () => ({ roles: [], manager_permissions: [] })
  }
}
