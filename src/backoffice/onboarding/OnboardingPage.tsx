import { useMutation, useQueryClient } from '@tanstack/react-query'
import { PartyPopper } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { Navigate, useNavigate } from 'react-router'
import { AppLegalFooter } from '@/auth/AppLegalFooter'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { useAuth } from '@/core/session/AuthProvider'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import {
  hasActiveTerminal,
  ONBOARDING_STEPS,
  type OnboardingStep,
  type StepKey,
  updateChecklist,
} from '@/frame/onboarding/checklist'
import { tabPath } from '@/frame/tabs/officePage'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { notify } from '@/ui/layers/toast'
import { Card } from '@/ui/page/Card'
import { ErrorState } from '@/ui/page/ErrorState'
import { PageHeading } from '@/ui/page/PageHeading'
import { DemonstrationCard } from './DemonstrationCard'
import { FirstTillCard } from './FirstTillCard'
import { StepCard } from './StepCard'
import { CHECKLIST_KEY, useChecklist } from './useChecklist'

const OverviewVideo = lazy(() => import('@/site/landing/DemoVideoDialog'))

const SHORTCUTS = [
  { label: 'Add Product', to: tabPath('products') },
  { label: 'Add Stock', to: tabPath('stock') },
  { label: 'Invite Team', to: tabPath('users') },
  { label: 'Go to POS', to: '/pos' },
]

const total = ONBOARDING_STEPS.length

/** Leads a new company's owner to the first sale. */
export default function OnboardingPage() {
  const { user, loading } = useAuth()
  const navigate = useNavigate()
  const canOpen = useCanOpen()
  const checklist = useChecklist()
  const [skipped, setSkipped] = useState<readonly StepKey[]>([])
  const [isWatching, setWatching] = useState(false)
  const tick = useTick((key) => setSkipped([...skipped, key]))
  const finish = useFinish()

  if (!loading && !user) return <Navigate to="/auth" replace state={{ returnTo: '/onboarding' }} />
  if (loading || checklist.isLoading) return <PageSkeleton />

  const isDone = (key: StepKey) => skipped.includes(key) || Boolean(checklist.data?.[key])
  const done = ONBOARDING_STEPS.filter(({ key }) => isDone(key)).length

  async function setUp(step: OnboardingStep) {
    if (!('target' in step)) {
      setWatching(true)
      // Only who signed the company up has a checklist.
      if (checklist.data) tick.mutate({ key: step.key, isLast: done === total - 1, isSkipped: false })
      return
    }
    const { key, target } = step
    if (key === 'make_first_sale') {
      try {
        const isReady = await hasActiveTerminal(user!.id)
        if (isReady === null) return navigate(target)
        notify(
          isReady
            ? 'Sign in to your terminal to start your first sale.'
            : 'Create a terminal first before making a sale.',
        )
        return navigate(isReady ? TERMINAL_SIGN_IN : tabPath('terminals'))
      } catch (error) {
        console.warn('Terminal lookup failed:', error)
      }
    }
    return navigate(target)
  }

  return (
    <div className="flex min-h-svh flex-col">
      <main className="mx-auto grid w-full max-w-2xl grow content-start gap-4 px-4 py-8">
        <header className="mb-2 grid justify-items-center gap-2 text-center">
          <img src={FULL_LOGO_URL} alt="Tillora" width={141} height={36} className="mb-2" />
          <PageHeading className="flex items-center gap-2 font-semibold text-2xl">
            Welcome to Tillora! <PartyPopper aria-hidden className="size-6 text-primary" />
          </PageHeading>
          <p className="text-balance text-muted-foreground">
            Let's get your business up and running. Complete these steps to start selling.
          </p>
        </header>
        {checklist.isError && (
          <ErrorState
            title="Your checklist could not be loaded"
            safe="Nothing was changed."
            onRetry={checklist.refetch}
            className="rounded-lg border bg-card py-6"
          />
        )}
        <Card className="grid gap-2 p-4">
          <p className="flex justify-between">
            <span className="font-medium">Setup Progress</span>
            <span className="tabular-nums">
              {done}/{total} complete
            </span>
          </p>
          <Progress label="Setup Progress" value={done} max={total} />
          <p className="text-muted-foreground text-xs">
            {done === total ? (
              <span className="flex items-center gap-1.5">
                <PartyPopper aria-hidden className="size-3.5 text-primary" /> All done! Head to your
                dashboard.
              </span>
            ) : (
              `${counted(total - done, 'step')} remaining`
            )}
          </p>
        </Card>
        {user && checklist.data?.tenant_id && (
          <FirstTillCard tenantId={checklist.data.tenant_id} userId={user.id} />
        )}
        <DemonstrationCard />
        <ul className="grid gap-2">
          {ONBOARDING_STEPS.map((step) => (
            <StepCard
              key={step.key}
              step={step}
              state={skipped.includes(step.key) ? 'skipped' : isDone(step.key) ? 'done' : 'open'}
              isBusy={tick.isPending}
              onSkip={() => tick.mutate({ key: step.key, isLast: done === total - 1, isSkipped: true })}
              onSetUp={!('target' in step) || canOpen(step.target) ? () => void setUp(step) : undefined}
            />
          ))}
        </ul>
        <Card className="grid gap-3 p-4">
          <h2 className="font-semibold text-base">Quick Actions</h2>
          <div className="flex flex-wrap gap-2">
            {SHORTCUTS.filter(({ to }) => canOpen(to)).map(({ label, to }) => (
              <Button key={label} variant="outline" size="sm" onClick={() => navigate(to)}>
                {label}
              </Button>
            ))}
          </div>
        </Card>
        <div className="flex flex-col gap-2 sm:flex-row sm:justify-between">
          <Button variant="ghost" disabled={finish.isPending} onClick={() => finish.mutate()}>
            Mark setup complete & don't show again
          </Button>
          <Button onClick={() => navigate('/dashboard')}>Skip to Dashboard</Button>
        </div>
      </main>
      <AppLegalFooter />
      {isWatching && (
        <Suspense>
          <OverviewVideo open onOpenChange={setWatching} />
        </Suspense>
      )}
    </div>
  )
}

interface Tick {
  key: StepKey
  /** It was the last open one. */
  isLast: boolean
  isSkipped: boolean
}

function useTick(onSkipped: (key: StepKey) => void) {
  const userId = useAuth().user?.id
  const queryClient = useQueryClient()
  return useMutation({
    mutationFn: ({ key, isLast }: Tick) =>
      updateChecklist(userId!, { [key]: true, ...(isLast && { completed_at: new Date().toISOString() }) }),
    onSuccess(_, { key, isLast, isSkipped }) {
      if (isSkipped) {
        onSkipped(key)
        notify('Marked as not needed — you can always set this up later from the dashboard.')
      }
      if (isLast) notify.success("Onboarding complete! You're all set.")
      return queryClient.invalidateQueries({ queryKey: [CHECKLIST_KEY] })
    },
    onError: (error) => notify.error(`This step could not be saved: ${failureText(error)}`),
  })
}

function useFinish() {
  const userId = useAuth().user?.id
  const navigate = useNavigate()
  const queryClient = useQueryClient()
  return useMutation({
    mutationFn: () => updateChecklist(userId!, { completed_at: new Date().toISOString() }),
    async onSuccess() {
      notify.success("Setup marked complete — we won't show this again.")
      await queryClient.invalidateQueries({ queryKey: [CHECKLIST_KEY] })
      navigate('/dashboard')
    },
    onError: (error) => notify.error(`Could not mark setup complete: ${failureText(error, 'Unknown error')}`),
  })
}
