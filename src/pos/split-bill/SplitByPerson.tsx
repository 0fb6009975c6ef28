/*
 * Divides the total into equal bills for a number of people that is raised and lowered by one. The
 * number is kept by the dialog; the bills follow from it on each render, and the same amounts that
 * are shown are handed over on confirming.
 */
import { Minus, Plus } from 'lucide-react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { equalBills } from './bills'
import type { SplitProps } from './SplitBillDialog'
import { SplitButton } from './SplitButton'

/**
 * The buttons stop only at exactly these limits, so the dialog's starting number has to lie
 * between them.
 */
const FEWEST = 2
const MOST = 20

const STEP = { variant: 'outline', className: 'size-18 [&_svg]:size-7' } as const

export function SplitByPerson({ total, onSplit, state: [people, setPeople] }: SplitProps<number>) {
  const bills = equalBills(total, people)
  // The second bill stands for all after the first, and with two people at least there is one.
  // R100 between three gives 33.34 and 33.33, so the line about the remainder appears.
  const [first, others] = bills
  return (
    <>
      <div className="grid flex-1 content-center justify-items-center gap-6 text-lg low:gap-2">
        <p>Split equally between</p>
        <div className="flex items-center gap-4">
          <Button
            {...STEP}
            aria-label="One person less"
            disabled={people === FEWEST}
            onClick={() => setPeople(people - 1)}
          >
            <Minus />
          </Button>
          <output className="w-28 text-center font-semibold text-7xl tabular-nums leading-none">
            {people}
          </output>
          <Button
            {...STEP}
            aria-label="One person more"
            disabled={people === MOST}
            onClick={() => setPeople(people + 1)}
          >
            <Plus />
          </Button>
        </div>
        <p>people</p>
        <div className="text-center" role="status">
          <p className="font-semibold text-4xl tabular-nums tracking-tight">{money(others)} each</p>
          {/* Keeps its place, so that nothing moves under a finger. */}
          <p className="min-h-7 text-muted-foreground tabular-nums">
            {first !== others && `Bill 1 pays ${money(first)} (includes remainder)`}
          </p>
        </div>
      </div>
      <SplitButton disabled={bills.some((amount) => amount <= 0)} onClick={() => onSplit(bills)}>
        Split {people} Ways
      </SplitButton>
    </>
  )
}
