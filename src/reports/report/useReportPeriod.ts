import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { type PeriodPresetKey, periodPresetRange } from '../output/periodPresets'

/** The days of a report. They stand in the address, so a link opens what its sender has seen. */
export function useReportPeriod(initial: PeriodPresetKey) {
  const [params, setParams] = useSearchParams()
  const [usual] = useState(() => periodPresetRange(initial)!)
  // The cash-up links to one day.
  const day = params.get('date')
  return {
    from: params.get('from') ?? day ?? usual.from,
    to: params.get('to') ?? day ?? usual.to,
    set: (from: string, to: string) =>
      setParams(
        (now) => {
          now.delete('date')
          now.set('from', from)
          now.set('to', to)
          return now
        },
        { replace: true },
      ),
  }
}
