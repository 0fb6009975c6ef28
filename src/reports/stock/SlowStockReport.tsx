/*
 * Shows the report on idle stock with a field for the number of days. What is typed and what is
 * asked are kept apart: the field may be empty or out of range, while title and query get a usable
 * number. The columns depend on whether one branch is chosen.
 */
import { useId, useState } from 'react'
import { NumberField } from '@/ui/fields/NumberField'
import { useSettled } from '@/ui/useSettled'
import type { ReportPlace } from '../center/catalogue'
import { ReportScreen } from '../report/ReportScreen'
import { SLOW_DEAD_STOCK, titleFor, USUAL_IDLE_DAYS } from './slowStock'

/**
 * Built once, outside the component, so that all renders share one array.
 */
const OF_ONE_BRANCH = SLOW_DEAD_STOCK.columns.filter(({ key }) => key !== 'branch')

/** Longer ago than any shop's first day, and still a number of days to the backend. */
const MOST_DAYS = 99_999

export default function SlowStockReport({ customerId, branchId }: ReportPlace) {
  const id = useId()
  const [typed, type] = useState<number | null>(USUAL_IDLE_DAYS)
  // An emptied field gives null. Null, 0 or 100,000 fail this test, and the report then uses 60
  // days while the field keeps its own content.
  const isDays = typed !== null && typed >= 1 && typed <= MOST_DAYS
  const days = useSettled(isDays ? typed : USUAL_IDLE_DAYS)
  return (
    <ReportScreen
      report={{
        ...SLOW_DEAD_STOCK,
        title: titleFor(days),
        columns: branchId ? OF_ONE_BRANCH : SLOW_DEAD_STOCK.columns,
      }}
      customerId={customerId}
      branchId={branchId}
      options={{ days }}
      controls={
        <div className="flex items-center gap-2">
          <label htmlFor={id}>Idle threshold (days):</label>
          <NumberField
            id={id}
            className="w-20"
            min={1}
            max={MOST_DAYS}
            decimals={0}
            value={typed}
            onValueChange={type}
          />
        </div>
      }
    />
  )
}
