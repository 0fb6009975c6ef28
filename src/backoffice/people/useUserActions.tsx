import { callServerFunction } from '@/core/serverFunctions'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { type Member, nameOf } from './people'
import type { StaffCode } from './staffBadge'
import { giveDrawnPin } from './staffPins'
import { tellTills } from './tellTills'

const LISTS = ['profiles']

/** What a user's row does by itself. `showCode` gets a PIN that was just given. */
export function useUserActions(showCode: (staff: StaffCode) => void) {
  const tell = (_: unknown, { customer_id }: Member) => void tellTills({ tenantId: customer_id })
  const pin = useSave(
    ({ id }: Member) =>
      giveDrawnPin((pin) => callServerFunction('manage-user', { action: 'set_pin', userId: id, pin })),
    {
      success: (pin, member) =>
        member.waiter_code
          ? `PIN reset for ${nameOf(member)}. New PIN: ${pin}`
          : `PIN ${pin} assigned to ${nameOf(member)}`,
      failure: 'Failed to assign PIN',
      refresh: LISTS,
      onSaved(code, member) {
        tell(code, member)
        showCode({ name: nameOf(member), code })
      },
    },
  )
  const invitation = useSave(({ id }: Member) => callServerFunction('resend-invite', { userId: id }), {
    success: ({ message }) => message,
    failure: 'Failed to resend invitation',
  })
  const verification = useSave(
    ({ id }: Member) => callServerFunction('manage-user', { action: 'verify_email', userId: id }),
    { success: 'User verified successfully', failure: 'Failed to verify user', refresh: LISTS },
  )
  const deletion = useSave(({ id }: Member) => callServerFunction('delete-user', { userId: id }), {
    success: ({ message }) => ({ title: 'User deleted successfully', description: message }),
    failure: 'Failed to delete user',
    refresh: LISTS,
    onSaved: tell,
  })

  async function remove(member: Member) {
    const isAgreed = await confirm({
      title: 'Are you sure?',
      consequence: (
        <>
          <p>This action cannot be undone. This will permanently delete the user account.</p>
          <p className="mt-2">
            <strong className="text-foreground">{nameOf(member)}</strong> can no longer sign in anywhere.
            Earlier sales keep the name.
          </p>
        </>
      ),
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(member)
  }

  return {
    givePin: pin.mutate,
    resend: invitation.mutate,
    isSending: (member: Member) => invitation.isPending && invitation.variables.id === member.id,
    verify: verification.mutate,
    remove,
  }
}
