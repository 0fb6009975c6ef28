import type { ReactNode } from 'react'

type FigureProps = {
  label: string
  value: ReactNode
  /** What the value is measured against. A figure without it doesn't inform. */
  note: ReactNode
}

/** Figures stand side by side in a `FigureRow`, parted by lines and not boxed. */
export function Figure({ label, value, note }: FigureProps) {
  return (
    <div className="min-w-0 border-hairline px-4 py-3 first:pl-0 max-lg:odd:pl-0 max-lg:even:border-l max-lg:nth-[n+3]:border-t lg:not-first:border-l lg:px-6 lg:py-1">
      <dt className="text-muted-foreground">{label}</dt>
      <dd>
        <p className="font-semibold text-xl tabular-nums leading-8 tracking-[-0.02em] sm:text-[1.75rem] sm:leading-10">
          {value}
        </p>
        <p className="text-muted-foreground text-xs tabular-nums">{note}</p>
      </dd>
    </div>
  )
}

export function FigureRow({ children }: { children: ReactNode }) {
  return <dl className="grid grid-cols-2 lg:grid-cols-4">{children}</dl>
}
