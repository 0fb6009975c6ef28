/*
 * Lists all users with their status, role and places, and offers for each row the actions that fit
 * that user. Rows come page by page through `allUsers`, while a separate query supplies the counts
 * in the status filter. Menu actions take one of two ways: simple ones go to `useAccountActions`,
 * which asks and then saves, while blocking, moving and deleting open a dialog of their own
 * through the `asked` state. Reading the audit history is left to the parent.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { ROLES, roleName } from '@/backoffice/people/userForms'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { titled } from '@/shared/capitals'
import { count, day } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { MenuActions } from '@/ui/layers/menuActions'
import { RefreshButton } from '../audits/RefreshButton'
import { BlockDialog } from './BlockDialog'
import { DeleteForeverDialog } from './DeleteForeverDialog'
import { allUsers, DIRECTORY, type DirectoryUser, placeText, titleOf, userCounts } from './directory'
import { MoveDialog } from './MoveDialog'
import { useAccountActions } from './useAccountActions'

/** Somebody may work at sixty branches. */
function Places({ places: [first, ...more] }: Pick<DirectoryUser, 'places'>) {
  // Without places `first` is undefined and a dash is shown. With three places the cell reads like
  // "Acme, North and 2 more", and its tooltip lists all three, one to a line.
  if (!first) return '—'
  return (
    <span className="truncate" title={[first, ...more].map(placeText).join('\n')}>
      {placeText(first)}
      {more.length > 0 && ` and ${count(more.length)} more`}
    </span>
  )
}

/**
 * How urgent each status looks. `verified` maps to undefined, so it is shown without emphasis; a
 * new status needs an entry here.
 */
const NEEDS = { blocked: 'now', pending: 'soon', verified: undefined } as const

const COLUMNS: DataColumn<DirectoryUser>[] = [
  {
    key: 'full_name',
    header: 'Name',
    searchable: true,
    // The attribute is what `TINTS_BLOCKED` looks for to colour the row. `|| undefined` matters:
    // React would write false as `data-blocked="false"`, and the selector matches on the
    // attribute's presence, whatever its value, so each row would be tinted.
    cell: (user) => (
      <span className="truncate" data-blocked={user.is_blocked || undefined}>
        {titleOf(user)}
      </span>
    ),
  },
  {
    key: 'email',
    header: 'Email',
    searchable: true,
    hideOnPhone: 'entirely',
    // Somebody without an address is shown as "PIN only", with the phone number beside it if there
    // is one. With an address, the phone moves to the tooltip.
    cell: ({ email, phone }) =>
      email ? (
        <span className="truncate" title={phone}>
          {email}
        </span>
      ) : (
        <span className="text-muted-foreground">PIN only{phone && `, ${phone}`}</span>
      ),
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status, is_protected }) => {
      // Blocked outranks protected. A protected user who is blocked shows "Blocked", since the
      // other label would hide that they are locked out.
      if (is_protected && status !== 'blocked') return <State>Protected</State>
      return <State needs={NEEDS[status]}>{titled(status)}</State>
    },
  },
  { key: 'role', header: 'Role', width: 150, hideOnPhone: true, cell: ({ role }) => roleName(role) },
  { key: 'places', header: 'Customer / Branch', sortable: false, hideOnPhone: true, cell: Places },
  {
    key: 'last_sign_in',
    header: 'Last Login',
    width: 124,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ last_sign_in }) => (last_sign_in ? day(last_sign_in) : 'Never'),
  },
]

/** Nothing shows through it, for the name stays in sight over the others. */
const TINTS_BLOCKED =
  '[&_tr:has([data-blocked])]:bg-[color-mix(in_srgb,var(--destructive-base)_6%,var(--card-base))]'

/** In place of what an equal could do with him. */
const SUPER_ADMIN_REQUIRED = { label: 'Super Admin required', disabled: true, onSelect: () => {} }

