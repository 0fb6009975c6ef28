import { Check, ChevronRight, X } from 'lucide-react'
import { money } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import type { BalanceCheck } from './balances'

/** One figure against another. It opens what makes them differ. */
export function BalanceCheckTile({ check, onOpen }: { check: BalanceCheck; onOpen?: () => void }) {
  const { label, value, hint, ok } = check
  const Mark = ok ? Check : X
  return (
    <button
      type="button"
      disabled={!onOpen}
      onClick={onOpen}
      className={cn(
        'focus-ring grid min-w-0 content-start gap-0.5 rounded-lg border p-3 text-left',
        ok
          ? 'border-success/35 enabled:hover:bg-success/6'
          : 'border-destructive/40 bg-destructive/5 enabled:hover:bg-destructive/10',
      )}
    >
      <span className="flex items-center justify-between gap-2 font-medium text-muted-foreground text-xs uppercase tracking-wide">
        {label}
        <Mark
          role="img"
          aria-label={ok ? 'agrees' : 'differs'}
          className={cn('size-4 shrink-0', ok ? 'text-success' : 'text-destructive')}
        />
      </span>
      <span className="font-semibold text-xl tabular-nums leading-7">
        {value === null ? '—' : money(value)}
      </span>
      <span className="text-muted-foreground text-xs tabular-nums">{hint}</span>
      {!ok && onOpen && (
        <span className="mt-1 flex items-center font-medium text-destructive text-xs">
          Tap to diagnose & fix <ChevronRight aria-hidden className="size-3.5" />
        </span>
      )}
    </button>
  )
}
