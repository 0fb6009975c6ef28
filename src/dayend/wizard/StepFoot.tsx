import { CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { FootBar } from '@/ui/page/FootBar'

interface StepFootProps {
  onBack?: () => void
  /** What this step has settled, once it is done: it is left with "Next" then. */
  done?: string | false
  /** Why the step can't be finished yet. */
  reason?: string | null
  /** What else can be done here, before the main action. */
  children?: ReactNode
  action: string
  disabled?: boolean
  destructive?: boolean
  onAction: () => void
}

/** Each step ends in the same corner, so that nobody looks for the button at two in the morning. */
export function StepFoot({
  onBack,
  done,
  reason,
  children,
  action,
  disabled,
  destructive,
  onAction,
}: StepFootProps) {
  return (
    <FootBar className="-mx-4 flex-wrap py-2 lg:-mx-6 max-sm:mx-0">
      {onBack && (
        <Button variant="outline" onClick={onBack}>
          Back
        </Button>
      )}
      <p className="mr-auto min-w-0 basis-40 grow text-pretty text-muted-foreground max-sm:order-first max-sm:basis-full max-sm:empty:hidden">
        {reason ??
          (done && (
            <span className="flex items-center gap-2 font-medium text-success">
              <CircleCheck aria-hidden className="size-4 shrink-0" />
              {done}
            </span>
          ))}
      </p>
      {children}
      <Button
        variant={destructive ? 'destructive' : 'default'}
        title={reason ?? undefined}
        className="max-sm:grow"
        disabled={disabled}
        onClick={onAction}
      >
        {done ? 'Next' : action}
      </Button>
    </FootBar>
  )
}
