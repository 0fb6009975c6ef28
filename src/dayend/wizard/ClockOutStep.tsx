import { Alert } from '@/ui/Alert'
import { Field } from '@/ui/Field'
import { Section } from '@/ui/Section'
import { Switch } from '@/ui/Switch'
import { StepFoot } from './StepFoot'

interface ClockOutStepProps {
  /** Who works today has nothing to do with a past day. */
  isPast: boolean
  value: boolean
  onChange: (clockOut: boolean) => void
  onBack: () => void
  onDone: () => void
}

export function ClockOutStep({ isPast, value, onChange, onBack, onDone }: ClockOutStepProps) {
  return (
    <>
      <Section title="Clock Out Staff">
        {isPast ? (
          <Alert title="This is a past day">Whoever is clocked in today stays clocked in.</Alert>
        ) : (
          <Field
            inline
            label="Clock out all staff"
            hint="Ends the attendance of everybody who is clocked in at this branch, at the time of the close."
          >
            {({ 'aria-required': _, ...aria }) => (
              <Switch {...aria} checked={value} onCheckedChange={onChange} />
            )}
          </Field>
        )}
      </Section>
      <StepFoot
        onBack={onBack}
        action={value && !isPast ? 'Clock Out All & Continue' : 'Skip — Continue'}
        onAction={onDone}
      />
    </>
  )
}
