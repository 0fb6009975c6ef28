/*
 * Holds the queries of the user directory and the ways of naming a person or a place. Each query
 * calls the `manage-user` function with its own action, and each key begins with `DIRECTORY`, so
 * that one refresh reaches them all. The types are taken from the function's reply, so they follow
 * when it changes.
 */
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import type { ServedRows } from '@/ui/dataTable/servedRows'

type Reply = FunctionReply<'manage-user'>
/**
 * The reply carries its lists as optional fields, so undefined is stripped before the type of one
 * element is taken.
 */
export type DirectoryUser = NonNullable<Reply['users']>[number]
export type Orphan = NonNullable<Reply['auth_orphans']>[number]
export type UserAuditEntry = NonNullable<Reply['logs']>[number]

/** All that the page shows comes from one function, and each act may change any of it. */
export const DIRECTORY = 'manage-user'

export const allUsers: ServedRows<DirectoryUser> = {
  queryKey: [DIRECTORY, 'get_all_users'],
  // `wanted` comes from the table and is passed on to the server. A reply without users gives an
  // empty list and a total of 0.
  async read(wanted) {
    const { users = [], total = 0 } = await callServerFunction('manage-user', {
      action: 'get_all_users',
      ...wanted,
    })
    return { rows: users, total }
  },
}

export const userCounts = {
  queryKey: [DIRECTORY, 'counts'],
  async queryFn() {
    // The counts arrive with the list of users, so a single row is asked for to keep the reply
    // small.
    const { counts } = await callServerFunction('manage-user', { action: 'get_all_users', limit: 1 })
    return counts!
  },
}

export const orphans = {
  queryKey: [DIRECTORY, 'detect_orphans'],
  async queryFn() {
    const { auth_orphans = [], profile_orphans = [] } = await callServerFunction('manage-user', {
      action: 'detect_orphans',
    })
    return { accounts: auth_orphans, profiles: profile_orphans }
  },
}

/**
 * The person is part of the key, so one user's history is not shown from the cache as another's.
 */
export const auditLogOf = (userId: string | null): ServedRows<UserAuditEntry> => ({
  queryKey: [DIRECTORY, 'get_audit_log', userId],
  async read(wanted) {
    const { logs = [], total = 0 } = await callServerFunction('manage-user', {
      action: 'get_audit_log',
      userId,
      ...wanted,
    })
    return { rows: logs, total }
  },
})

/**
 * Uses `||`, so an empty name falls through to the address as a missing one does.
 */
export const titleOf = ({ full_name, email }: Pick<DirectoryUser, 'full_name' | 'email'>): string =>
  full_name || email || 'Unnamed'

/** "Thandi Dube (thandi@...)", for a question about her. */
export const namedOf = (user: DirectoryUser): string =>
  user.full_name && user.email ? `${user.full_name} (${user.email})` : titleOf(user)

/**
 * Gives "Acme, North" for a branch and plain "Acme" for a place at company level.
 */
export const placeText = ({ company, branch }: DirectoryUser['places'][number]): string =>
  branch ? `${company}, ${branch}` : company

/** The same with what each is. */
export const namedPlace = ({ company, branch }: DirectoryUser['places'][number]): string =>
  branch ? `Customer: ${company}, Branch: ${branch}` : `Customer: ${company}`