/** Everybody who works with the system, whatever his company. */
export function PeopleList({ onShowHistory }: { onShowHistory: (userId: string) => void }) {
  const { user: self } = useAuth()
  const { data: counts } = useQuery(userCounts)
  const ask = useAccountActions()
  // One state for three dialogs, so no two can be open at once. The move and delete dialogs are
  // mounted only while asked for, so their fields start anew each time; `BlockDialog` stays
  // mounted and gets null instead.
  const [asked, setAsked] = useState<{ for: 'block' | 'move' | 'delete'; user: DirectoryUser } | null>(null)
  const close = () => setAsked(null)
  // Tests for undefined and not for falsiness, so the label stands alone while the counts load,
  // but a count of zero is still shown.
  const counted = (label: string, of?: number) => (of === undefined ? label : `${label} (${count(of)})`)
  const filters: DataFilter<DirectoryUser>[] = [
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      options: [
        { value: 'verified', label: 'Verified' },
        { value: 'pending', label: counted('Pending', counts?.pending) },
        { value: 'blocked', label: counted('Blocked', counts?.blocked) },
      ],
    },
    {
      key: 'role',
      label: 'Role',
      kind: 'choice',
      options: [...ROLES, ''].map((role) => ({ value: role, label: roleName(role) })),
    },
  ]

  // Builds the menu from conditions, and each one that fails leaves a falsy entry in place of an
  // action. A blocked user with a confirmed address, seen by somebody else, gets three: unblock,
  // history and hard delete.
  function menuOf(user: DirectoryUser): MenuActions {
    const history = { label: 'View audit history', onSelect: () => onShowHistory(user.id) }
    // Returns early, so no changing action can be reached for a protected user, whatever the
    // conditions below say.
    if (user.is_protected) return [history, SUPER_ADMIN_REQUIRED]
    // Keeps administrators from verifying, moving, blocking or deleting themselves. Resetting the
    // password does not depend on it.
    const isOther = user.id !== self?.id
    return [
      !user.email_confirmed &&
        isOther && { label: 'Verify email', onSelect: () => ask('verify_email', user) },
      user.has_account &&
        user.email_confirmed &&
        !user.is_blocked && {
          label: 'Reset password',
          // Offered only with an account, a confirmed address and no block, as the reset goes out
          // by email.
          onSelect: () => ask('reset_password', user),
        },
      user.is_blocked && { label: 'Unblock user', onSelect: () => ask('unblock_user', user) },
      isOther &&
        !user.is_blocked &&
        !isOperatorRole(user.role) && {
          label: 'Reassign to different customer/branch',
          // Not offered for operator roles, nor for blocked users, who have to be unblocked before
          // they can be moved.
          onSelect: () => setAsked({ for: 'move', user }),
        },
      history,
      isOther &&
        !user.is_blocked && {
          label: 'Block user',
          onSelect: () => setAsked({ for: 'block', user }),
          destructive: true,
        },
      isOther && {
        label: 'HARD DELETE - permanent',
        // Unlike "Block user", this is offered for blocked users too, so blocking first does not
        // stand in the way of deleting.
        onSelect: () => setAsked({ for: 'delete', user }),
        destructive: true,
      },
    ]
  }

  return (
    <>
      <DataTable
        fill
        className={TINTS_BLOCKED}
        name="users"
        label="All Users"
        source={allUsers}
        columns={COLUMNS}
        filters={filters}
        defaultSort={{ key: 'full_name', direction: 'asc' }}
        searchPlaceholder="Search by name, email, phone, customer, or branch..."
        toolbar={<RefreshButton tables={[DIRECTORY]} />}
        file={false}
        rowMenu={menuOf}
        noMatch="No users match your filters"
        empty={{ title: 'No users match your filters' }}
      />
      <BlockDialog user={asked?.for === 'block' ? asked.user : null} onClose={close} />
      {asked?.for === 'move' && <MoveDialog user={asked.user} onClose={close} />}
      {asked?.for === 'delete' && <DeleteForeverDialog user={asked.user} onClose={close} />}
    </>
  )
}
