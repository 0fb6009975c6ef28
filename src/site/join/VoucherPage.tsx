/*
 * Shows the voucher behind a link: its value, and either the code to present in store or the
 * reason there is none. `VoucherPage` runs the `read` it is given and chooses between skeleton,
 * problem and `Voucher`, which draws the reply without further requests.
 */
import { day } from '@/shared/officeText'
import { Badge } from '@/ui/figures/Badge'
import { PageHeading } from '@/ui/page/PageHeading'
import { Skeleton } from '@/ui/page/Skeleton'
import { isRefused, type LinkedVoucher } from './customerAppApi'
import { JoinFrame, JoinProblem } from './JoinFrame'
import { useAnswer } from './useAnswer'

/**
 * Labels for vouchers that can't be used any more. A status not listed here is shown as "Link
 * expired".
 */
const SPENT: Record<string, string> = {
  redeemed: 'Already used',
  replaced: 'Replaced by a newer voucher',
}

export interface VoucherPageProps {
  read: () => Promise<LinkedVoucher>
}

/** What a voucher is worth, for whoever holds its link. */
export function VoucherPage({ read }: VoucherPageProps) {
  const { data: voucher, error, isLoading } = useAnswer(read)
  return (
    <JoinFrame>
      <header className="grid gap-1">
        <PageHeading className="font-semibold text-xl">Your store credit voucher</PageHeading>
        <p className="text-muted-foreground">Present this code in store. It can be used once.</p>
      </header>
      {isLoading && (
        <div role="status" aria-label="Loading">
          <Skeleton className="h-36" />
        </div>
      )}
      {error !== undefined && <JoinProblem text={problemOf(error)} />}
      {voucher && <Voucher {...voucher} />}
    </JoinFrame>
  )
}

/**
 * A refusal by the server is told in its own words, any other failure in a general one.
 */
const problemOf = (error: unknown) =>
  isRefused(error) ? error.message : 'This link could not be opened. Please try again.'

/**
 * The code appears only when the status is `available` and a code has come with it. A used voucher
 * shows its label even if the reply still carries the code, and an available one without a code
 * reads "Link expired".
 */
function Voucher({ amount, status, code, reissueAvailable, valueExpiresAt, notice }: LinkedVoucher) {
  return (
    <>
      <div className="grid justify-items-center gap-3 rounded-lg border px-4 py-6 text-center">
        <p>
          <span className="block text-muted-foreground">Value</span>
          <span className="font-semibold text-3xl tabular-nums">
            {formatMinorAmount(amount?.minor, amount?.currency)}
          </span>
        </p>
        {status === 'available' && code ? (
          <p className="select-all break-all font-mono font-semibold text-2xl tracking-wider">{code}</p>
        ) : (
          <Badge variant="secondary">{SPENT[status] ?? 'Link expired'}</Badge>
        )}
      </div>
      {status !== 'available' && reissueAvailable && (
        <p>
          Your value is still safe. Contact support and a new secure link will be sent to your mobile number
          at no cost.
        </p>
      )}
      {valueExpiresAt && <p>Value valid until {day(valueExpiresAt)}.</p>}
      {notice && <p className="text-muted-foreground text-xs">{notice}</p>}
    </>
  )
}

/**
 * Amounts come in hundredths: 123456 with `ZAR` gives `R 1234.56`, 0 with `USD` gives `USD 0.00`.
 * The defaults step in for undefined, so a voucher without an amount reads `R 0.00`.
 */
function formatMinorAmount(minor = 0, currency = 'ZAR'): string {
  return `${currency === 'ZAR' ? 'R' : currency} ${(minor / 100).toFixed(2)}`
}
