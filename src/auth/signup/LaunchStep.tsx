/*
 * Shows the entries of a sign-up for a last look, collects the consents and opens the account. The
 * ticked keys and the Turnstile token live in this component's state, and the form can be sent
 * once the four required agreements are ticked and, outside the desktop shell, a token is there.
 * Launching checks the person first, then sends the request through the signUp function that was
 * handed in, and then goes to the welcome page with the name, address and business. A failure at
 * either call is shown, and the form stays for another try.
 */
import { type FormEvent, type ReactNode, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Facts } from '@/ui/page/Facts'
import { isDesktopShell } from '../desktopShell'
import { clearProblem, showProblem } from '../problem'
import { SubmitButton } from '../SubmitButton'
import { verifyPerson } from '../signIn'
import { type TurnstileHandle, TurnstileWidget } from '../TurnstileWidget'
import { type Decision, type MatchDecision, type newSignup, type SignupForm, signupRequest } from './signup'
import { usePlans } from './usePlans'

/**
 * The Record type makes the compiler ask for a text here as soon as MatchDecision gains another
 * value.
 */
const ACCOUNTS: Record<MatchDecision, string> = {
  use_existing: '🔗 Linked to existing, once our team has checked it',
  new_branch_under_existing: '🏪 New branch under existing, once our team has checked it',
  create_new: '✨ New company profile',
  needs_support: '📋 Under review',
}

/**
 * The links take their paths from the same entries from which signupRequest takes the versions, so
 * the text that is read and the version that is recorded belong together.
 */
const { terms, popia, indemnity, cpa } = ACCEPTED_DOCUMENTS

/**
 * Each key in this list must be ticked before launch. The request doesn't carry the keys, though:
 * signupRequest writes its own accepted_ field for each document, so another agreement needs a
 * change there as well.
 */
const AGREEMENTS: { key: string; text: ReactNode }[] = [
  {
    key: 'terms',
    text: (
      <>
        I have read and agree to the <DocumentLink to={terms.path}>Terms and Conditions</DocumentLink>
      </>
    ),
  },
  {
    key: 'popia',
    text: (
      <>
        I have read and agree to the <DocumentLink to={popia.path}>POPIA Privacy Manual</DocumentLink> and
        consent to the processing of my personal information as described therein.
      </>
    ),
  },
  {
    key: 'indemnity',
    text: (
      <>
        I have read, understood and accept the{' '}
        <DocumentLink to={indemnity.path}>Limitation of Liability & Indemnity Policy</DocumentLink>, including
        the exclusion of liability for loss of data, loss of income and consequential damages, and the
        indemnity granted in favour of Tillora.
      </>
    ),
  },
  {
    key: 'cpa',
    text: (
      <>
        I confirm Tillora has brought my rights under the South African{' '}
        <DocumentLink to={cpa.path}>Consumer Protection Act & ECTA</DocumentLink> to my attention in plain
        language — including the 7-day cooling-off period, 20-business-day cancellation right, 6-month implied
        warranty, and the complaints escalation path to the Consumer Goods & Services Ombud.
      </>
    ),
  },
]

const MARKETING = 'marketing'

/**
 * Opens in a new tab because the entries are held in React state only, and leaving the page in
 * this tab would lose them.
 */
function DocumentLink({ to, children }: { to: string; children: ReactNode }) {
  return (
    <a
      href={to}
      target="_blank"
      rel="noreferrer"
      className="focus-ring rounded-sm underline underline-offset-2"
    >
      {children}
    </a>
  )
}

interface LaunchStepProps {
  form: SignupForm
  decision: Decision | null
  /**
   * Comes from the wizard and is not made here: this component goes away with Back, while the
   * function has to remember the id of the last try.
   */
  signUp: ReturnType<typeof newSignup>
  onBack: () => void
}

