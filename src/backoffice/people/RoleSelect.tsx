import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { Field } from '@/ui/fields/Field'
import { Select, type SelectProps } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import type { Tone } from '@/ui/figures/tones'
import { confirm } from '@/ui/layers/confirm'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { type Member, nameOf } from './people'
import { tellTills } from './tellTills'
import { roleName, STAFF_ROLES } from './userForms'

type Role = FunctionInput<'update-user-role'>['newRole']

/** The more somebody may do, the more it shows. */
const TONES: Record<string, Tone | undefined> = {
  super_admin: 'destructive',
  global_admin: 'destructive',
  customer_admin: 'primary',
}

export const RoleBadge = ({ role }: { role: string | null }) => (
  <State tone={TONES[role ?? '']}>{roleName(role)}</State>
)

interface RoleSelectProps extends Omit<SelectProps<string>, 'options' | 'value' | 'onValueChange'> {
  member: Member
  /** Without it the operator looks at everybody. */
  tenantId?: string
}

/** Changes somebody's role at once. What the backend refuses leaves the old one standing. */
export function RoleSelect({ member, tenantId, ...props }: RoleSelectProps) {
  const { user } = useAuth()
  const { id, role } = member
  const saving = useSave((newRole: Role) => callServerFunction('update-user-role', { userId: id, newRole }), {
    success: ({ message }) => message,
    failure: 'Failed to update role',
    refresh: ['profiles'],
    onSaved: () => void tellTills({ tenantId: member.customer_id }),
  })

  async function change(newRole: string) {
    if (newRole === role) return
    const isAgreed =
      id !== user?.id ||
      (await confirm({
        title: `Make yourself a ${roleName(newRole)}?`,
        consequence: 'You lose what your present role allows, and somebody else has to give it back.',
        action: 'Change my role',
        destructive: true,
      }))
    if (isAgreed) saving.mutate(newRole as Role)
  }

  const offered: string[] = STAFF_ROLES.map(({ value }) => value)
  if (!tenantId) offered.unshift('global_admin')
  // What head office alone gives is no choice, but whoever has it keeps it.
  if (role && !offered.includes(role)) offered.unshift(role)
  return (
    <Select
      {...props}
      options={offered.map((value) => ({ value, label: <RoleBadge role={value} /> }))}
      value={saving.isPending ? null : role}
      placeholder={saving.isPending ? 'Updating...' : roleName(role)}
      disabled={saving.isPending}
      onValueChange={change}
    />
  )
}

interface RoleDialogProps {
  member: Member | undefined
  tenantId?: string
  onClose: () => void
}

/** On a phone a row has no room for the choice. */
export function RoleDialog({ member, tenantId, onClose }: RoleDialogProps) {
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
