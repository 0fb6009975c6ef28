import { Download } from 'lucide-react'
import type { ReactNode } from 'react'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { type ListFile, saveList } from '@/ui/dataTable/saveList'

interface ReportHeadProps {
  note?: string
  /** What the report is narrowed by. */
  children?: ReactNode
  /** Undefined while there is nothing to export. */
  file: (() => ListFile) | undefined
  exportLabel?: string
}

/** Above a report: what it says, what narrows it, and its file. */
export function ReportHead({ note, children, file, exportLabel = 'Export' }: ReportHeadProps) {
  return (
    <div className="grid grid-cols-1 gap-3">
      {note && <p className="text-pretty text-muted-foreground">{note}</p>}
      <div className="flex flex-wrap items-center gap-2 print:hidden">
        {children}
        <ExportButtons
          className="ml-auto"
          disabled={!file}
          onExport={(format) => file && saveList(file(), format)}
        >
          <Download /> {exportLabel}
        </ExportButtons>
      </div>
    </div>
  )
}
