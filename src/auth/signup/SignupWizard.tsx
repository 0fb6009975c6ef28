/*
 * Leads a newcomer from his details to an opened company, and holds the form, the step, the match
 * and the decision for all the steps, which come and go. The first three steps share one form
 * element and goOn, which decides what follows: the next step, a note to the sales team for a
 * country or currency that isn't served, or the search for an existing company. A match has to be
 * reviewed before the launch, and without one the review is passed over. Messages to sales end in
 * a notice that covers the steps until the person goes back.
 */
import { Building2, CreditCard, Rocket, SearchCheck, User } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { Button } from '@/ui/Button'
import { PageHeading } from '@/ui/page/PageHeading'
import { StepRow } from '@/ui/page/StepRow'
import { AppLegalFooter } from '../AppLegalFooter'
import { clearProblem, showProblem } from '../problem'
import { SubmitButton } from '../SubmitButton'
import { BusinessStep } from './BusinessStep'
import { DetailsStep } from './DetailsStep'
import { LaunchStep } from './LaunchStep'
import { PlanStep } from './PlanStep'
import { SalesNotice } from './SalesNotice'
import { SignupMatchReview } from './SignupMatchReview'
import {
  COUNTRIES,
  checkSignupMatch,
  type Decision,
  EMPTY_FORM,
  isServed,
  newSignup,
  SHORTEST_PASSWORD,
  type SignupForm,
  type SignupMatch,
  sendLead,
} from './signup'

/**
 * The order matters beyond the display: the code below goes to plan, review and confirm by the
 * numbers 2, 3 and 4, so a step put in or moved means changing those as well.
 */
const SIGNUP_STEPS = [
  { key: 'personal', label: 'Your Details', subtitle: 'Tell us about yourself', Icon: User },
  { key: 'business', label: 'Business', subtitle: 'Tell us about your business', Icon: Building2 },
  { key: 'plan', label: 'Select Plan', subtitle: 'Choose the perfect plan for you', Icon: CreditCard },
  { key: 'review', label: 'Review', Icon: SearchCheck },
  { key: 'confirm', label: 'Launch', subtitle: 'Review and launch your account', Icon: Rocket },
] as const

type StepKey = (typeof SIGNUP_STEPS)[number]['key']

/**
 * Asked for the first three steps only, as the other two have forms of their own. A name of spaces
 * doesn't count, but the password is measured as typed, spaces included: five characters fail and
 * six pass.
 */
function isComplete(step: StepKey, form: SignupForm): boolean {
  if (step === 'personal') {
    return Boolean(form.full_name.trim() && form.email.trim()) && form.password.length >= SHORTEST_PASSWORD
  }
  return step === 'business' ? Boolean(form.business_name.trim()) : Boolean(form.selected_plan)
}

