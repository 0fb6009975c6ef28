/*
 * Leads a guest from a scanned receipt to a membership. `JoinPage` waits for the registration and
 * shows a skeleton, a problem, or the shop's header with `Steps` below it when registration is
 * open. `Steps` gathers what one form yields and the next needs: the phone step brings a challenge
 * id, the code step turns it into a token and a profile, and the details step saves that profile.
 * Which step is current comes from `useSteps`, its data from state in memory, and the later steps
 * appear only when both are there.
 */
import { CircleCheck } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { PageHeading } from '@/ui/page/PageHeading'
import { Skeleton } from '@/ui/page/Skeleton'
import { CodeStep } from './CodeStep'
import { isRefused, type MemberProfile, type Registration } from './customerAppApi'
import { DetailsStep } from './DetailsStep'
import { JoinFrame, JoinProblem } from './JoinFrame'
import { PhoneStep } from './PhoneStep'
import { useAnswer } from './useAnswer'
import { useSteps } from './useSteps'

export interface JoinPageProps {
  /** The store whose receipt led here. */
  branchId?: string
  /**
   * A function and not a promise, so that "Try again" can ask once more.
   */
  resolve: () => Promise<Registration>
}

/** Where the code on a receipt leads: a guest becomes a member with his own phone. */
export function JoinPage({ branchId, resolve }: JoinPageProps) {
  const { data: registration, error, isLoading, retry } = useAnswer(resolve)

  if (isLoading) {
    return (
      <JoinFrame>
        <div role="status" aria-label="Loading" className="grid gap-6">
          <Skeleton className="h-14" />
          <Skeleton className="h-control-lg" />
        </div>
      </JoinFrame>
    )
  }
  // The server's refusal, such as a 404, is shown in its own words and without a button, as asking
  // again would hardly change it. A lost connection, a 5xx status or an unreadable reply gets the
  // general text and a retry.
  if (!registration) {
    return (
      <JoinFrame>
        {isRefused(error) ? (
          <JoinProblem text={error.message} />
        ) : (
          <JoinProblem text="This page could not be loaded. Please check your connection." onRetry={retry} />
        )}
      </JoinFrame>
    )
  }
  // Even when registration is closed or the tenant slug is empty, the header and the privacy link
  // below are still shown; only the steps give way to a notice.
  const { brand, branch, legal } = registration
  return (
    <JoinFrame>
      <header className="grid gap-1">
        {brand.logoUrl && (
          <img src={brand.logoUrl} alt="" className="mb-3 h-12 max-w-full object-contain object-left" />
        )}
        <PageHeading className="font-semibold text-xl">
          {brand.displayName || 'Join the rewards programme'}
        </PageHeading>
        <p className="text-muted-foreground">
          Scanned from your {branch ? `${branch.name} slip` : 'receipt'}
        </p>
      </header>
      {registration.registrationEnabled && registration.tenantSlug ? (
        <Steps registration={registration} branchId={branchId} />
      ) : (
        <div className="grid gap-3 text-base">
          <p>
            Registration is not available for this store right now. Please ask a team member at the till to
            add you.
          </p>
          {registration.supportEmail && <p>Need help? {registration.supportEmail}</p>}
        </div>
      )}
      {legal?.privacyUrl && (
        <a
          href={legal.privacyUrl}
          target="_blank"
          rel="noreferrer"
          className="touch-area focus-ring justify-self-start rounded-sm text-muted-foreground text-sm underline underline-offset-4"
        >
          How we treat your personal information
        </a>
      )}
    </JoinFrame>
  )
}

/**
 * Each branch below tests the step together with the data it needs. A step without its data falls
 * through to the phone form, where the guest can begin again.
 */
function Steps({ registration, branchId }: { registration: Registration; branchId?: string }) {
  const { tenantSlug, appOpenUrl } = registration
  const { step, goTo, goBack } = useSteps()
  // Held here and not in `PhoneStep`, so that the number can be shown on the code step and is
  // still in the field when the guest goes back to change it.
  const [number, setNumber] = useState('')
  const [challengeId, setChallengeId] = useState('')
  // Kept nowhere else: whoever picks up the phone tomorrow must not be the member.
  const [accessToken, setAccessToken] = useState('')
  // Undefined until a code has been verified, which keeps the details and the final step closed
  // until then.
  const [profile, setProfile] = useState<MemberProfile>()

  if (step === 'code' && challengeId) {
    return (
      <CodeStep
        tenantSlug={tenantSlug}
        challengeId={challengeId}
        branchId={branchId}
        sentTo={number}
        onBack={goBack}
        onVerified={(reply) => {
          // Token and profile are stored along with the change of step: without a profile neither
          // of the next two steps would show, and without the token the details could not be
          // saved.
          setAccessToken(reply.accessToken)
          setProfile(reply.profile)
          // Someone who has registered before skips the form and goes straight to the end.
          goTo(reply.profile.registrationComplete ? 'done' : 'details')
        }}
      />
    )
  }
  if (step === 'details' && profile) {
    return (
      <DetailsStep
        registration={registration}
        branchId={branchId}
        accessToken={accessToken}
        profile={profile}
        onJoined={(joined) => {
          // The saved profile replaces the one from the code step, so that the last step greets
          // the guest by the name he has just entered.
          setProfile(joined)
          goTo('done')
        }}
      />
    )
  }
  if (step === 'done' && profile) return <Done name={profile.displayName} appOpenUrl={appOpenUrl} />
  // Also in place of a later step that the browser remembers from before a reload: what it needs has gone.
  if (step !== 'intro') {
    return (
      <PhoneStep
        tenantSlug={tenantSlug}
        number={number}
        onNumberChange={setNumber}
        onSent={(id) => {
          // The code step shows only with a challenge id, and a new code replaces the id of the
          // one before.
          setChallengeId(id)
          goTo('code')
        }}
      />
    )
  }
  return (
    <div className="grid gap-3">
      <p className="text-base">Join the rewards programme with your mobile number.</p>
      {appOpenUrl && (
        <Button asChild size="lg">
          <a href={appOpenUrl}>Open Tillora app</a>
        </Button>
      )}
      <Button variant={appOpenUrl ? 'outline' : 'default'} size="lg" onClick={() => goTo('phone')}>
        Continue securely in browser
      </Button>
      <p className="text-muted-foreground">
        We'll send a one-time code to your mobile number to confirm it's you.
      </p>
    </div>
  )
}

function Done({ name, appOpenUrl }: { name: string; appOpenUrl?: string }) {
  // A profile may have no name: `Thandi` gives "Thandi, your membership", an empty name "Your
  // membership".
  const yours = name ? `${name}, your` : 'Your'
  return (
    <div role="status" className="grid justify-items-start gap-3 text-base">
      <CircleCheck aria-hidden className="size-10 text-success" />
      <h2 className="font-semibold text-xl">You're all set</h2>
      <p>
        {yours} membership is linked to your mobile number. Give that number at the till to earn and redeem
        rewards.
      </p>
      {appOpenUrl && (
        <Button asChild size="lg">
          <a href={appOpenUrl}>Open the app</a>
        </Button>
      )}
      <p className="text-muted-foreground text-sm">You can close this page.</p>
    </div>
  )
}
