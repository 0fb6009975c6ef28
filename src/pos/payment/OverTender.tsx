import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { LargeAmount } from '@/ui/figures/LargeAmount'
import type { StepProps } from './tenderChoice'

interface OverTenderProps extends StepProps {
  tendered: number
  change: number
}

/** More cash than the sale costs: what becomes of the rest. */
export function OverTender({ total, tendered, change, isBusy, complete, back }: OverTenderProps) {
  return (
    <div className="grid flex-1 gap-4 max-sm:grid-rows-[1fr_auto_auto] sm:grid-cols-[1fr_22.9375rem] sm:grid-rows-[1fr_auto] sm:gap-x-6">
      <div className="grid content-end gap-1 text-lg sm:col-span-2">
        <p className="text-muted-foreground">
          Customer tendered {money(tendered)} for {money(total)}
        </p>
        <p className="font-semibold text-3xl tabular-nums tracking-tight">Over-tender: {money(change)}</p>
        <p>Is the extra amount change or a tip?</p>
      </div>
      {/* What is nearly always the answer lies where the last touch was. */}
      <Button
        autoFocus
        disabled={isBusy}
        className="h-44 flex-col gap-2 text-2xl max-sm:order-last sm:col-start-2 sm:row-start-2"
        onClick={() => complete({ paymentMethod: 'cash', cashTendered: tendered })}
      >
        Give Change
        <LargeAmount className="w-full flex-none text-center text-7xl leading-none tracking-tighter">
          {money(change)}
        </LargeAmount>
      </Button>
      <div className="flex items-end justify-between gap-2 sm:col-start-1 sm:row-start-2">
        <Button variant="outline" className="h-18 px-8 text-lg" onClick={back}>
          Back
        </Button>
        <Button
          variant="outline"
          disabled={isBusy}
          className="h-18 flex-col gap-0 px-8 text-lg"
          onClick={() => complete({ paymentMethod: 'cash', cashTendered: tendered, tipAmount: change })}
        >
          Add as Tip
          <span className="text-muted-foreground tabular-nums">{money(change)}</span>
        </Button>
      </div>
    </div>
  )
}
