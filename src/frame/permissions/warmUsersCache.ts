import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { readAllPages, readByIds } from '@/core/readPages'
import { grantsFor, holdsAt, isAdmin } from './permissions'
import { type CachedUser, replaceCachedUsers } from './usersCache'

/**
 * Stores everybody who works for a company, and what they may do, for the time without a connection. Gives their
 * number. Throws when any read fails: half an answer would take away rights that people have.
 */
export async function warmUsersCache({ tenantId, branchId }: PartialPlace): Promise<number> {
  if (!tenantId) return 0
  const assignments = await readAllPages((from, to) =>
    backendClient
      .from('user_assignments')
      .select('user_id')
      .eq('customer_id', tenantId)
      .order('id')
      .range(from, to),
  )
  const ids = [...new Set(assignments.map(({ user_id }) => user_id))]
  if (ids.length === 0) return 0
  const [profiles, roles, grants] = await Promise.all([
    readProfiles(ids),
    readRoles(ids),
    readGrants(ids, { branchId }),
  ])

  const cached_at = new Date().toISOString()
  const users = ids.map((id): CachedUser => {
    const profile = profiles.find((person) => person.id === id)
    const ownRoles = roles.filter(({ user_id }) => user_id === id).map(({ role }) => role)
    const own = grants.filter((grant) => grant.user_id === id && holdsAt(grant, { tenantId, branchId }))
    return {
      user_id: id,
      customer_id: tenantId,
      branch_id: branchId || null,
      email: profile?.email ?? null,
      full_name: profile?.full_name ?? null,
      roles: ownRoles,
      permissions: [...new Set(own.map(({ permission }) => permission))],
      is_admin: isAdmin(ownRoles),
      cached_at,
    }
  })
  await replaceCachedUsers(users)
  return users.length
}

const readProfiles = (userIds: string[]) =>
  readByIds(userIds, (ids, from, to) =>
    backendClient.from('profiles').select('id, email, full_name').in('id', ids).order('id').range(from, to),
  )

const readRoles = (userIds: string[]) =>
  readByIds(userIds, (ids, from, to) =>
    backendClient.from('user_roles').select('user_id, role').in('user_id', ids).order('id').range(from, to),
  )

const readGrants = (userIds: string[], place: PartialPlace) =>
  readByIds(userIds, (ids, from, to) =>
    backendClient
      .from('user_permissions')
      .select('user_id, permission, customer_id, branch_id')
      .in('user_id', ids)
      .or(grantsFor(place))
      .order('id')
      .range(from, to),
  )
