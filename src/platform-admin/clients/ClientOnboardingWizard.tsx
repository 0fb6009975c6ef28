/*
 * Leads through the entries of CLIENT_ONBOARDING_STEPS one at a time, gathering all answers in a
 * single form object that lives here and not in the fields. OnboardingFields draws the current
 * step and hands back partial changes, which are merged over the latest form. Submitting checks
 * the step with isComplete and moves on, and on the last step it starts the save, which sends
 * everything in one call. After a successful save the leave guard is released and onComplete takes
 * over.
 */
import { LoaderCircle } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { CARD } from '@/ui/ground'
import { PageHeader } from '@/ui/page/PageHeader'
import { StepRow } from '@/ui/page/StepRow'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { LISTS_OF_CLIENTS } from './clients'
import { OnboardingFields } from './OnboardingFields'
import { CLIENT_ONBOARDING_STEPS, completeClientOnboarding, EMPTY_CLIENT, isComplete } from './onboarding'

interface ClientOnboardingWizardProps {
  onComplete: () => void
  onCancel: () => void
}

/** Takes a client who has signed to his first sale. Nothing is written before the last step. */
export default function ClientOnboardingWizard({ onComplete, onCancel }: ClientOnboardingWizardProps) {
  // It starts as the very EMPTY_CLIENT object, as the guard below compares by identity. The first
  // change makes a new object, so the form counts as changed from then on, even if the text is
  // taken out again.
  const [form, setForm] = useState(EMPTY_CLIENT)
  const [step, setStep] = useState(0)
  // The initializer runs once for each mount, so a second try after a failed save sends the same
  // two ids again.
  const [ids] = useState(() => ({ company: newId(), admin: newId() }))
  const { letGo } = useLeaveGuard(form !== EMPTY_CLIENT)
  // The index stays within the list, which the exclamation mark relies on: Back is drawn only
  // above step 0, and goOn adds one only before the last step.
  const { key, label, Icon } = CLIENT_ONBOARDING_STEPS[step]!
  const isLast = step === CLIENT_ONBOARDING_STEPS.length - 1
  const completion = useSave(() => completeClientOnboarding(ids, form), {
    success: 'Client onboarded successfully!',
    refresh: LISTS_OF_CLIENTS,
    // The form still differs from EMPTY_CLIENT after a save, so the guard has to be let go before
    // onComplete leaves the page.
    onSaved() {
      letGo()
      onComplete()
    },
  })

  // The form is keyed by step, so each step mounts its fields anew and their autoFocus works
  // again. Steps without such a field, like branding, leave the focus on the body, and the heading
  // takes it.
  const heading = useRef<HTMLHeadingElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another step is the reason
  useEffect(() => {
    // Where no field takes the focus, it went with the button that was pressed.
    if (document.activeElement === document.body) heading.current?.focus()
  }, [step])

  function goOn(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    // The same test disables the button, and it is repeated here for a submit that arrives by
    // another way, such as Enter in a field.
    if (completion.isPending || !isComplete(key, form)) return
    if (isLast) completion.mutate()
    else setStep(step + 1)
  }

  return (
    <>
      <PageHeader title="Add Client" />
      <form key={key} onSubmit={goOn} className={`grid w-full max-w-3xl gap-6 p-4 ${CARD}`}>
        <StepRow label="New client" steps={CLIENT_ONBOARDING_STEPS} current={step} />
        <h2
          ref={heading}
          tabIndex={-1}
          className="flex items-center gap-2 font-semibold text-base outline-none"
        >
          <Icon aria-hidden className="size-5" />
          {label}
        </h2>
        <fieldset disabled={completion.isPending} className="grid gap-4 sm:grid-cols-2">
          <OnboardingFields
            step={key}
            form={form}
            onChange={(changes) => setForm((before) => ({ ...before, ...changes }))}
          />
        </fieldset>
        <div className="flex justify-between gap-2 border-t pt-4">
          {step === 0 ? (
            <Button variant="outline" onClick={onCancel}>
              Cancel
            </Button>
          ) : (
            <Button variant="outline" disabled={completion.isPending} onClick={() => setStep(step - 1)}>
              Back
            </Button>
          )}
          <Button
            type="submit"
            aria-busy={completion.isPending}
            disabled={completion.isPending || !isComplete(key, form)}
          >
            {completion.isPending && <LoaderCircle className="animate-spin motion-reduce:animate-none" />}
            {isLast ? 'Complete Setup' : 'Next'}
          </Button>
        </div>
      </form>
    </>
  )
}
