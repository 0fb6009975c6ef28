import { count, day } from '@/shared/officeText'
import type { DataColumn, DataFilter } from '@/ui/dataTable/DataTable'
import type { FilterOption } from '@/ui/dataTable/filters'
import { Avatar } from '@/ui/figures/Avatar'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { hasMailbox, type Member, nameOf } from './people'
import { RoleBadge, RoleSelect } from './RoleSelect'
import { ROLES, roleName } from './userForms'

export interface Listed extends Member {
  status: 'verified' | 'pending'
  /** The same as the role, for a filter of its own. */
  staff_role: string | null
  /** Whether the user may change anything about this person. */
  isOurs: boolean
}

export const columnsOf = (phone: boolean, tenantId?: string): DataColumn<Listed>[] => [
  {
    key: 'full_name',
    header: 'Name',
    width: 188,
    searchable: true,
    cell: (member) => (
      <span className="inline-flex max-w-full items-center gap-2.5 align-middle">
        <Avatar
          name={nameOf(member)}
          src={member.avatar_url}
          className="size-6 text-[0.625rem] max-sm:hidden"
        />
        <span className="truncate">{nameOf(member)}</span>
      </span>
    ),
  },
  {
    key: 'email',
    header: 'Email',
    width: 226,
    hideOnPhone: 'entirely',
    searchable: (member) => (hasMailbox(member) ? member.email : ''),
    cell: (member) =>
      hasMailbox(member) ? member.email : <Badge variant="outline">PIN-only cashier (no email)</Badge>,
  },
  { key: 'phone', header: 'Phone', width: 136, hideOnPhone: 'entirely', cell: ({ phone }) => phone || '-' },
  {
    key: 'status',
    header: 'Status',
    width: 96,
    hideOnPhone: true,
    cell: ({ status }) =>
      status === 'verified' ? <State>Verified</State> : <State needs="soon">Pending</State>,
  },
  {
    key: 'role',
    header: 'Role',
    width: 176,
    hideOnPhone: true,
    // Of all people a page is sorted by the database, where the role stands in another table.
    sortable: tenantId !== undefined,
    value: ({ role }) => role,
    cell: (member) =>
      member.isOurs && !phone ? (
        <RoleSelect
          member={member}
          tenantId={tenantId}
          aria-label={`Role of ${nameOf(member)}`}
          className="-ml-2 h-7 border-transparent bg-transparent px-2"
        />
      ) : (
        <RoleBadge role={member.role} />
      ),
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
]

/** Who runs the platform, a company or a branch; the others are found by their own filter. */
const LEADING = [
  { value: 'global_admin', label: 'Global' },
  { value: 'customer_admin', label: 'Customer' },
  { value: 'branch_manager', label: 'Branch' },
] as const

export interface PeopleCounts {
  all: number
  verified: number
  pending: number
  global_admin: number
  customer_admin: number
  branch_manager: number
}

export function countPeople(people: readonly Member[]): PeopleCounts {
  const verified = people.filter(({ email_confirmed }) => email_confirmed).length
  const inRole = (wanted: string) => people.filter(({ role }) => role === wanted).length
  return {
    all: people.length,
    verified,
    pending: people.length - verified,
    global_admin: inRole('global_admin'),
    customer_admin: inRole('customer_admin'),
    branch_manager: inRole('branch_manager'),
  }
}

/** Who is pending can't sign in yet, so the numbers stand in sight. */
export function filtersOf(counts?: PeopleCounts, others?: readonly FilterOption[]): DataFilter<Listed>[] {
  const withCount = (name: string, key: keyof PeopleCounts) =>
    counts ? `${name} (${count(counts[key])})` : name
  return [
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      named: true,
      asButtons: withCount('All', 'all'),
      options: [
        { value: 'verified', label: withCount('Verified', 'verified'), none: 'No verified users' },
        {
          value: 'pending',
          label: withCount('Pending', 'pending'),
          marked: Boolean(counts?.pending),
          none: 'No users pending verification',
        },
      ],
    },
    {
      key: 'role',
      label: 'Role',
      kind: 'choice',
      named: true,
      asButtons: 'Any role',
      options: LEADING.map(({ value, label }) => ({
        value,
        label: withCount(label, value),
        none: 'No users found',
      })),
    },
    { key: 'staff_role', label: 'Staff role', kind: 'choice', options: others },
  ]
}

const isLeading = (role: string | null) => LEADING.some(({ value }) => value === role)

/** The roles of all others, and how many people have each. */
export function staffRolesOf(rows: readonly Listed[] = []): FilterOption[] {
  const counts = new Map<string | null, number>()
  for (const { role } of rows) if (!isLeading(role)) counts.set(role, (counts.get(role) ?? 0) + 1)
  return [...counts].map(([role, people]) => ({ value: role ?? '', label: `${roleName(role)} (${people})` }))
}

export const STAFF_ROLES_OF_ALL: FilterOption[] = ROLES.filter((role) => !isLeading(role)).map((role) => ({
  value: role,
  label: roleName(role),
}))
