import type { ComponentProps } from 'react'
import { formatMoney } from '@/shared/money'
import { cn } from '@/ui/cn'
import './display.css'

/** "R 42.00", on one line. */
export const displayAmount = (amount: number): string =>
  (amount < 0 ? '-' : '') + formatMoney(Math.abs(amount), { prefix: 'R\u00a0' })

/**
 * A whole screen that customers look at. Everything on it is measured by its text, which grows with the screen and can be
 * read from a metre away on the smallest.
 */
export const DisplayScreen = ({ className, ...props }: ComponentProps<'div'>) => (
  <div
    {...props}
    className={cn(
      'dark fixed inset-0 flex cursor-none select-none flex-col overflow-hidden bg-background p-[1.5em] text-[max(1.5rem,min(3.4vw,4.2vh))] [--figures:95vw] portrait:text-[4.2vw] portrait:[--figures:130vw] text-foreground leading-[1.25]',
      className,
    )}
  />
)

interface DisplayFigureProps {
  amount: number
  /** How many lines of text it is high. */
  size: number
  className?: string
}

/** An amount that is read from afar. A long one is written smaller, so that it stays on its line. */
export function DisplayFigure({ amount, size, className }: DisplayFigureProps) {
  const text = displayAmount(amount)
  return (
    <span
      className={cn(
        'inline-block whitespace-nowrap font-semibold tabular-nums leading-none tracking-tight',
        className,
      )}
      style={{ fontSize: `min(${size}em, calc(var(--figures) / ${text.length}))` }}
    >
      {text}
    </span>
  )
}

interface BusinessLogoProps {
  businessName: string
  logoUrl: string | null
  className?: string
}

/** Logos are drawn for white paper. */
export function BusinessLogo({ businessName, logoUrl, className }: BusinessLogoProps) {
  const square = cn('size-[2.6em] shrink-0 rounded-[0.5em] bg-white', className)
  if (logoUrl) return <img src={logoUrl} alt="" className={cn(square, 'object-contain p-[0.25em]')} />
  return (
    <span aria-hidden className={cn(square, 'grid place-content-center font-semibold text-neutral-900')}>
      <span className="text-[1.5em] leading-none">{businessName.trim().charAt(0).toUpperCase()}</span>
    </span>
  )
}

/** Behind a screen without a picture. */
export const Glow = ({ className }: { className?: string }) => (
  <div aria-hidden className={cn('absolute inset-0 overflow-hidden', className)}>
    <div className="display-glow absolute -inset-1/4" />
  </div>
)