/** A stranger's way to a company of his own. */
export default function SignupWizard({ onSwitchToLogin }: { onSwitchToLogin: () => void }) {
  const [form, setForm] = useState(EMPTY_FORM)
  const [step, setStep] = useState(0)
  // Also remembers, after the review, whether there was one, which tells the launch step where
  // Back leads.
  const [match, setMatch] = useState<SignupMatch | null>(null)
  const [decision, setDecision] = useState<Decision | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  // While this is set, the notice takes the place of the steps. The step itself isn't touched, so
  // clearing it brings the person back to where he asked.
  const [promise, setPromise] = useState<string | null>(null)
  // A ref, because nothing on the screen depends on it and a change needs no new render.
  const hasLead = useRef(false)
  // Whoever goes back after a lost answer, and comes again, still means the same company.
  const [signUp] = useState(newSignup)
  const { key, label } = SIGNUP_STEPS[step]!
  // The review step has no subtitle, and the "in" check lets the compiler see which steps do.
  const subtitle = 'subtitle' in SIGNUP_STEPS[step]! ? SIGNUP_STEPS[step].subtitle : undefined

  // The next step begins where the last one did, and not as far down as its button.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another step is the reason to scroll
  useEffect(() => {
    document.documentElement.scrollTop = 0
    // Where no field takes the focus, it went with the button that was pressed.
    if (document.activeElement === document.body) document.querySelector('h1')?.focus()
    // React runs this before the effect of the next step and on unmounting, so a problem doesn't
    // outlive the step it belongs to.
    return clearProblem
  }, [step, promise])

  // Merges into the latest form, so a step passes only the fields that changed, and two changes in
  // a row both survive.
  const change = (changes: Partial<SignupForm>) => setForm((before) => ({ ...before, ...changes }))

  /** For what can't be had by oneself: somebody calls. */
  async function askSales(message: string, answer: string) {
    setIsBusy(true)
    clearProblem()
    try {
      await sendLead(form, message)
      // Set only after the lead has gone out: on a failure the person sees the problem and stays
      // on his step instead of being told that somebody will call.
      setPromise(answer)
    } catch (error) {
      showProblem(error)
    }
    setIsBusy(false)
  }

  async function lookForCompany() {
    // What an earlier search found may belong to another address or phone number. Left in place,
    // it would be shown for review while the new search is still running.
    setMatch(null)
    setDecision(null)
    // Goes to the review before the answer is there, since that step shows the waiting text as
    // long as there is no match.
    setStep(3)
    // Needs no catch here: checkSignupMatch turns a failure into null, and the sign-up goes on to
    // the launch.
    const found = await checkSignupMatch(form)
    if (found) setMatch(found)
    else setStep(4)
  }

  function goOn(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    if (isBusy || !isComplete(key, form)) return
    // The browser says below the field what an address lacks.
    if (!event.currentTarget.reportValidity()) return
    if (key === 'plan') return void lookForCompany()
    // Both country and currency must fit. South Africa with USD is stopped here too, with the
    // message "Wants to sell in South Africa, in USD".
    if (key === 'business' && !isServed(form)) {
      const country = COUNTRIES.find(({ value }) => value === form.country)?.label
      return void askSales(
        `Wants to sell in ${country}, in ${form.currency}`,
        'Tillora works in South Africa and in rand, for now. We have noted your details, and will write to you as soon as that changes.',
      )
    }
    if (key === 'business' && !hasLead.current) {
      // Set before the call and not after it, so going back and pressing Next again sends no
      // second lead. The call isn't awaited, and its failure is only logged, because the newcomer
      // shouldn't have to wait for a note to the sales team.
      hasLead.current = true
      sendLead(form).catch((error) => console.warn('The sales team was not told:', error))
    }
    // Reached from the first two steps only: 0 leads to 1, and 1 to 2.
    setStep(step + 1)
  }

  const frame = (
    <>
      <StepRow label="Sign-up" steps={SIGNUP_STEPS} current={step} />
      <PageHeading className="mt-6 font-semibold text-xl tracking-[-0.01em]">{label}</PageHeading>
      {subtitle && <p className="mb-6 text-muted-foreground text-sm">{subtitle}</p>}
    </>
  )

  // The notice is asked for first and so wins over any step. The form of the first three steps is
  // keyed by step, which makes React build it anew each time instead of carrying the pressed
  // button and its focus over.
  return (
    <div className="flex min-h-svh flex-col bg-card text-card-foreground">
      <main className="mx-auto w-full max-w-xl grow px-4 py-6">
        <img src={FULL_LOGO_URL} alt="Tillora" width={141} height={36} className="mb-6" />
        {promise ? (
          <SalesNotice text={promise} onBack={() => setPromise(null)} onSwitchToLogin={onSwitchToLogin} />
        ) : key === 'confirm' ? (
          <>
            {frame}
            <LaunchStep
              form={form}
              decision={decision}
              signUp={signUp}
              onBack={() => {
                // The decision is to be made again on the way forward. Without a match, Back skips
                // the review, which would otherwise show its waiting text with no search running.
                setDecision(null)
                setStep(match ? 3 : 2)
              }}
            />
          </>
        ) : key === 'review' ? (
          <>
            {frame}
            {match ? (
              <SignupMatchReview
                match={match}
                signupBusinessName={form.business_name}
                onBack={() => setStep(2)}
                onDecision={(match_decision, match_notes) => {
                  setDecision({ match_decision, match_notes })
                  setStep(4)
                }}
              />
            ) : (
              <p role="status" className="mt-6 text-muted-foreground">
                Checking for existing records...
              </p>
            )}
          </>
        ) : (
          <form key={key} onSubmit={goOn}>
            {frame}
            {key === 'personal' && (
              <DetailsStep form={form} onChange={change} onSwitchToLogin={onSwitchToLogin} />
            )}
            {key === 'business' && <BusinessStep form={form} onChange={change} />}
            {key === 'plan' && (
              <PlanStep
                form={form}
                onChange={change}
                onContactSales={() =>
                  askSales(
                    'Asks for the Franchisor plan',
                    'Thank you. Somebody of our sales team will call or write to you about the Franchisor plan.',
                  )
                }
              />
            )}
            <div className="mt-6 grid grid-cols-2 gap-2">
              {step === 0 ? (
                <Button variant="outline" size="lg" onClick={onSwitchToLogin}>
                  Sign In Instead
                </Button>
              ) : (
                <Button variant="outline" size="lg" onClick={() => setStep(step - 1)}>
                  Back
                </Button>
              )}
              <SubmitButton busy={isBusy} disabled={!isComplete(key, form)}>
                Next
              </SubmitButton>
            </div>
          </form>
        )}
      </main>
      <AppLegalFooter />
    </div>
  )
}
