import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { readAllPages } from '@/core/readPages'

export interface Member {
  id: string
  /** Made up for whoever has no mailbox: see `hasMailbox`. */
  email: string | null
  full_name: string | null
  phone: string | null
  created_at: string
  email_confirmed: boolean
  /** Null also for people whose code isn't the reader's to see. */
  waiter_code: string | null
  avatar_url: string | null
  /** Null for operators. */
  customer_id: string | null
  role: string | null
}

export const hasMailbox = ({ email }: Pick<Member, 'email'>): boolean =>
  Boolean(email) && !email!.endsWith('.internal')

const MEMBER =
  'id, email, full_name, phone, created_at, email_confirmed, waiter_code, avatar_url, customer_id, user_roles (role)'

/**
 * Who works in the company or, with a branch, there, by name; without a company everybody whom the operator serves. Whoever
 * was dismissed works nowhere.
 */
export async function readMembers({ tenantId, branchId }: PartialPlace): Promise<Member[]> {
  const profiles = tenantId
    ? (
        await readAllPages((from, to) => {
          const assigned = backendClient
            .from('user_assignments')
            .select(`profiles!inner (${MEMBER})`)
            .eq('customer_id', tenantId)
            .order('id')
            .range(from, to)
          return branchId ? assigned.or(`branch_id.is.null,branch_id.eq.${branchId}`) : assigned
        })
      ).map((assignment) => assignment.profiles)
    : await readAllPages((from, to) =>
        backendClient.from('profiles').select(MEMBER).not('email', 'is', null).order('id').range(from, to),
      )
  const members = new Map(
    profiles.map(({ user_roles, ...person }): [string, Member] => [
      person.id,
      { ...person, role: user_roles?.role ?? null },
    ]),
  )
  return [...members.values()]
    .filter(({ role }) => !tenantId || role !== 'global_admin')
    .sort((a, b) => (a.full_name ?? '').localeCompare(b.full_name ?? ''))
}

export const membersOf = ({ tenantId, branchId }: PartialPlace) => ({
  queryKey: ['profiles', 'members', tenantId ?? null, branchId ?? null],
  queryFn: () => readMembers({ tenantId, branchId }),
})

/** A company's own sets of rights. */
export const templatesOf = (tenantId: string) => ({
  queryKey: ['permission_templates', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('permission_templates')
        .select('id, name, description, permissions')
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export const nameOf = ({ full_name, email }: Pick<Member, 'full_name' | 'email'>): string =>
  full_name || email || 'Unnamed'
