import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime } from '@/shared/officeText'
import { usePrinting } from '@/ui/usePrinting'

/** What narrows the page says so in words, for the controls themselves don't stand on paper. */
function readFilters(): string[] {
  const controls = document.querySelectorAll<HTMLElement>('main [data-printed]')
  return [...controls].map(({ dataset }) => dataset.printed!)
}

function Heading() {
  const { tenantName, branchName } = usePortalContext().context
  const [filters] = useState(readFilters)
  return (
    <div className="border-b pb-2 text-xs">
      <p className="flex justify-between gap-4">
        <span className="font-semibold">{[tenantName, branchName].filter(Boolean).join(', ')}</span>
        <span>{dateTime(Date.now())}</span>
      </p>
      {filters.length > 0 && <p>{filters.join(' · ')}</p>}
    </div>
  )
}

/** Stands on paper only: whose figures these are, what they are narrowed to, and when they were printed. */
export function PrintHeading() {
  return usePrinting() && <Heading />
}
