import { day } from '@/shared/officeText'
import { Avatar } from '@/ui/Avatar'
import { Badge } from '@/ui/Badge'
import type { DataColumn, DataFilter } from '@/ui/DataTable'
import { State } from '@/ui/State'
import { hasMailbox, type Member, nameOf } from './people'
import { RoleSelect } from './RoleSelect'
import { ROLES, roleName } from './userForms'

export interface Listed extends Member {
  status: 'verified' | 'pending'
  /** Whether the user may change anything about this person. */
  isOurs: boolean
}

const statusName = (status: string | null) => (status === 'verified' ? 'Verified' : 'Pending')

/** What the column holds, and how often. */
function counted<Key extends 'status' | 'role'>(
  rows: readonly Listed[] = [],
  key: Key,
  label: (value: string | null) => string,
) {
  const counts = new Map<string | null, number>()
  for (const row of rows) counts.set(row[key], (counts.get(row[key]) ?? 0) + 1)
  return [...counts].map(([value, count]) => ({ value: value ?? '', label: `${label(value)} (${count})` }))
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
    width: 250,
    hideOnPhone: 'entirely',
    searchable: (member) => (hasMailbox(member) ? member.email : ''),
    cell: (member) =>
      hasMailbox(member) ? member.email : <Badge variant="outline">PIN-only cashier (no email)</Badge>,
  },
  { key: 'phone', header: 'Phone', width: 140, hideOnPhone: 'entirely', cell: ({ phone }) => phone || '-' },
  {
    key: 'status',
    header: 'Status',
    width: 110,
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
        roleName(member.role)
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
  { key: 'status', label: 'Status', kind: 'choice', options: counted(rows, 'status', statusName) },
  { key: 'role', label: 'Role', kind: 'choice', options: counted(rows, 'role', roleName) },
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
