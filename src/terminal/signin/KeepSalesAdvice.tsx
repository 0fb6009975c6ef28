import { useEffect } from 'react'
import { askToPersist, howToKeepSales, useDiskState } from '@/core/offline/diskRoom'

/** For whoever sets a till up: later nobody has the time. */
export function KeepSalesAdvice() {
  const { isKept } = useDiskState()
  useEffect(() => void askToPersist(), [])
  if (isKept !== false) return null
  return (
    <p role="note" className="mt-4 rounded-md border border-warning/40 bg-warning/10 px-3 py-2 text-sm">
      This browser doesn’t promise to keep unsent sales. {howToKeepSales()}
    </p>
  )
}
