import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { storedDemoMode } from '@/core/portal/portalScope'
import { readAllPages } from '@/core/readPages'
import { roleNow } from '@/core/session/roleNow'
import { withTimeout } from '@/shared/withTimeout'
import { mergeCachedUserRecord, readCachedUserRecord } from './usersCache'

/** These may do everything in their own companies. */
const ADMIN_ROLES = ['super_admin', 'global_admin', 'customer_admin']

/** On a line that leads nowhere a request hangs for minutes, and a till can't wait that long to know its keys. */
const ANSWER_LIMIT_MS = 6000

/** Once a screen stands, a slow line may take its time: asked anew every few seconds, it would never answer. */
export const LATER_LIMIT_MS = 60_000

export interface PermissionAnswer {
  granted: Record<string, boolean>
  /** False: the backend could not be asked, and this is what the device remembers. */
  confirmed: boolean
}

export const isAdmin = (roles: readonly string[]): boolean => roles.some((role) => ADMIN_ROLES.includes(role))

/** A grant without a company or a branch holds in all of them. */
export function holdsAt(
  grant: { customer_id: string | null; branch_id: string | null },
  { tenantId, branchId }: PartialPlace,
): boolean {
  return (
    (!tenantId || !grant.customer_id || grant.customer_id === tenantId) &&
    (!branchId || !grant.branch_id || grant.branch_id === branchId)
  )
}

/**
 * The grants that count at a branch, for a query: a manager of 25 branches has thousands at the others. Without a branch
 * all of them count.
 */
export const grantsFor = ({ branchId }: PartialPlace): string =>
  branchId ? `branch_id.is.null,branch_id.eq.${branchId}` : 'id.not.is.null'

/** Whether somebody holds one permission, by the backend's own rules. Never fails. */
export function checkPermission(
  userId: string,
  key: string,
  scope: PartialPlace,
  limitMs?: number,
): Promise<PermissionAnswer> {
  return answerOrRemember(userId, [key], limitMs, async () => {
    const roles = await readRoles(userId)
    if (isAdmin(roles)) {
      remember(userId, scope, { roles, is_admin: true })
      return () => true
    }
    const { data: granted, error } = await backendClient.rpc('has_permission', {
      _user_id: userId,
      _permission: key,
      ...(scope.tenantId && { _customer_id: scope.tenantId }),
      ...(scope.branchId && { _branch_id: scope.branchId }),
    })
    if (error) throw error
    remember(userId, scope, { roles, permissions: granted ? [key] : [], is_admin: false })
    return () => granted
  })
}

/** Answers a whole list with two reads. Never fails. */
export function checkPermissions(
  userId: string,
  keys: readonly string[],
  scope: PartialPlace,
  limitMs?: number,
): Promise<PermissionAnswer> {
  return answerOrRemember(userId, keys, limitMs, async () => {
    // Asked together with the role: on a slow line the menu would come a third of a second later.
    const held = readHeld(userId, scope)
    held.catch(() => {})
    const roles = await readRoles(userId)
    if (isAdmin(roles)) {
      remember(userId, scope, { roles, is_admin: true })
      return () => true
    }
    const permissions = await held
    remember(userId, scope, { roles, permissions, is_admin: false }, true)
    return (key) => permissions.includes(key)
  })
}

/** What somebody was granted for a place. */
async function readHeld(userId: string, scope: PartialPlace): Promise<string[]> {
  const place = (await isTraining(scope)) ? {} : scope
  const grants = await readAllPages((from, to) =>
    backendClient
      .from('user_permissions')
      .select('permission, customer_id, branch_id')
      .eq('user_id', userId)
      .or(grantsFor(place))
      .order('id')
      .range(from, to),
  )
  return grants.filter((grant) => holdsAt(grant, place)).map(({ permission }) => permission)
}

/** There everybody may do what he may do at home, whatever the branch. */
async function isTraining({ tenantId }: PartialPlace): Promise<boolean> {
  if (!storedDemoMode() || !tenantId) return false
  const { data } = await backendClient
    .from('customers')
    .select('is_demo')
    .eq('id', tenantId)
    .maybeSingle()
    .throwOnError()
  return data?.is_demo === true
}

async function answerOrRemember(
  userId: string,
  keys: readonly string[],
  limitMs = ANSWER_LIMIT_MS,
  ask: () => Promise<(key: string) => boolean>,
): Promise<PermissionAnswer> {
  const answer = (isGranted: (key: string) => boolean, confirmed: boolean) => ({
    granted: Object.fromEntries(keys.map((key) => [key, isGranted(key)])),
    confirmed,
  })
  try {
    return answer(await withTimeout(ask(), limitMs, 'asking for permissions'), true)
  } catch {
    const user = await readCachedUserRecord(userId)
    return answer((key) => user !== null && (user.is_admin || user.permissions.includes(key)), false)
  }
}

async function readRoles(userId: string): Promise<string[]> {
  const role = await roleNow(userId)
  // Everybody has a role. With a session that could not be renewed the client asks as a stranger, who sees nobody's.
  if (!role) throw new Error('The backend does not know who is asking')
  return [role]
}

/** Beside the answer: a screen must not wait for the device's database. */
function remember(
  userId: string,
  { tenantId, branchId }: PartialPlace,
  patch: Parameters<typeof mergeCachedUserRecord>[3],
  all?: boolean,
): void {
  void mergeCachedUserRecord(userId, tenantId, branchId, patch, all)
}
