/*
 * Small building blocks that the screens of the tour are put together from: headings, tiles,
 * boxes, marked lines and journal entries. They hold no state and show just what they are given.
 * TONES is the palette they share, and a caller names a tone instead of a colour.
 */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

/*
 * What the tour's drawn screens are made of. Nothing on them can be pressed.
 */

export const TONES = {
  good: 'text-emerald-400',
  warning: 'text-amber-400',
  bad: 'text-red-400',
  info: 'text-sky-400',
}

/**
 * Taken from the keys of TONES, so a tone added there can be used at once, and a misspelt one
 * fails to compile.
 */
export type Tone = keyof typeof TONES

export const MockHeading = ({ children }: { children: ReactNode }) => (
  <h3 className="flex flex-wrap items-center gap-2 font-semibold text-lg">{children}</h3>
)

/**
 * Takes exactly two strings as a single array, the place one came from and the place one is in;
 * the arrow goes between them.
 */
export const MockPath = ({ children }: { children: [string, string] }) => (
  <p className="flex flex-wrap items-center gap-1 text-muted-foreground text-sm">
    {children[0]} <ChevronRight aria-hidden className="size-4" /> {children[1]}
  </p>
)

/**
 * The value and the trend come as finished text. The tone colours the trend only, and it isn't
 * derived from the arrow or the sign in it.
 */
interface MockTileProps {
  label: string
  value: string
  trend: string
  tone: Tone
}

export const MockTile = ({ label, value, trend, tone }: MockTileProps) => (
  <div className="rounded-lg border bg-background p-3">
    <p className="text-muted-foreground text-sm">{label}</p>
    <p className="font-bold text-2xl tabular-nums">{value}</p>
    <p className={cn('text-sm', TONES[tone])}>{trend}</p>
  </div>
)

/**
 * Without a title there is no heading and no gap above the contents.
 */
export const MockBox = ({ title, children }: { title?: string; children: ReactNode }) => (
  <div className="rounded-lg border bg-background p-4">
    {title && <h4 className="mb-3 font-semibold">{title}</h4>}
    {children}
  </div>
)

/** Lines that begin with a coloured mark. */
export const MockPoints = ({ points }: { points: { tone: Tone; text: string; when?: string }[] }) => (
  <ul className="grid gap-3 text-sm">
    {points.map(({ tone, text, when }) => (
      <li key={text} className="flex gap-3">
        <span aria-hidden className={cn('mt-1.5 size-2 shrink-0 rounded-full bg-current', TONES[tone])} />
        <span>
          {when && <span className="mr-2 text-muted-foreground tabular-nums">{when}</span>}
          {text}
        </span>
      </li>
    ))}
  </ul>
)

/**
 * The amount is in rand and not in cents; cents are only put in when it is shown.
 */
export interface MockPosting {
  account: string
  amount: number
}

interface MockJournalProps {
  title: string
  head?: string
  debit: MockPosting
  credits: MockPosting[]
  foot?: string
}

/**
 * Always two decimals, so the amounts line up under each other: 4230 becomes R 4,230.00.
 */
const cents = (amount: number) =>
  `R ${amount.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`

/**
 * The debit comes first as Dr, then each credit as an indented Cr. The account is the key of its
 * line, so no account may occur twice in one entry. Nothing here adds up the amounts: the caller
 * has to see that the credits make up the debit.
 */
export const MockJournal = ({ title, head, debit, credits, foot }: MockJournalProps) => (
  <MockBox title={title}>
    <div className="grid gap-1.5 font-mono text-sm">
      {head && <p className="text-muted-foreground">{head}</p>}
      {[{ side: 'Dr', ...debit }, ...credits.map((credit) => ({ side: 'Cr', ...credit }))].map(
        ({ side, account, amount }) => (
          <p key={account} className="flex flex-wrap justify-between gap-x-4">
            <span className={cn(side === 'Cr' && 'pl-4')}>
              {side} {account}
            </span>
            <span className="ml-auto tabular-nums">{cents(amount)}</span>
          </p>
        ),
      )}
      {foot && <p className="text-muted-foreground">{foot}</p>}
    </div>
  </MockBox>
)
