import { day } from '@/shared/officeText'
import { Avatar } from '@/ui/Avatar'
import { Badge } from '@/ui/Badge'
import type { DataColumn, DataFilter } from '@/ui/DataTable'
import { State } from '@/ui/State'
import { hasMailbox, type Member, nameOf } from './people'
import { RoleBadge, RoleSelect } from './RoleSelect'
import { ROLES, roleName } from './userForms'

export interface Listed extends Member {
  status: 'verified' | 'pending'
  /** Whether the user may change anything about this person. */
  isOurs: boolean
}

const statusName = (status: string | null) => (status === 'verified' ? 'Verified' : 'Pending')

/** The roles that there are, and how many people have each. */
function rolesOf(rows: readonly Listed[] = []) {
  const counts = new Map<string | null, number>()
  for (const { role } of rows) counts.set(role, (counts.get(role) ?? 0) + 1)
  return [...counts].map(([role, count]) => ({ value: role ?? '', label: `${roleName(role)} (${count})` }))
}

export const columnsOf = (phone: boolean, tenantId?: string): DataColumn<Listed>[] => [
  {
    key: 'full_name',
    header: 'Name',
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
    width: 216,
    hideOnPhone: 'entirely',
    searchable: (member) => (hasMailbox(member) ? member.email : ''),
    cell: (member) =>
      hasMailbox(member) ? member.email : <Badge variant="outline">PIN-only cashier (no email)</Badge>,
  },
  { key: 'phone', header: 'Phone', width: 140, hideOnPhone: 'entirely', cell: ({ phone }) => phone || '-' },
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
    width: 190,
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

export const filtersOf = (rows?: readonly Listed[]): DataFilter<Listed>[] => [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    asButtons: rows ? `All (${rows.length})` : 'All',
    options: ['verified', 'pending'].map((status) => ({
      value: status,
      label: `${statusName(status)} (${rows?.filter((row) => row.status === status).length ?? 0})`,
    })),
  },
  { key: 'role', label: 'Role', kind: 'choice', options: rolesOf(rows) },
]

/** Of all people only a page is known, so nobody counts them here. */
export const FILTERS_OF_ALL: DataFilter<Listed>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: ['verified', 'pending'].map((status) => ({ value: status, label: statusName(status) })),
  },
  {
    key: 'role',
    label: 'Role',
    kind: 'choice',
    options: ROLES.map((role) => ({ value: role, label: roleName(role) })),
  },
]
