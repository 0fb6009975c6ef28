import { useQuery } from '@tanstack/react-query'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { centreKey, invokeAppOperations } from './appOperations'
import { reviewStateOf } from './reviewState'
import { inWords } from './walletText'

const EVENTS_SHOWN = 12

/** How those who check the app for its store get in. It is given to them elsewhere; here it ends. */
export function AppReviewCredentials({ customerId }: { customerId: string }) {
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('app_review_credentials', customerId),
    queryFn: () => invokeAppOperations('app_review_credentials', customerId, { limit: 50 }),
  })
  const disabling = useSave(
    (credentialId: string) =>
      invokeAppOperations('disable_app_review_credential', customerId, { credentialId }),
    {
      success: ({ sessionsRevoked }) => ({
        title: 'Review credential disabled',
        description: sessionsRevoked
          ? 'The code no longer works and the review session was signed out.'
          : 'The code no longer works.',
      }),
      failure: 'Could not disable',
      refresh: ['app-operations'],
    },
  )
  return (
    <Section
      title="App Review credential"
      note="Temporary, time-boxed sign-in used only for public app store review of this tenant’s app. The code is stored as a slow salted hash and is never displayed. Disable it the moment review completes."
      className="max-w-[51rem] border-t pt-5"
    >
      {error ? (
        <LoadError what="The review credentials" error={error} onRetry={refetch} />
      ) : !data ? (
        <Skeleton className="h-24" />
      ) : data.credentials.length === 0 ? (
        <p className="text-muted-foreground">No review credential is configured for this tenant.</p>
      ) : (
        <div className="grid gap-8">
          {data.credentials.map((credential) => {
            const { state, isLocked } = reviewStateOf(credential, Date.now())
            return (
              <article key={credential.id} aria-label={credential.phone}>
                <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
                  <p className="flex flex-wrap items-baseline gap-x-3">
                    <span className="font-mono font-semibold">{credential.phone}</span>
                    {state === 'Active' ? state : <State>{state}</State>}
                    {isLocked && <State needs="now">Temporarily locked</State>}
                    {credential.label && (
                      <span className="text-muted-foreground text-xs">{credential.label}</span>
                    )}
                  </p>
                  <Button
                    variant="destructive"
                    size="sm"
                    disabled={!credential.enabled || disabling.isPending}
                    onClick={() => disabling.mutate(credential.id)}
                  >
                    {disabling.isPending ? 'Disabling…' : 'Disable now & sign out'}
                  </Button>
                </div>
                <Facts
                  facts={[
                    { label: 'Valid until', value: dateTime(credential.valid_until) },
                    { label: 'Failed attempts', value: credential.failed_attempts },
                    { label: 'Last code request', value: dateTime(credential.last_request_at) },
                    { label: 'Last successful sign-in', value: dateTime(credential.last_success_at) },
                    ...(credential.disabled_at
                      ? [{ label: 'Disabled at', value: dateTime(credential.disabled_at) }]
                      : []),
                  ]}
                />
              </article>
            )
          })}
        </div>
      )}
      {data && data.events.length > 0 && (
        <Section title="Recent activity" className="mt-6">
          <Facts
            facts={data.events.slice(0, EVENTS_SHOWN).map(({ event_type, created_at }) => ({
              label: inWords(event_type),
              value: dateTime(created_at),
            }))}
          />
        </Section>
      )}
    </Section>
  )
}
