import { useQuery } from '@tanstack/react-query'
import { callServerFunction } from '@/core/serverFunctions'
import { isE164Phone } from '@/shared/phone'
import { Button } from '@/ui/Button'
import { useSave } from '@/ui/record/useSave'
import { hasMailbox, type Member, missingPhones } from './people'

/** Asks by e-mail for the numbers that sign-in codes are texted to. */
export function NotifyMissingPhone({ members }: { members: readonly Member[] | 'everybody' }) {
  const { data: missingOfAll = 0 } = useQuery({ ...missingPhones, enabled: members === 'everybody' })
  const missing =
    members === 'everybody'
      ? missingOfAll
      : members.filter((member) => hasMailbox(member) && !isE164Phone(member.phone)).length
  const saving = useSave(() => callServerFunction('notify-users-missing-phone', {}), {
    success: ({ sent, failed }) => `Emailed ${sent} ${sent === 1 ? 'user' : 'users'} (${failed} failed)`,
    failure: 'Failed to send notifications',
  })
  if (missing === 0) return null
  return (
    <Button size="sm" variant="outline" disabled={saving.isPending} onClick={() => saving.mutate()}>
      {saving.isPending ? 'Sending...' : `Notify ${missing} missing phone`}
    </Button>
  )
}
