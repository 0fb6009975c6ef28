import type { AddressedPlace } from '@/core/portal/addressedPlace'
import { branchScope, type PortalScope, storedDemoMode, tenantScope } from '@/core/portal/portalScope'
import { readRights, worksAt } from '../permissions/rightsWatch'

const ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** Null for a place that isn't there, or where the user doesn't work. */
export async function readPlace(userId: string, place: AddressedPlace): Promise<PortalScope | null> {
  const { tenantId, branchId } = place
  if (!ID.test(tenantId) || (branchId && !ID.test(branchId))) return null
  const [rights, scope] = await Promise.all([readRights(userId), scopeOf(place)])
  if (!rights) throw new Error('Nobody is signed in')
  if (!worksAt(rights, { type: 'customer', ...place })) return null
  return scope?.tenantId === tenantId ? scope : null
}

const scopeOf = ({ tenantId, branchId }: AddressedPlace) =>
  branchId ? branchScope(branchId) : tenantScope(tenantId)

/** False also for a place that was taken away from the user: there he learns of it by his rights. */
export async function isPlaceDeleted(userId: string, place: AddressedPlace): Promise<boolean> {
  if (await scopeOf(place)) return false
  // Somebody has begun the demonstration anew, or deleted it.
  if (storedDemoMode()) return true
  const rights = await readRights(userId)
  return rights !== null && worksAt(rights, { type: 'customer', ...place })
}
