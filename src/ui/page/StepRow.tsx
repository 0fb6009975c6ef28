import { Check, type LucideIcon } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Progress } from '@/ui/figures/Progress'

interface StepRowProps {
  /** What the steps lead to, for those who can't see the bar. */
  label: string
  steps: readonly { key: string; label: string; Icon: LucideIcon }[]
  /** The first is 0. */
  current: number
}

/** How far somebody is who is led through a long form. */
export function StepRow({ label, steps, current }: StepRowProps) {
  return (
    <div className="grid gap-3">
      <ol className="flex justify-between gap-2">
        {steps.map(({ key, label, Icon }, index) => (
          <li
            key={key}
            aria-current={index === current ? 'step' : undefined}
            className={cn(
              'flex items-center gap-1.5 text-xs [&_svg]:size-4',
              index > current ? 'text-muted-foreground' : 'font-medium text-foreground',
            )}
          >
            {index < current ? <Check aria-hidden /> : <Icon aria-hidden />}
            <span className="max-sm:sr-only">{label}</span>
          </li>
        ))}
      </ol>
      <Progress label={label} value={current + 1} max={steps.length} />
    </div>
  )
}
