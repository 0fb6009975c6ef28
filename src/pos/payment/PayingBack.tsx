import type { PaidBack } from '@/sale/payingBack'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { CashOrCard } from './TenderStep'
import type { StepProps } from './tenderChoice'

const PLACES = {
  paid_online: 'was paid in the web shop: refund it there',
  account: 'goes back to the account',
  wallet: 'goes back to the app wallet',
  voucher: 'goes back on a voucher, which prints with the receipt',
} as const

/** The customer gets money. Only what doesn't go back to where it came from is put into his hand. */
export function PayingBack({
  rest,
  isBusy,
  complete,
  ...credits
}: PaidBack & Pick<StepProps, 'isBusy' | 'complete'>) {
  return (
    <div className="flex flex-1 flex-col items-end justify-end gap-4">
      <ul className="grid gap-1 text-lg tabular-nums">
        {Object.entries(PLACES).map(([place, text]) => {
          const amount = credits[place as keyof typeof PLACES]
          return amount > 0 && <li key={place}>{`${money(amount)} ${text}`}</li>
        })}
      </ul>
      {rest > 0 ? (
        <div className="flex w-full justify-end">
          <CashOrCard disabled={isBusy} onChoose={(paymentMethod) => complete({ paymentMethod })} />
        </div>
      ) : (
        <Button
          autoFocus
          disabled={isBusy}
          className="h-18 w-full text-2xl sm:w-[22.9375rem]"
          onClick={() => complete({ paymentMethod: 'cash' })}
        >
          Complete Refund
        </Button>
      )}
    </div>
  )
}
