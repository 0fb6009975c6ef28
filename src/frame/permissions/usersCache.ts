import { offlineStorage, STORES } from '@/core/offline/offlineStorage'

/** What the device remembers of a person, for the time without a connection. */
export interface CachedUser {
  user_id: string
  /** Where the last check or download was made. What is remembered holds everywhere. */
  customer_id: string | null
  branch_id: string | null
  email: string | null
  full_name: string | null
  roles: string[]
  permissions: string[]
  is_admin: boolean
  cached_at: string
}

/** A screen asks for several permissions at once, and each answer changes the same record. */
let lastTurn: Promise<unknown> = Promise.resolve()

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = lastTurn.then(work)
  lastTurn = result.catch(() => {})
  return result
}

const read = (userId: string) => offlineStorage.get<CachedUser>(STORES.USERS_CACHE, userId)

export async function readCachedUserRecord(userId: string): Promise<CachedUser | null> {
  try {
    return (await inTurn(() => read(userId))) ?? null
  } catch {
    return null
  }
}

/**
 * Adds to what is known of a person. Permissions are added too, unless these are `all` that he has: else one that was
 * taken away would be back as soon as the line breaks.
 */
export async function mergeCachedUserRecord(
  userId: string,
  tenantId: string | null | undefined,
  branchId: string | null | undefined,
  patch: Partial<Pick<CachedUser, 'roles' | 'permissions' | 'is_admin'>>,
  all = false,
): Promise<void> {
  const merge = async () => {
    const known = await read(userId)
    const merged: CachedUser = {
      user_id: userId,
      email: null,
      full_name: null,
      roles: [],
      is_admin: false,
      ...known,
      ...patch,
      permissions: [...new Set([...((!all && known?.permissions) || []), ...(patch.permissions ?? [])])],
      customer_id: tenantId || (known?.customer_id ?? null),
      branch_id: branchId || (known?.branch_id ?? null),
      cached_at: new Date().toISOString(),
    }
    await offlineStorage.set(STORES.USERS_CACHE, merged)
  }
  // The answer that was to be remembered stands without it.
  await inTurn(merge).catch(() => {})
}

export const forgetCachedUser = (userId: string): Promise<void> =>
  inTurn(() => offlineStorage.delete(STORES.USERS_CACHE, userId))

export const replaceCachedUsers = (users: CachedUser[]): Promise<void> =>
  inTurn(() => offlineStorage.bulkSet(STORES.USERS_CACHE, users))
