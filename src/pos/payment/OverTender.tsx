import { formatMoney } from '@/shared/money'
import { Button } from '@/ui/Button'
import type { StepProps } from './tenderChoice'

interface OverTenderProps extends StepProps {
  tendered: number
  change: number
}

/** More cash than the sale costs: what becomes of the rest. */
export function OverTender({ total, tendered, change, isBusy, complete, back }: OverTenderProps) {
  return (
    <div className="grid gap-5">
      <div className="grid gap-1 text-center">
        <p className="text-muted-foreground">
          Customer tendered {formatMoney(tendered)} for {formatMoney(total)}
        </p>
        <p className="font-semibold text-xl">Over-tender: {formatMoney(change)}</p>
        <p>Is the extra amount change or a tip?</p>
      </div>
      <div className="grid gap-3 sm:grid-cols-[2fr_1fr]">
        <Button
          autoFocus
          disabled={isBusy}
          className="h-40 flex-col gap-1 rounded-lg text-xl"
          onClick={() => complete({ paymentMethod: 'cash', cashTendered: tendered })}
        >
          Give Change
          <span className="font-bold text-6xl tabular-nums leading-none tracking-tight">
            {formatMoney(change)}
          </span>
        </Button>
        <Button
          variant="outline"
          disabled={isBusy}
          className="h-40 flex-col gap-1 rounded-lg text-lg"
          onClick={() => complete({ paymentMethod: 'cash', cashTendered: tendered, tipAmount: change })}
        >
          Add as Tip
          <span className="font-semibold text-2xl tabular-nums">{formatMoney(change)}</span>
        </Button>
      </div>
      <Button variant="outline" size="lg" className="justify-self-start" onClick={back}>
        Back
      </Button>
    </div>
  )
}
