import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { readAllPages } from '@/core/readPages'
import { contains } from '@/ui/dataTable/backendRows'
import type { ServedRows } from '@/ui/dataTable/servedRows'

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

const withRole = <Person extends { user_roles: { role: string } | null }>({
  user_roles,
  ...person
}: Person) => ({ ...person, role: user_roles?.role ?? null })

/** Who works in the company or, with a branch, there, by name. */
export async function readMembers({ tenantId, branchId }: PartialPlace & { tenantId: string }) {
  const assignments = await readAllPages((from, to) => {
    const assigned = backendClient
      .from('user_assignments')
      .select(`profiles!inner (${MEMBER})`)
      .eq('customer_id', tenantId)
      .order('id')
      .range(from, to)
    return branchId ? assigned.or(`branch_id.is.null,branch_id.eq.${branchId}`) : assigned
  })
  const members = new Map(
    assignments.map(({ profiles }): [string, Member] => [profiles.id, withRole(profiles)]),
  )
  return [...members.values()]
    .filter(({ role }) => role !== 'global_admin')
    .sort((a, b) => (a.full_name ?? '').localeCompare(b.full_name ?? ''))
}

/** The operator looks at everybody, who are too many to be read for one of them. */
export const membersOf = ({ tenantId, branchId }: PartialPlace, wanted?: string | null) => ({
  queryKey: ['profiles', 'members', tenantId ?? wanted ?? null, branchId ?? null],
  async queryFn(): Promise<Member[]> {
    if (tenantId) return readMembers({ tenantId, branchId })
    if (!wanted) return []
    const { data } = await everyone().eq('id', wanted).throwOnError()
    return data.map(withRole)
  },
})

/** Whoever was dismissed has no address any more. */
const everyone = () =>
  backendClient.from('profiles').select(MEMBER, { count: 'exact' }).not('email', 'is', null)

/** Everybody whom the operator serves. */
export const everybody: ServedRows<Member> = {
  queryKey: ['profiles', 'everybody'],
  async read({ search, filters, sort, skip, limit }) {
    const valuesOf = (key: string) => filters.find((filter) => filter.key === key)?.values
    const roles = [valuesOf('role'), valuesOf('staff_role')].filter((role) => role !== undefined)
    const states = valuesOf('status')
    let found = everyone()
    if (roles.length > 0) {
      found = backendClient
        .from('profiles')
        .select(MEMBER.replace('user_roles', 'user_roles!inner') as typeof MEMBER, { count: 'exact' })
        .not('email', 'is', null)
      for (const wanted of roles) found = found.in('user_roles.role', wanted)
    }
    if (search) found = found.or(['full_name', 'email'].map((column) => contains(column, search)).join())
    if (states?.length === 1) found = found.eq('email_confirmed', states[0] === 'verified')
    const { data, count } = await found
      .order(sort.key === 'status' ? 'email_confirmed' : sort.key, { ascending: sort.direction === 'asc' })
      .order('id')
      .range(skip, skip + limit - 1)
      .throwOnError()
    return { rows: data.map(withRole), total: count ?? 0 }
  },
}

const everyoneCounted = () =>
  backendClient.from('profiles').select('id', { count: 'exact', head: true }).not('email', 'is', null)

async function counted(asked: { throwOnError: () => PromiseLike<{ count: number | null }> }) {
  return (await asked.throwOnError()).count ?? 0
}

/** Of all people only a page is read, so the backend counts them. */
export const countsOfAll = {
  queryKey: ['profiles', 'counts'],
  async queryFn() {
    const [all, verified, ...roles] = await Promise.all([
      counted(everyoneCounted()),
      counted(everyoneCounted().eq('email_confirmed', true)),
      ...(['global_admin', 'customer_admin', 'branch_manager'] as const).map((role) =>
        counted(
          backendClient
            .from('profiles')
            .select('id, user_roles!inner (role)', { count: 'exact', head: true })
            .not('email', 'is', null)
            .eq('user_roles.role', role),
        ),
      ),
    ])
    const [global_admin = 0, customer_admin = 0, branch_manager = 0] = roles
    return { all, verified, pending: all - verified, global_admin, customer_admin, branch_manager }
  },
}

/** How many of all people read e-mail and have no number that codes can be texted to. */
export const missingPhones = {
  queryKey: ['profiles', 'missing phones'],
  async queryFn() {
    const { count } = await backendClient
      .from('profiles')
      .select('id', { count: 'exact', head: true })
      .not('email', 'is', null)
      .not('email', 'like', '%.internal')
      .or('phone.is.null,phone.not.like.+%')
      .throwOnError()
    return count ?? 0
  },
}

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
