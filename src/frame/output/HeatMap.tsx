import type { CSSProperties, ReactNode } from 'react'
import { type ChartRow, chartNumber, chartText } from './chartValues'

interface HeatMapProps {
  rows: readonly ChartRow[]
  rowKey: string
  cellKeys: readonly { key: string; label: string }[]
  currency?: boolean
}

/** Black or white, whichever can be read there: in a company's own colours, a fixed step would hide some figures. */
const READABLE = {
  '--pale': 'clamp(0, (y - 0.18) * 100000, 1)',
  color:
    'color(from var(--cell) xyz-d65 calc(0.95 * (1 - var(--pale))) calc(1 - var(--pale)) calc(1.089 * (1 - var(--pale))))',
}

function cellStyle(value: number, most: number): CSSProperties | undefined {
  if (value === 0) return
  const share = Math.max(0, value / most) * 0.85 + 0.08
  return {
    '--cell': `color-mix(in srgb, var(--primary-fill) ${(share * 100).toFixed(1)}%, var(--card-base))`,
    background: 'var(--cell)',
    ...READABLE,
  } as CSSProperties
}

/** Figures on a ground that is the stronger the larger they are. */
export function HeatMap({ rows, rowKey, cellKeys, currency }: HeatMapProps) {
  const most = Math.max(1, ...rows.flatMap((row) => cellKeys.map(({ key }) => chartNumber(row[key]))))
  const columns = `minmax(5rem, auto) repeat(${cellKeys.length}, minmax(max-content, 1fr))`
  return (
    <div className="overflow-x-auto">
      <div className="grid gap-px text-center text-xs tabular-nums" style={{ gridTemplateColumns: columns }}>
        <span className="py-1 text-left text-muted-foreground">{rowKey}</span>
        {cellKeys.map(({ key, label }) => (
          <span key={key} className="py-1 text-muted-foreground">
            {label}
          </span>
        ))}
        {rows.map((row) => (
          <HeatMapRow key={String(row[rowKey])} name={String(row[rowKey] ?? '')}>
            {cellKeys.map(({ key, label }) => {
              const value = chartNumber(row[key])
              const text = chartText(value, currency)
              return (
                <span
                  key={key}
                  title={`${row[rowKey]}, ${label}: ${text}`}
                  className="whitespace-nowrap px-1 py-1.5 [print-color-adjust:exact]"
                  style={cellStyle(value, most)}
                >
                  {value > 0 ? text : '·'}
                </span>
              )
            })}
          </HeatMapRow>
        ))}
      </div>
    </div>
  )
}

function HeatMapRow({ name, children }: { name: string; children: ReactNode }) {
  return (
    <>
      <span className="py-1.5 pr-2 text-left font-medium">{name}</span>
      {children}
    </>
  )
}
