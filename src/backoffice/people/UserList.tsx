import { useQuery } from '@tanstack/react-query'
import { UserPlus, Zap } from 'lucide-react'
import { lazy, Suspense, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { readRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { DataTable } from '@/ui/dataTable/DataTable'
import type { ServedRows } from '@/ui/dataTable/servedRows'
import type { MenuActions } from '@/ui/layers/menuActions'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { AddUser } from './AddUser'
import { EditUser } from './EditUser'
import { InviteStaffDialog } from './InviteStaff'
import { NotifyMissingPhone } from './NotifyMissingPhone'
import { countsOfAll, everybody, hasMailbox, type Member, membersOf, nameOf } from './people'
import { QuickCashier } from './QuickCashier'
import { RoleDialog } from './RoleSelect'
import { StaffCodeDialog } from './StaffCodeView'
import type { StaffCode } from './staffBadge'
import type { UserPart } from './UserEditor'
import { usePeopleRights } from './usePeopleRights'
import {
  columnsOf,
  countPeople,
  filtersOf,
  type Listed,
  STAFF_ROLES_OF_ALL,
  staffRolesOf,
} from './userColumns'
import { useUserActions } from './useUserActions'

// It brings 8 MB along.
const EnrolFace = lazy(() => import('./EnrolFace'))

const LISTS = ['profiles']

const listed = (member: Member, isOurs: boolean): Listed => ({
  ...member,
  status: member.email_confirmed ? 'verified' : 'pending',
  staff_role: member.role,
  isOurs,
})

/** Who looks at all companies administers everybody. */
const EVERYBODY: ServedRows<Listed> = {
  ...everybody,
  async read(wanted) {
    const { rows, total } = await everybody.read(wanted)
    return { rows: rows.map((member) => listed(member, true)), total }
  },
}
const BY_NAME = { key: 'full_name', direction: 'asc' } as const

export function UserList({ embedded }: { embedded?: boolean }) {
  const name = 'Back-Office Users'
  const { tenantId, branchId } = usePortalContext().context
  const { mayHire, administers } = usePeopleRights({ tenantId, branchId })
  const [adding, setAdding] = useState<'staff' | 'cashier' | 'user' | null>(null)
  const [code, showCode] = useState<StaffCode | null>(null)
  const [promoted, promote] = useState<Member | null>(null)
  const { data: members, error, refetch } = useQuery(membersOf({ tenantId, branchId }, promoted?.id))
  const [enrolled, enrol] = useState<Member | null>(null)
  const { open } = useOpenRecord()
  const openPart = useOpenPart()
  const { givePin, resend, isSending, verify, remove } = useUserActions(showCode)
  const phone = useMediaQuery(PHONE)
  const rows = useMemo(
    () => members?.map((member) => listed(member, administers?.(member.id) ?? false)),
    [members, administers],
  )
  const { data: countsAll } = useQuery({ ...countsOfAll, enabled: !tenantId })
  const list = tenantId
    ? { rows, error, onRetry: refetch, filters: filtersOf(rows && countPeople(rows), staffRolesOf(rows)) }
    : { source: EVERYBODY, defaultSort: BY_NAME, filters: filtersOf(countsAll, STAFF_ROLES_OF_ALL) }
  const mayOpen = !tenantId || rows?.some(({ isOurs }) => isOurs)
  const columns = useMemo(() => columnsOf(phone, tenantId), [phone, tenantId])
  const close = () => setAdding(null)

  function menuOf(member: Listed): MenuActions {
    const { waiter_code: pin, email_confirmed: isVerified } = member
    const qr = pin
      ? { label: 'View QR / PIN', onSelect: () => showCode({ name: nameOf(member), code: pin }) }
      : null
    if (!member.isOurs) return [qr]
    return [
      { label: 'Edit', onSelect: () => open(member.id) },
      Boolean(tenantId ?? member.customer_id) && {
        label: 'Permissions',
        onSelect: () => openPart(member.id, 'permissions'),
      },
      tenantId !== undefined && { label: 'Branch Access', onSelect: () => openPart(member.id, 'branches') },
      phone && { label: 'Change Role', onSelect: () => promote(member) },
      qr,
      { label: pin ? 'Reset PIN' : 'Assign PIN', onSelect: () => givePin(member) },
      isVerified &&
        hasMailbox(member) &&
        !isOperatorRole(member.role) && { label: 'Face ID Enrolment', onSelect: () => enrol(member) },
      !isVerified && { label: 'Verify Manually', onSelect: () => verify(member) },
      !isVerified && {
        label: isSending(member) ? 'Sending...' : 'Resend Invitation',
        onSelect: () => resend(member),
        disabled: isSending(member),
      },
      { label: 'Delete', onSelect: () => remove(member), destructive: true },
    ]
  }

  const actions = mayHire && (
    <>
      {tenantId && branchId && (
        <Button size={embedded ? 'sm' : undefined} variant="outline" onClick={() => setAdding('cashier')}>
          <Zap />
          <span className="max-sm:sr-only">
            Quick Cashier<span className="max-lg:sr-only"> (no email)</span>
          </span>
        </Button>
      )}
      <Button size={embedded ? 'sm' : undefined} onClick={() => setAdding(tenantId ? 'staff' : 'user')}>
        <UserPlus />
        <span className="max-sm:sr-only">{tenantId ? 'Invite Staff' : 'Invite User'}</span>
      </Button>
    </>
  )

  return (
    <>
      <DataTable
        {...(embedded ? { label: name } : { title: name })}
        subtitle="Manage staff who access Customer Portal and Branch Portal. Terminal/POS operators use separate terminal credentials."
        {...list}
        columns={columns}
        searchPlaceholder="Search by name or email..."
        onRowClick={mayOpen ? ({ id, isOurs }) => isOurs && open(id) : undefined}
        rowMenu={menuOf}
        empty={{ title: 'No users found' }}
        toolbar={
          mayHire && (
            <NotifyMissingPhone
              members={tenantId ? (rows?.filter(({ isOurs }) => isOurs) ?? []) : 'everybody'}
            />
          )
        }
        actions={actions}
      />
      {administers && (
        <RecordDialog
          name="user"
          queryKey={['profiles', tenantId]}
          read={async (id) => (administers(id) ? readRow('profiles', id) : null)}
        >
          {(profile) => profile && <EditUser profile={profile} />}
        </RecordDialog>
      )}
      {tenantId && (
        <InviteStaffDialog
          open={adding === 'staff'}
          onClose={close}
          tenantId={tenantId}
          branchId={branchId}
        />
      )}
      <FormDialog open={adding === 'cashier' || adding === 'user'} onClose={close} refresh={LISTS}>
        {adding === 'cashier' && tenantId && branchId ? (
          <QuickCashier tenantId={tenantId} branchId={branchId} />
        ) : (
          <AddUser />
        )}
      </FormDialog>
      {enrolled && (
        <Suspense>
          <EnrolFace member={enrolled} onClose={() => enrol(null)} />
        </Suspense>
      )}
      <StaffCodeDialog staff={code} onClose={() => showCode(null)} />
      <RoleDialog
        member={members?.find(({ id }) => id === promoted?.id)}
        tenantId={tenantId}
        onClose={() => promote(null)}
      />
    </>
  )
}

function useOpenPart() {
  const { pathname, search } = useLocation()
  const navigate = useNavigate()
  return (id: string, part: UserPart) => {
    const params = new URLSearchParams(search)
    params.set('id', id)
    params.set('part', part)
    void navigate(`${pathname}?${params}`)
  }
}
