import { useQuery } from '@tanstack/react-query'
import { UserPlus, Zap } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { isOperatorRole } from '@/backoffice/navigation/navigation'
import { mayAdminister, readRights } from '@/backoffice/permissions/rightsWatch'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { readRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { Avatar } from '@/ui/Avatar'
import { Badge } from '@/ui/Badge'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { Dialog, DialogBody, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { EmptyState } from '@/ui/EmptyState'
import { Field } from '@/ui/Field'
import { LoadError } from '@/ui/LoadError'
import type { MenuActions } from '@/ui/menuActions'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { Skeleton } from '@/ui/Skeleton'
import { State } from '@/ui/State'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { AddUser } from './AddUser'
import { BranchAccess } from './BranchAccess'
import { EditUser } from './EditUser'
import { InviteStaffDialog } from './InviteStaff'
import { NotifyMissingPhone } from './NotifyMissingPhone'
import { hasMailbox, type Member, membersOf, nameOf } from './people'
import { QuickCashier } from './QuickCashier'
import { RoleSelect } from './RoleSelect'
import { StaffCodeDialog } from './StaffCodeView'
import type { StaffCode } from './staffBadge'
import { UserPermissions } from './UserPermissions'
import { roleName } from './userForms'
import { useUserActions } from './useUserActions'

const LISTS = ['profiles']

/** What a user's row opens in place of the list. */
type Part = 'permissions' | 'branches'

export default function UsersPage() {
  const { search } = useLocation()
  const part = new URLSearchParams(search).get('part')
  return part === 'permissions' || part === 'branches' ? <PartOfUser part={part} /> : <UserList />
}

function PartOfUser({ part }: { part: Part }) {
  const { tenantId, branchId } = usePortalContext().context
  const { id } = useOpenRecord()
  const { data, error, refetch } = useQuery(membersOf({ tenantId, branchId }))
  const member = data?.find((each) => each.id === id)
  const company = tenantId ?? member?.customer_id
  if (error && !data) return <LoadError what="This user" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-72" />
  if (!member || !company) {
    return (
      <EmptyState title="This user is not here" description="He was deleted, or works at another place." />
    )
  }
  return part === 'permissions' ? (
    <UserPermissions member={member} tenantId={company} branchId={branchId} />
  ) : (
    <BranchAccess member={member} tenantId={company} />
  )
}

interface Listed extends Member {
  status: 'verified' | 'pending'
  /** Whether the user may change anything about this person. */
  isOurs: boolean
}

function UserList() {
  const { tenantId, branchId } = usePortalContext().context
  const { data: members, error, refetch } = useQuery(membersOf({ tenantId, branchId }))
  const { mayManage, administers } = usePeopleRights(tenantId, branchId)
  const [adding, setAdding] = useState<'staff' | 'cashier' | 'user' | null>(null)
  const [code, showCode] = useState<StaffCode | null>(null)
  const [promoted, promote] = useState<Member | null>(null)
  const { open } = useOpenRecord()
  const openPart = useOpenPart()
  const { givePin, resend, isSending, verify, remove } = useUserActions(showCode)
  const phone = useMediaQuery(PHONE)
  const rows = useMemo(
    () =>
      members?.map(
        (member): Listed => ({
          ...member,
          status: member.email_confirmed ? 'verified' : 'pending',
          isOurs: administers?.(member.id) ?? false,
        }),
      ),
    [members, administers],
  )
  const columns = useMemo(() => columnsOf(phone, tenantId), [phone, tenantId])
  const close = () => setAdding(null)

  function menuOf(member: Listed): MenuActions {
    const { waiter_code: pin, email_confirmed: isVerified } = member
    const qr = pin !== null &&
      pin !== '' && {
        label: 'View QR / PIN',
        onSelect: () => showCode({ name: nameOf(member), code: pin }),
      }
    if (!member.isOurs) return [qr]
    return [
      { label: 'Edit', onSelect: () => open(member.id) },
      (tenantId || member.customer_id) && {
        label: 'Permissions',
        onSelect: () => openPart(member.id, 'permissions'),
      },
      tenantId && { label: 'Branch Access', onSelect: () => openPart(member.id, 'branches') },
      phone && { label: 'Change Role', onSelect: () => promote(member) },
      qr,
      { label: pin ? 'Reset PIN' : 'Assign PIN', onSelect: () => givePin(member) },
      !isVerified && { label: 'Verify Manually', onSelect: () => verify(member) },
      !isVerified && {
        label: isSending(member) ? 'Sending...' : 'Resend Invitation',
        onSelect: () => resend(member),
        disabled: isSending(member),
      },
      { label: 'Delete', onSelect: () => remove(member), destructive: true },
    ].map((action) => action || null)
  }

  return (
    <>
      <DataTable
        title="Back-Office Users"
        rows={rows}
        error={error}
        onRetry={refetch}
        columns={columns}
        filters={[
          { key: 'status', label: 'Status', kind: 'choice', options: counted(rows, 'status', STATUS) },
          { key: 'role', label: 'Role', kind: 'choice', options: counted(rows, 'role', roleName) },
        ]}
        searchPlaceholder="Search by name or email..."
        onRowClick={rows?.some(({ isOurs }) => isOurs) ? ({ id, isOurs }) => isOurs && open(id) : undefined}
        rowMenu={menuOf}
        empty={{ title: 'No users found' }}
        toolbar={mayManage && <NotifyMissingPhone members={rows?.filter(({ isOurs }) => isOurs) ?? []} />}
        actions={
          mayManage && (
            <>
              {tenantId && branchId && (
                <Button variant="outline" onClick={() => setAdding('cashier')}>
                  <Zap />
                  <span className="max-sm:sr-only">
                    Quick Cashier<span className="max-lg:sr-only"> (no email)</span>
                  </span>
                </Button>
              )}
              <Button onClick={() => setAdding(tenantId ? 'staff' : 'user')}>
                <UserPlus />
                <span className="max-sm:sr-only">{tenantId ? 'Invite Staff' : 'Invite User'}</span>
              </Button>
            </>
          )
        }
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
      <StaffCodeDialog staff={code} onClose={() => showCode(null)} />
      <RoleDialog
        member={members?.find(({ id }) => id === promoted?.id)}
        tenantId={tenantId}
        onClose={() => promote(null)}
      />
    </>
  )
}

const STATUS = (status: string | null) => (status === 'verified' ? 'Verified' : 'Pending')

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

const columnsOf = (phone: boolean, tenantId?: string): DataColumn<Listed>[] => [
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

interface RoleDialogProps {
  member: Member | undefined
  tenantId?: string
  onClose: () => void
}

/** On a phone a row has no room for the choice. */
function RoleDialog({ member, tenantId, onClose }: RoleDialogProps) {
  return (
    <Dialog open={member !== undefined} onOpenChange={(open) => open || onClose()}>
      {member && (
        <DialogContent>
          <DialogHeader>
            <DialogTitle>Change Role</DialogTitle>
            <DialogDescription>{nameOf(member)}</DialogDescription>
          </DialogHeader>
          <DialogBody>
            <Field label="Role">
              {(aria) => <RoleSelect {...aria} member={member} tenantId={tenantId} />}
            </Field>
          </DialogBody>
        </DialogContent>
      )}
    </Dialog>
  )
}

function useOpenPart() {
  const { pathname, search } = useLocation()
  const navigate = useNavigate()
  return (id: string, part: Part) => {
    const params = new URLSearchParams(search)
    params.set('id', id)
    params.set('part', part)
    void navigate(`${pathname}?${params}`)
  }
}

/** The backend asks again; here it spares people buttons that would refuse them. */
function usePeopleRights(tenantId?: string, branchId?: string) {
  const userId = useAuth().user?.id
  const { data } = useQuery({
    queryKey: ['profiles', 'administered', userId],
    async queryFn() {
      const rights = await readRights(userId!)
      // Operators administer everybody, which would be a long list.
      if (isOperatorRole(rights?.role ?? null)) return { rights, people: null }
      const { data } = await backendClient.rpc('administered_people').throwOnError()
      return { rights, people: new Set(data) }
    },
    enabled: userId !== undefined,
  })
  const administers = useMemo(() => data && ((id: string) => !data.people || data.people.has(id)), [data])
  const mayManage = data?.rights != null && mayAdminister(data.rights, 'manage_users', { tenantId, branchId })
  return { mayManage, administers }
}
