import { useMutation, useQueryClient } from '@tanstack/react-query'
import { PartyPopper, Rocket, X } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { finishOnboarding, ONBOARDING_STEPS, openSteps } from '@/frame/onboarding/checklist'
import { failureText } from '@/shared/failures/failures'
import { Button, buttonVariants } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { notify } from '@/ui/layers/toast'
import { Card } from '@/ui/page/Card'
import { CHECKLIST_KEY, useChecklist } from './useChecklist'

const FAREWELLS = {
  finished: 'Onboarding finished — nicely done!',
  dismissed: "Onboarding dismissed — we won't show this again.",
}

/** How far a new company's set-up is, until its owner has finished or dismissed it. */
export function OnboardingChecklistWidget() {
  const { user } = useAuth()
  const { data: checklist } = useChecklist()
  const [isAsking, setIsAsking] = useState(false)
  const queryClient = useQueryClient()
  const finish = useMutation({
    mutationFn: (action: keyof typeof FAREWELLS) => finishOnboarding(user!, checklist!, action),
    onSuccess(_, action) {
      notify.success(FAREWELLS[action])
      setIsAsking(false)
      return queryClient.invalidateQueries({ queryKey: [CHECKLIST_KEY] })
    },
    onError: (error) => notify.error(`Could not update onboarding: ${failureText(error, 'Unknown error')}`),
  })
  if (!user || !checklist || checklist.completed_at) return null

  const total = ONBOARDING_STEPS.length
  const remaining = openSteps(checklist).length
  if (remaining === 0) {
    return (
      <Card className="flex flex-wrap items-center gap-x-4 gap-y-3 p-4">
        <PartyPopper aria-hidden className="size-6 shrink-0 text-success" />
        <div className="min-w-0 flex-1 basis-72">
          <h2 className="font-semibold text-base">You're all set!</h2>
          <p className="text-muted-foreground">
            You've completed every recommended setup step — adding stock, making your first sale and more.
            Finish onboarding so this widget stops appearing on your dashboard.
          </p>
        </div>
        <div className="flex flex-wrap gap-2">
          <Link to="/onboarding" className={buttonVariants({ variant: 'outline', size: 'sm' })}>
            Review checklist
          </Link>
          <Button size="sm" disabled={finish.isPending} onClick={() => finish.mutate('finished')}>
            {finish.isPending ? 'Finishing…' : 'Finish onboarding'}
          </Button>
        </div>
      </Card>
    )
  }

  return (
    <Card className="relative flex flex-wrap items-center gap-x-6 gap-y-3 p-4 pr-12">
      <Rocket aria-hidden className="size-6 shrink-0 text-primary" />
      <div className="min-w-0 flex-1 basis-56">
        <h2 className="font-semibold text-base">Getting Started</h2>
        <p className="mt-1 mb-1.5 flex justify-between text-muted-foreground text-xs">
          <span>Setup Progress</span>
          <span className="tabular-nums">
            {total - remaining}/{total}
          </span>
        </p>
        <Progress label="Setup Progress" value={total - remaining} max={total} />
      </div>
      <div className="flex gap-2">
        <Link to="/onboarding" className={buttonVariants({ variant: 'outline', size: 'sm' })}>
          Continue Setup
        </Link>
        <Button variant="ghost" size="sm" onClick={() => setIsAsking(true)}>
          Dismiss
        </Button>
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label="Dismiss onboarding"
        className="absolute top-1 right-1"
        onClick={() => setIsAsking(true)}
      >
        <X />
      </Button>
      <AlertDialog open={isAsking} onOpenChange={setIsAsking}>
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>Dismiss onboarding?</AlertDialogTitle>
            <AlertDialogDescription>
              You still have {remaining} {remaining === 1 ? 'step' : 'steps'} remaining. We'll stop showing
              this widget — you can still complete the remaining steps from your dashboard at any time. This
              dismissal is logged.
            </AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>Cancel</AlertDialogCancel>
            <Button disabled={finish.isPending} onClick={() => finish.mutate('dismissed')}>
              {finish.isPending ? 'Saving…' : 'Yes, dismiss'}
            </Button>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </Card>
  )
}
