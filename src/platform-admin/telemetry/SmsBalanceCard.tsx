import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { LOW_SMS_BALANCE, smsBalance } from '@/backoffice/sandbox/SmsBalanceChip'
import { failureText } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

/** The credit at the gateway that sends the codes people sign in with. */
export function SmsBalanceCard() {
  const { data: balance, error, isFetching, refetch } = useQuery(smsBalance)
  const isLow = typeof balance === 'number' && balance < LOW_SMS_BALANCE
  return (
    <section aria-label="SMS Portal Balance" className="min-w-0">
      <div className="flex items-center gap-2">
        <h2 className="font-semibold">SMS Portal Balance</h2>
        {error ? (
          <p className="text-destructive">{failureText(error)}</p>
        ) : (
          <p className={cn('tabular-nums', isLow && 'text-destructive')}>
            <b>{balance === undefined ? '…' : count(balance)}</b> credits
          </p>
        )}
        <Button
          size="sm"
          variant="ghost"
          aria-label="Refresh SMS balance"
          title="Refresh"
          disabled={isFetching}
          onClick={() => refetch()}
        >
          <RefreshCw className={cn(isFetching && 'animate-spin')} />
        </Button>
      </div>
      <p className={cn('text-xs', isLow ? 'text-destructive' : 'text-muted-foreground')}>
        {isLow ? 'Low balance — top up to avoid OTP failures.' : 'Used for OTP delivery and MFA codes'}
      </p>
    </section>
  )
}
