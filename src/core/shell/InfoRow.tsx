import type { ReactNode } from 'react'

/** One fact about the device, in a `<dl>`. */
export function InfoRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="flex items-start justify-between gap-4 border-b py-2 last:border-b-0">
      <dt className="shrink-0 text-muted-foreground">{label}</dt>
      <dd className="wrap-anywhere text-right font-medium">{value}</dd>
    </div>
  )
}
