import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import type { ServedRows, WantedPage } from '@/ui/dataTable/servedRows'
import type {
  DirectoryUser,
  Orphan,
  Orphans,
  UserAuditEntry,
  UserPage,
} from '../../../backend/functions/people/directory'

export type { DirectoryUser, Orphan, UserAuditEntry }

/** All that the page shows comes from one function, and each act may change any of it. */
export const DIRECTORY = 'manage-user'

type Request = Parameters<typeof callServerFunction<'manage-user'>>[1]

/** Reads answer more than the sentence that acts do. */
async function read<Reply>(request: Request): Promise<Reply> {
  const reply: object = await callServerFunction('manage-user', request)
  return reply as Reply
}

export const allUsers: ServedRows<DirectoryUser> = {
  queryKey: [DIRECTORY, 'get_all_users'],
  read: (wanted: WantedPage) => read<UserPage>({ action: 'get_all_users', ...wanted }),
}

export const userCounts = {
  queryKey: [DIRECTORY, 'counts'],
  queryFn: async () => (await read<UserPage>({ action: 'get_all_users', limit: 1 })).counts,
}

export const orphans = {
  queryKey: [DIRECTORY, 'detect_orphans'],
  queryFn: () => read<Orphans>({ action: 'detect_orphans' }),
}

export const auditLogOf = (userId: string | null): ServedRows<UserAuditEntry> => ({
  queryKey: [DIRECTORY, 'get_audit_log', userId],
  read: (wanted) =>
    read<{ rows: UserAuditEntry[]; total: number }>({ action: 'get_audit_log', userId, ...wanted }),
})

export const activeClients = {
  queryKey: ['customers', 'to move to'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('customers')
        .select('id, name')
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
}

export const activeBranchesOf = (clientId: string) => ({
  queryKey: ['branches', 'to move to', clientId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('branches')
        .select('id, name, code')
        .eq('customer_id', clientId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export const titleOf = ({ full_name, email }: Pick<DirectoryUser, 'full_name' | 'email'>): string =>
  full_name || email || 'Unnamed'

/** "Thandi Dube (thandi@...)", for a question about her. */
export const namedOf = (user: DirectoryUser): string =>
  user.full_name && user.email ? `${user.full_name} (${user.email})` : titleOf(user)

export const placeText = ({ company, branch }: DirectoryUser['places'][number]): string =>
  branch ? `${company}, ${branch}` : company
