import { formatSignedMoney } from '@/shared/money'
import { Button } from '@/ui/Button'
import { LargeAmount } from '@/ui/LargeAmount'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import type { SaleTotals } from '../cart/totals'

/** What isn't there while a hand-held till shows its goods. Then only this switch and the way to pay stay of the order. */
export const IN_ORDER = 'max-sm:in-data-[shows=goods]:hidden'

export interface GoodsOrOrderProps {
  totals: SaleTotals
  isOrderShown: boolean
  onShowOrder: (isShown: boolean) => void
}

/** A hand-held till has room for one of them. */
export function GoodsOrOrder({ totals, isOrderShown, onShowOrder }: GoodsOrOrderProps) {
  if (!useMediaQuery(PHONE)) return null
  const choice = (isOrder: boolean) =>
    ({
      variant: 'outline',
      'aria-pressed': isOrderShown === isOrder,
      onClick: () => onShowOrder(isOrder),
    }) as const
  return (
    <div className="flex gap-1">
      <Button {...choice(false)} className="h-14 px-3">
        Products
      </Button>
      <Button {...choice(true)} className="h-14 min-w-0 flex-1 justify-between px-3 tabular-nums">
        Order {Number(totals.itemCount.toFixed(3)) || ''}
        <LargeAmount className="text-2xl tracking-tight">{formatSignedMoney(totals.total)}</LargeAmount>
      </Button>
    </div>
  )
}
