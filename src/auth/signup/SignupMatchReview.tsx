/*
 * Shows a company record that resembles the newcomer's and asks how the two belong together. The
 * choice and the notes stay in local state until the form is submitted, and then go to the parent
 * in one call of onDecision. Nothing is sent to the server from here. Going back drops both, as
 * the component is unmounted.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { Textarea } from '@/ui/fields/Textarea'
import { Badge } from '@/ui/figures/Badge'
import { SubmitButton } from '../SubmitButton'
import type { MatchDecision, SignupMatch } from './signup'

interface SignupMatchReviewProps {
  match: SignupMatch
  signupBusinessName: string
  onBack: () => void
  onDecision: (decision: MatchDecision, notes: string) => void
}

/**
 * Partial makes each lookup possibly undefined, so the caller has to provide for levels that
 * aren't listed: "high" reads "High Match", and an unknown one falls back to "Weak Match".
 */
const LEVELS: Partial<Record<string, string>> = {
  very_high: 'Very High Match',
  high: 'High Match',
  medium: 'Possible Match',
}

/**
 * A function and not a constant, because the hint for a new profile names the business that was
 * typed in.
 */
const choicesFor = (name: string): { value: MatchDecision; label: string; hint: string }[] => [
  {
    value: 'use_existing',
    label: 'This is my company — use existing details',
    hint: 'Our team checks that you belong to it, then links your new account. You can continue setup in the meantime.',
  },
  {
    value: 'new_branch_under_existing',
    label: 'Add a new branch under this company',
    hint: 'This is your company, but you want to add a new store or business unit under it. Our team links the two.',
  },
  {
    value: 'create_new',
    label: 'This is not my company — create a new profile',
    hint: `A completely new company profile will be created for "${name}".`,
  },
  {
    value: 'needs_support',
    label: "I'm not sure — ask support",
    hint: 'Our team will review and help link your account correctly. You can continue setup in the meantime.',
  },
]

/** Lets somebody say whether the company that he can be reached at is his. */
export function SignupMatchReview({ match, signupBusinessName, onBack, onDecision }: SignupMatchReviewProps) {
  // Nothing is chosen beforehand, so the person has to decide for himself. Null becomes an empty
  // value for the radio group, which keeps it controlled from the first render, and it also hides
  // the notes and disables Continue.
  const [choice, setChoice] = useState<MatchDecision | null>(null)
  // Kept apart from the choice, so changing one's mind between the options doesn't lose what was
  // typed.
  const [notes, setNotes] = useState('')

  function submit(event: FormEvent) {
    event.preventDefault()
    // The notes are optional and go along as they are, empty when nobody wrote any.
    if (choice) onDecision(choice, notes)
  }

  return (
    <form onSubmit={submit} className="mt-4 grid gap-5">
      <div>
        <h2 className="font-semibold">We found a company that looks like yours</h2>
        <p className="text-muted-foreground">
          Before we create your account, please review this existing record
        </p>
      </div>
      <section aria-label="Existing Record" className="grid gap-1 rounded-lg border px-4 py-3">
        <div className="flex flex-wrap items-center justify-between gap-2">
          <h3 className="font-medium">{match.company_name}</h3>
          <Badge variant="secondary">{LEVELS[match.confidence_level] ?? 'Weak Match'}</Badge>
        </div>
        {[match.email, match.mobile].map((text) => text && <p key={text}>{text}</p>)}
        <p className="text-muted-foreground text-xs">{match.match_evidence.join(', ')}</p>
      </section>
      <RadioGroup
        aria-label="Is it yours?"
        className="gap-4"
        value={choice ?? ''}
        onValueChange={(value) => setChoice(value as MatchDecision)}
      >
        {choicesFor(signupBusinessName).map(({ value, label, hint }) => (
          <RadioItem key={value} value={value} hint={hint}>
            {label}
          </RadioItem>
        ))}
      </RadioGroup>
      {choice && (
        <Field label="Additional notes (optional)">
          {(aria) => (
            <Textarea
              {...aria}
              rows={2}
              maxLength={2000}
              placeholder="Any details that might help..."
              value={notes}
              onChange={(event) => setNotes(event.target.value)}
            />
          )}
        </Field>
      )}
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" size="lg" onClick={onBack}>
          Back
        </Button>
        <SubmitButton busy={false} disabled={!choice}>
          Continue
        </SubmitButton>
      </div>
    </form>
  )
}
