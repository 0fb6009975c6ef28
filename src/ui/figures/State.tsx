import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { TINTED, type Tone, toneOfWord } from '@/ui/figures/tones'

const NEEDS = { soon: 'warning', now: 'destructive' } as const

type StateProps = {
  /** Somebody has to see to it. */
  needs?: keyof typeof NEEDS
  /** For a state that is good to know and needs nobody. By itself what its word means on every page. */
  tone?: Tone
  children: ReactNode
}

/** A state in a word, as a badge. Beside the colour a dot marks what needs somebody, for who can't tell colours apart. */
export function State({ needs, tone = needs && NEEDS[needs], children }: StateProps) {
  const meaning = tone ?? (typeof children === 'string' ? toneOfWord(children) : undefined)
  return (
    <span
      className={cn(
        'inline-flex max-w-full items-center gap-1.5 whitespace-nowrap rounded-full px-2 font-medium text-xs leading-5',
        '[&_svg]:mr-1 [&_svg]:inline [&_svg]:size-3 [&_svg]:align-[-0.125em]',
        meaning ? TINTED[meaning] : 'bg-foreground/6 text-muted-foreground',
        // What is as it should be has no colour on a till.
        !tone && 'till:text-muted-foreground',
        // Among figures it is one of them, digit under digit.
        '[td.text-right_&]:bg-transparent [td.text-right_&]:px-0 [td.text-right_&]:text-control',
        // What can be pressed on a till is a filled block, so a word there stands without one, in the size of its line.
        'till:bg-transparent till:px-0 till:font-normal till:text-[length:inherit] till:leading-[inherit]',
      )}
    >
      {needs && <span aria-hidden className="size-1.5 shrink-0 rounded-full bg-current" />}
      <span className="inline-block truncate first-letter:uppercase till:first-letter:normal-case">
        {children}
      </span>
    </span>
  )
}
