/*
 * Switches a hand-held till between products and order, through isOrderShown in the till's screen
 * state.
 */
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { LargeAmount } from '@/ui/figures/LargeAmount'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { useTill, useTillCart, useTillState } from '../useTill'

/** A hand-held till has room for one of them. Elsewhere this is never drawn again. */
export function GoodsOrOrder() {
  const till = useTill()
  const isHandheld = useMediaQuery(PHONE)
  const isOrderShown = useTillState(({ screen }) => screen.isOrderShown)
  const { itemCount, total } = useTillCart(isHandheld).totals
  if (!isHandheld) return null
  // Each button sets its own side instead of toggling, so a second press changes nothing.
  const choice = (isOrder: boolean) =>
    ({
      variant: 'outline',
      'aria-pressed': isOrderShown === isOrder,
      onClick: () => till.change('screen', { isOrderShown: isOrder }),
    }) as const
  // Rounding to three decimals hides the remainders of adding weights: 0.1 + 0.2 is shown as 0.3.
  // A count of 0 leaves the figure out.
  return (
    <div className="flex gap-1">
      <Button {...choice(false)} className="h-14 px-3">
        Products
      </Button>
      <Button {...choice(true)} className="h-14 min-w-0 flex-1 justify-between px-3 tabular-nums">
        Order {Number(itemCount.toFixed(3)) || ''}
        <LargeAmount className="text-2xl tracking-tight">{money(total)}</LargeAmount>
      </Button>
    </div>
  )
}
