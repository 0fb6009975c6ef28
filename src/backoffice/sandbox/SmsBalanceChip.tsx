import { useQuery } from '@tanstack/react-query'
import { MessageSquare, TriangleAlert } from 'lucide-react'
import { Link } from 'react-router'
import { callServerFunction } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { count } from '@/shared/officeText'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/layers/Tooltip'

const ASK_EVERY_MS = 5 * 60_000
export const LOW_SMS_BALANCE = 50
const SECURITY = tabPath('security')

/** The credit at the SMS gateway; null where its answer has none. */
async function readSmsBalance(): Promise<number | null> {
  const { balance } = await callServerFunction('smsportal-balance', {})
  return typeof balance === 'number' ? balance : null
}

export const smsBalance = { queryKey: ['sms-balance'], queryFn: readSmsBalance }

export function smsBalanceView(balance: number | null | undefined, failed: boolean) {
  if (failed) return { label: 'SMS err', state: 'empty', hint: 'Could not load SMS Portal balance' }
  if (balance === undefined) return { label: '…', state: 'fine', hint: 'SMS Portal' }
  if (balance === null) return { label: '— SMS', state: 'fine', hint: 'SMS Portal balance unavailable' }
  return {
    label: `${count(balance)} SMS`,
    state: balance <= 0 ? 'empty' : balance < LOW_SMS_BALANCE ? 'low' : 'fine',
    hint: `SMS Portal: ${balance} credits${balance < LOW_SMS_BALANCE ? ' — low!' : ''}`,
  }
}

export function SmsBalanceChip() {
  const isOperator = isOperatorRole(useAuth().userRole)
  const canOpen = useCanOpen()(SECURITY)
  const { data, isError } = useQuery({
    ...smsBalance,
    enabled: isOperator,
    refetchInterval: ASK_EVERY_MS,
  })
  if (!isOperator) return null

  const { label, state, hint } = smsBalanceView(data, isError)
  const Icon = state === 'fine' ? MessageSquare : TriangleAlert
  const look = cn(
    buttonVariants({ variant: 'ghost', size: 'sm' }),
    'gap-1.5 px-2 text-xs tabular-nums max-md:hidden',
    state === 'fine' && 'text-muted-foreground',
    state === 'low' && 'text-warning',
    state === 'empty' && 'text-destructive',
  )
  return (
    <Tooltip content={hint}>
      {canOpen ? (
        <Link to={SECURITY} className={look}>
          <Icon aria-hidden /> {label}
        </Link>
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: its tooltip must be within reach of the keyboard
        <span tabIndex={0} className={look}>
          <Icon aria-hidden /> {label}
        </span>
      )}
    </Tooltip>
  )
}
