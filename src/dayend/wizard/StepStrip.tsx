/*
 * Shows the steps of a wizard as a row of buttons and reports the one that is pressed. `done`
 * settles both which steps carry a tick and how far one may go, while `current` only marks where
 * one is. Both numbers belong to the parent, so a press changes nothing until it passes new ones.
 */
import { Check, type LucideIcon } from 'lucide-react'
import { cn } from '@/ui/cn'

interface StepStripProps {
  titles: readonly string[]
  /** In place of their numbers. */
  icons?: readonly LucideIcon[]
  /**
   * Counted from 0, like the step given to `onOpen`. What is shown and read aloud is one higher.
   */
  current: number
  /** How many are done, from the first on. */
  done: number
  onOpen: (step: number) => void
}

/**
 * With `done` at 2, steps 0 and 1 have a tick, step 2 can be opened as the next one due, and step
 * 3 onwards is disabled. Narrow screens show the title of the current step only, so the
 * `aria-label` names each step in full. Titles serve as keys and must differ.
 */
export function StepStrip({ titles, icons, current, done, onOpen }: StepStripProps) {
  return (
    <nav aria-label="Steps">
      <ol className="flex border-b">
        {titles.map((title, step) => (
          <li key={title} className={cn('min-w-0 grow', step === current && 'max-sm:grow-[3]')}>
            <button
              type="button"
              aria-current={step === current ? 'step' : undefined}
              aria-label={`Step ${step + 1}: ${title}${step < done ? ', done' : ''}`}
              disabled={step > done}
              onClick={() => onOpen(step)}
              className={cn(
                'pressable focus-ring -mb-px flex h-control w-full items-center justify-center gap-2 border-transparent border-b-2 px-1 text-muted-foreground',
                'enabled:hover:text-foreground aria-[current]:border-foreground aria-[current]:font-semibold aria-[current]:text-foreground disabled:opacity-60',
              )}
            >
              {step < done ? (
                <Check aria-hidden className="size-4 shrink-0" />
              ) : (
                <Sign icon={icons?.[step]} step={step} />
              )}
              <span className={cn('truncate', step !== current && 'max-sm:hidden')}>{title}</span>
            </button>
          </li>
        ))}
      </ol>
    </nav>
  )
}

/**
 * Drawn only for steps that are not done. If `icons` is shorter than `titles`, the steps beyond
 * its end fall back to their numbers.
 */
function Sign({ icon: Icon, step }: { icon: LucideIcon | undefined; step: number }) {
  if (Icon) return <Icon aria-hidden className="size-4 shrink-0" />
  return <span className="tabular-nums">{step + 1}</span>
}
