import { useState } from 'react'
import { useAddress } from '@/ui/useAddress'
import { type PeriodPresetKey, periodPresetRange } from '../output/periodPresets'

/** The days of a report. They stand in the address, so a link opens what its sender has seen. */
export function useReportPeriod(initial: PeriodPresetKey) {
  const [params, change] = useAddress()
  const [usual] = useState(() => periodPresetRange(initial)!)
  // The cash-up links to one day.
  const day = params.get('date')
  return {
    from: params.get('from') ?? day ?? usual.from,
    to: params.get('to') ?? day ?? usual.to,
    set: (from: string, to: string) =>
      change((now) => {
        now.delete('date')
        now.set('from', from)
        now.set('to', to)
      }),
  }
}
