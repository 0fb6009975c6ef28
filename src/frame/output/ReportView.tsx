import { ChartColumn, Columns2, Table2 } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'

const MODES = [
  { value: 'chart', label: 'Chart', icon: ChartColumn },
  { value: 'table', label: 'Table', icon: Table2 },
  { value: 'both', label: 'Both', icon: Columns2 },
] as const

export type ReportViewMode = (typeof MODES)[number]['value']

interface ReportViewProps {
  /** Names the report, whose mode the device remembers. */
  storageKey: string
  chart: ReactNode
  table: ReactNode
  chartTitle?: string
  defaultMode?: ReportViewMode
}

/** Below this width a chart and a table make a long page. */
const NARROW = 768

function storedMode(key: string): ReportViewMode | undefined {
  try {
    const stored = localStorage.getItem(key)
    return MODES.find(({ value }) => value === stored)?.value
  } catch {
    return
  }
}

function storeMode(key: string, mode: ReportViewMode): void {
  try {
    localStorage.setItem(key, mode)
  } catch (error) {
    console.warn('The report opens in its first view again next time:', error)
  }
}

function useViewMode(key: string, first: ReportViewMode | undefined) {
  const [mode, setMode] = useState(
    () => storedMode(key) ?? first ?? (window.innerWidth < NARROW ? 'chart' : 'both'),
  )
  useEffect(() => storeMode(key, mode), [key, mode])
  return [mode, setMode] as const
}

/** A report as a picture, as figures, or both. */
export function ReportView({ storageKey, chart, table, chartTitle, defaultMode }: ReportViewProps) {
  const [mode, setMode] = useViewMode(`report-view:${storageKey}`, defaultMode)
  return (
    <div className="grid grid-cols-1 gap-3">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset draws its legend into its frame */}
      <div
        role="group"
        aria-label="View"
        className="flex justify-self-end rounded-md bg-muted p-0.5 print:hidden"
      >
        {MODES.map(({ value, label, icon: Icon }) => (
          <button
            key={value}
            type="button"
            aria-pressed={value === mode}
            onClick={() => setMode(value)}
            className="pressable focus-ring flex h-7 items-center gap-1.5 rounded-sm px-2.5 font-medium text-muted-foreground hover:text-foreground aria-pressed:bg-card aria-pressed:text-foreground aria-pressed:shadow-card pointer-coarse:h-control-sm"
          >
            <Icon aria-hidden className="size-4" /> {label}
          </button>
        ))}
      </div>
      {mode !== 'table' && (
        <figure className="break-inside-avoid rounded-lg border p-4">
          {chartTitle && <figcaption className="mb-3 font-semibold">{chartTitle}</figcaption>}
          {chart}
        </figure>
      )}
      {/* Paper is made of the table, also where only the chart is looked at. */}
      <div hidden={mode === 'chart'} className="min-w-0">
        {table}
      </div>
    </div>
  )
}
