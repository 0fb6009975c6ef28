/*
 * Asks whether all staff are to be clocked out with the day end, and passes the answer up. Nothing
 * is clocked out here: the switch only reports its position, and the button tells the parent to go
 * on. For a past day a notice takes the place of the question.
 */
import { Field } from '@/ui/fields/Field'
import { Switch } from '@/ui/fields/Switch'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { StepFoot } from './StepFoot'

interface ClockOutStepProps {
  /** Who works today has nothing to do with a past day. */
  isPast: boolean
  /**
   * Locks the switch and takes away the warning, because the choice has been made by then.
   */
  isDone: boolean
  value: boolean
  onChange: (clockOut: boolean) => void
  onBack: () => void
  onDone: () => void
}

/**
 * The value may still be true on a past day. The texts at the foot therefore test isPast too, and
 * the button then reads "Skip — Continue".
 */
export function ClockOutStep({ isPast, isDone, value, onChange, onBack, onDone }: ClockOutStepProps) {
  return (
    <>
      <Section title="Clock Out Staff" note="Would you like to clock out all staff for today?">
        {isPast ? (
          <Alert title="This is a past day">Whoever is clocked in today stays clocked in.</Alert>
        ) : (
          <div className="grid gap-3">
            <Field
              inline
              label="Clock out all staff"
              hint="This will end all active attendance records for this branch"
            >
              {({ 'aria-required': _, ...aria }) => (
                <Switch {...aria} checked={value} disabled={isDone} onCheckedChange={onChange} />
              )}
            </Field>
            {value && !isDone && (
              <Alert>All active attendance records will be closed with the current time as clock-out.</Alert>
            )}
          </div>
        )}
      </Section>
      <StepFoot
        onBack={onBack}
        done={isDone && (value && !isPast ? 'All staff clocked out' : 'Staff clock-out skipped')}
        action={value && !isPast ? 'Clock Out All & Continue' : 'Skip — Continue'}
        onAction={onDone}
      />
    </>
  )
}
