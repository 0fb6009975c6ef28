/*
 * Settles how a result, a severity and a score look, so that the lists, the figures and the dialog
 * agree. Each lookup has a fallback, which means a null or unknown value from the data still gets
 * a sign or a badge.
 */
import { CircleCheck, CircleX, type LucideIcon, TriangleAlert, Wrench } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Badge, type BadgeVariant } from '@/ui/figures/Badge'

type Sign = { Icon: LucideIcon; colour: string; label: string }

const WARNING: Sign = { Icon: TriangleAlert, colour: 'text-warning', label: 'Warning' }

/**
 * 'warning' has no entry on purpose of the lookup in ResultSign, which falls back to WARNING for
 * it as for any status not listed.
 */
const SIGNS: Partial<Record<string, Sign>> = {
  pass: { Icon: CircleCheck, colour: 'text-success', label: 'Passed' },
  fail: { Icon: CircleX, colour: 'text-destructive', label: 'Failed' },
  fix: { Icon: Wrench, colour: 'text-info', label: 'Fixed' },
}

export function ResultSign({ status, className }: { status: string | null; className?: string }) {
  const { Icon, colour, label } = SIGNS[status ?? ''] ?? WARNING
  return <Icon aria-label={label} className={cn('size-4 shrink-0', colour, className)} />
}

const SEVERITY_LOOKS: Partial<Record<string, BadgeVariant>> = {
  critical: 'destructive',
  high: 'destructive',
  low: 'outline',
}

/**
 * A severity without an entry gets the 'secondary' look, and null reads 'UNKNOWN'.
 */
export function SeverityBadge({ severity }: { severity: string | null }) {
  return (
    <Badge variant={SEVERITY_LOOKS[severity ?? ''] ?? 'secondary'}>
      {(severity ?? 'unknown').toUpperCase()}
    </Badge>
  )
}

/**
 * Both bounds belong to the better side: 90 is good and 89 fair, 70 is fair and 69 bad.
 */
const GOOD = 90
const FAIR = 70

/** The colour in which a score of 0 to 100 is written, and that of its bar. */
export function scoreColours(score: number): { text: string; bar: string } {
  if (score >= GOOD) return { text: 'text-success', bar: 'bg-success' }
  if (score >= FAIR) return { text: 'text-warning', bar: 'bg-warning' }
  return { text: 'text-destructive', bar: 'bg-destructive' }
}
