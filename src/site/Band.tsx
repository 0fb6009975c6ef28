import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface BandProps extends ComponentProps<'section'> {
  tone: 'navy' | 'white' | 'grey'
  /** Around the content, which keeps to the middle of a wide window. */
  inner?: string
}

/** One band of a public page, from edge to edge. The kit's colours follow its tone. */
export function Band({ tone, className, inner, children, ...props }: BandProps) {
  return (
    <section
      data-theme={tone}
      className={cn('scroll-mt-2 bg-background px-4 py-16 sm:px-6 lg:py-24', className)}
      {...props}
    >
      <div className={cn('mx-auto max-w-7xl', inner)}>{children}</div>
    </section>
  )
}

interface BandHeadingProps {
  over: string
  children: ReactNode
  lead?: ReactNode
}

export function BandHeading({ over, children, lead }: BandHeadingProps) {
  return (
    <header className="mx-auto mb-10 grid max-w-3xl gap-3 text-center lg:mb-14">
      <p className="font-semibold text-primary text-sm uppercase tracking-widest">{over}</p>
      <h2 className="text-balance site-heading font-bold sm:text-4xl">{children}</h2>
      {lead && <p className="text-balance text-lg text-muted-foreground">{lead}</p>}
    </header>
  )
}
