import type { ReactNode } from 'react'

/** One group of the gallery; every example in it stands under its own small caption. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid gap-4">
      <h2 className="font-semibold text-lg">{title}</h2>
      <div className="grid items-start gap-x-6 gap-y-5 md:grid-cols-2">{children}</div>
    </section>
  )
}

export function Example({
  title,
  wide = false,
  children,
}: {
  title: string
  wide?: boolean
  children: ReactNode
}) {
  return (
    <div className={wide ? 'grid min-w-0 grid-cols-1 gap-2 md:col-span-2' : 'grid min-w-0 grid-cols-1 gap-2'}>
      <p className="text-muted-foreground text-xs">{title}</p>
      {children}
    </div>
  )
}
