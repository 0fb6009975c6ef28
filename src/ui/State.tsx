import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

const NEEDS = {
  soon: ['text-warning', 'bg-warning'],
  now: ['text-destructive', 'bg-destructive'],
}

/** A state in a word. Only one that needs somebody has a colour, and a dot for who can't tell colours apart. */
export function State({ needs, children }: { needs?: keyof typeof NEEDS; children: ReactNode }) {
  const [text, dot] = needs ? NEEDS[needs] : ['text-muted-foreground']
  return (
    <span className={cn('inline-flex items-baseline gap-1.5 whitespace-nowrap', text)}>
      {dot && <span aria-hidden className={cn('size-1.5 shrink-0 -translate-y-px rounded-full', dot)} />}
      {children}
    </span>
  )
}
