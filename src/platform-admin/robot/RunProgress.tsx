/*
 * Shows how far a run has got: a line with the current step, the time and the percentage, over a
 * progress bar. Tile, a label above a large value, is for the figures that go with it. Neither
 * keeps state; the caller passes new values as the run goes on.
 */
import { Clock, Loader2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Progress } from '@/ui/figures/Progress'
import { elapsedText } from './useElapsed'

interface RunProgressProps {
  isRunning: boolean
  /** What it is doing, or what has become of it. */
  children: ReactNode
  elapsed: number
  /**
   * In percent. The text is rounded while the bar gets the exact value, so 41.6 reads 42%.
   */
  progress: number
}

export function RunProgress({ isRunning, children, elapsed, progress }: RunProgressProps) {
  return (
    <div className="grid gap-2">
      <p className="flex items-center gap-2 font-medium">
        {isRunning && <Loader2 aria-hidden className="size-4 shrink-0 animate-spin" />}
        <span role="status" className="min-w-0 grow">
          {children}
        </span>
        <span className="flex items-center gap-1.5 text-muted-foreground tabular-nums">
          <Clock aria-hidden className="size-4" />
          {elapsedText(elapsed)}
          <span className="w-10 text-right">{Math.round(progress)}%</span>
        </span>
      </p>
      <Progress label="Robot Test" value={progress} />
    </div>
  )
}

/**
 * Renders a dt and a dd, so it has to stand inside a dl.
 */
export function Tile({ label, value, className }: { label: string; value: ReactNode; className?: string }) {
  return (
    <div className="rounded-md border border-hairline px-3 py-2">
      <dt className="text-muted-foreground text-xs">{label}</dt>
      <dd className={className}>
        <span className="font-semibold text-xl tabular-nums">{value}</span>
      </dd>
    </div>
  )
}
