import { useState } from 'react'
import { type PeriodPresetKey, periodPresetRange } from '@/frame/output/periodPresets'
import { readDay } from '@/ui/fields/dateText'
import { useAddress } from '@/ui/useAddress'

/** The days of a report. They stand in the address, so a link opens what its sender has seen. */
export function useReportPeriod(initial: PeriodPresetKey) {
  const [params, change] = useAddress()
  const [usual] = useState(() => periodPresetRange(initial)!)
  // Addresses are typed and cut off: what is no day is none.
  const dayOf = (name: string) => readDay(params.get(name) ?? '')
  // The cash-up links to one day.
  const day = dayOf('date')
  return {
    from: dayOf('from') ?? day ?? usual.from,
    to: dayOf('to') ?? day ?? usual.to,
    set: (from: string, to: string) =>
      change((now) => {
        now.delete('date')
        now.set('from', from)
        now.set('to', to)
      }),
  }
}