export function LaunchStep({ form, decision, signUp, onBack }: LaunchStepProps) {
  const navigate = useNavigate()
  const { data: plans = [] } = usePlans()
  const [agreed, setAgreed] = useState<readonly string[]>([])
  // Null until the widget reports a token, and null again after it expires, fails or is used.
  const [token, setToken] = useState<string | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  const challenge = useRef<TurnstileHandle>(null)
  const needsToken = !isDesktopShell()
  const plan = plans.find(({ slug }) => slug === form.selected_plan)
  // The offer has the last word on the cycle. Should a plan answer a yearly choice with a monthly
  // offer, both the facts below and the request say monthly. Until the plans are loaded, the
  // form's own choice stands.
  const cycle = plan?.offerFor(form.billing_cycle).cycle ?? form.billing_cycle
  // The marketing key is not in AGREEMENTS, so it has no say: the four required keys are enough,
  // and three of them with marketing are not.
  const isReady = AGREEMENTS.every(({ key }) => agreed.includes(key)) && (!needsToken || token !== null)

  async function launch(event: FormEvent) {
    event.preventDefault()
    if (isBusy || !isReady) return
    setIsBusy(true)
    clearProblem()
    try {
      if (token) {
        // A Turnstile token is good for one check only, so it is dropped and the widget reset
        // whether the check succeeds or fails. If signUp fails afterwards, the button waits for a
        // fresh token before the next try.
        await verifyPerson(token).finally(() => {
          setToken(null)
          challenge.current?.reset()
        })
      }
      // The request states all four agreements as accepted, which holds because the isReady guard
      // above has let nobody through without them.
      await signUp(signupRequest({ ...form, billing_cycle: cycle }, decision, agreed.includes(MARKETING)))
      const { email, full_name, business_name } = form
      navigate('/signup-welcome', { state: { email, full_name, business_name } })
    } catch (error) {
      showProblem(error)
      // Only a failure frees the form again. After a success it stays busy while the welcome page
      // takes over, so a second press sends nothing.
      setIsBusy(false)
    }
  }

  // Adding and removing start from the latest list, so two quick ticks don't overwrite each other.
  const agreement = (key: string, text: ReactNode) => (
    <Field key={key} inline label={<span className="leading-5">{text}</span>}>
      {(aria) => (
        <Checkbox
          {...aria}
          className="mt-0.5 self-start"
          checked={agreed.includes(key)}
          onCheckedChange={(isOn) =>
            setAgreed((before) => (isOn ? [...before, key] : before.filter((other) => other !== key)))
          }
        />
      )}
    </Field>
  )

  return (
    <form onSubmit={launch} className="grid gap-6">
      <section>
        <h2 className="mb-1 font-semibold">Review Your Account</h2>
        <Facts
          facts={[
            { label: 'Name', value: form.full_name },
            { label: 'Email', value: form.email },
            { label: 'Business', value: form.business_name },
            { label: 'Plan', value: plan?.name ?? form.selected_plan },
            { label: 'Billing', value: cycle === 'yearly' ? 'Yearly' : 'Monthly' },
            ...(decision ? [{ label: 'Account', value: ACCOUNTS[decision.match_decision] }] : []),
          ]}
        />
      </section>
      <section>
        <h2 className="mb-1 font-semibold">What happens next</h2>
        <ul>
          <li>✓ Your account and first store are created instantly</li>
          <li>✓ Guided setup walkthrough to get you selling fast</li>
        </ul>
      </section>
      <section className="grid gap-3">
        <h2 className="font-semibold">Legal Agreements</h2>
        {AGREEMENTS.map(({ key, text }) => agreement(key, text))}
        <div className="border-t pt-3">
          {agreement(
            MARKETING,
            <>
              <b className="font-medium">Optional:</b> I agree to receive product updates, tips, and
              occasional offers from Tillora by email or SMS. You can withdraw this consent at any time (POPIA
              s11(2)).
            </>,
          )}
        </div>
      </section>
      {needsToken && (
        <TurnstileWidget
          ref={challenge}
          onVerify={setToken}
          onExpire={() => setToken(null)}
          onError={() => setToken(null)}
        />
      )}
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" size="lg" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <SubmitButton busy={isBusy} disabled={!isReady}>
          Launch My Account
        </SubmitButton>
      </div>
    </form>
  )
}
