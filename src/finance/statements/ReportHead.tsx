import { Download } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'

interface ReportHeadProps {
  note?: string
  /** What the report is narrowed by. */
  children?: ReactNode
  /** Undefined while there is nothing to export. */
  onExport: (() => void) | undefined
  exportLabel?: string
}

/** Above a report: what it says, what narrows it, and its file. */
export function ReportHead({ note, children, onExport, exportLabel = 'Export' }: ReportHeadProps) {
  return (
    <div className="grid grid-cols-1 gap-3">
      {note && <p className="text-pretty text-muted-foreground">{note}</p>}
      <div className="flex flex-wrap items-center gap-2 print:hidden">
        {children}
        <Button variant="outline" className="ml-auto" disabled={!onExport} onClick={onExport}>
          <Download /> {exportLabel}
        </Button>
      </div>
    </div>
  )
}
