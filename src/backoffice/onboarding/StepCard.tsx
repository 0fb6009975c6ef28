/*
 * Draws one onboarding step as a list item, with its icon, label and description and, at the end,
 * either buttons or a badge. The state passed in decides the look: an open step offers buttons,
 * while a done or skipped one is struck through and carries a badge. The card keeps no state of
 * its own; clicks go straight to the caller's handlers.
 */
import {
  Check,
  CirclePlay,
  CreditCard,
  type LucideIcon,
  Package,
  ShoppingCart,
  SkipForward,
  Users,
  Warehouse,
} from 'lucide-react'
import type { OnboardingStep, StepKey } from '@/frame/onboarding/checklist'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Tooltip } from '@/ui/layers/Tooltip'
import { Card } from '@/ui/page/Card'

/**
 * Typed as a full Record, so a step key added to the checklist doesn't compile until it has an
 * icon here.
 */
const ICONS: Record<StepKey, LucideIcon> = {
  add_product: Package,
  add_staff: Users,
  configure_payments: CreditCard,
  add_stock: Warehouse,
  make_first_sale: ShoppingCart,
  watch_setup_video: CirclePlay,
}

interface StepCardProps {
  step: OnboardingStep
  state: 'open' | 'done' | 'skipped'
  /**
   * Disables only "Not needed"; "Set up" stays usable meanwhile.
   */
  isBusy: boolean
  /**
   * Can be reached only from an open step that has a notNeeded text, which its tooltip shows.
   */
  onSkip: () => void
  /** Missing where the user can't open the page on which the step is done. */
  onSetUp?: () => void
}

export function StepCard({ step, state, isBusy, onSkip, onSetUp }: StepCardProps) {
  // The state goes before the step's own icon: add_stock shows the warehouse only while it is
  // open, then the check mark or the skip arrow.
  const Icon = state === 'done' ? Check : state === 'skipped' ? SkipForward : ICONS[step.key]
  return (
    <li>
      <Card className="flex flex-wrap items-center gap-3 p-3">
        <span
          className={cn(
            'grid size-10 shrink-0 place-items-center rounded-md [&_svg]:size-5',
            state === 'done' ? 'bg-success/12 text-success' : 'bg-muted text-muted-foreground',
          )}
        >
          <Icon aria-hidden />
        </span>
        <div className="min-w-0 flex-1 basis-36">
          <h3 className={cn('font-medium', state !== 'open' && 'text-muted-foreground line-through')}>
            {step.label}
          </h3>
          <p className="text-muted-foreground text-xs">{step.description}</p>
        </div>
        {state === 'open' ? (
          <div className="ml-auto flex gap-2">
            {'notNeeded' in step && (
              <Tooltip content={step.notNeeded}>
                <Button variant="ghost" size="sm" disabled={isBusy} onClick={onSkip}>
                  Not needed
                </Button>
              </Tooltip>
            )}
            {onSetUp && (
              <Button variant="outline" size="sm" onClick={onSetUp}>
                Set up
              </Button>
            )}
          </div>
        ) : (
          <Badge variant={state === 'done' ? 'success' : 'secondary'}>
            {state === 'done' ? 'Done' : 'Skipped'}
          </Badge>
        )}
      </Card>
    </li>
  )
}
