/*
 * Shows the form for a new member, checks it and registers whoever was entered. The caller owns
 * the draft: every change goes up through `onChange` and comes back as `member`, so only the
 * running state lives here. A successful registration hands the patron to `onRegistered`, and a
 * failure becomes a problem message while the draft stays as it was.
 */
import { useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import type { Place } from '@/core/place'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { SelectedPatron } from '@/sale/saleSnapshot'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { DialogBody, DialogFooter } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { registerMember } from './members'

/**
 * The blank draft, whose type also serves as the type of the form's values.
 */
export const NO_MEMBER = { name: '', phone: '', email: '' }

/** No country has shorter ones. */
export const hasNumber = (text: string) => /(\d\D*){5}/.test(text)

interface RegisterMemberProps {
  place: Place | null
  member: typeof NO_MEMBER
  onChange: (member: typeof NO_MEMBER) => void
  onCancel: () => void
  onRegistered: (patron: SelectedPatron) => void
}

export function RegisterMember({ place, member, onChange, onCancel, onRegistered }: RegisterMemberProps) {
  const [isRunning, setRunning] = useState(false)

  async function register() {
    if (isRunning) return
    // The phone needs five digits, with anything between them: "079 123 4567" passes and "12-34"
    // does not. The email may stay empty.
    if (!place || !member.name.trim() || !hasNumber(member.phone)) {
      showProblem('Name and phone number are required')
      return
    }
    clearProblem()
    setRunning(true)
    try {
      // This also succeeds without a connection, when the member is queued on the device, so the
      // success message does not prove that the server knows him.
      const patron = await registerMember(place, member)
      notify.success('Patron registered successfully!')
      onRegistered(patron)
    } catch (error) {
      showProblem(refusalOf(error))
    } finally {
      setRunning(false)
    }
  }
  // The whole draft is copied with one key replaced, because `onChange` expects a complete member.
  const fieldOf = (name: keyof typeof NO_MEMBER) => ({
    value: member[name],
    onValueChange: (text: string) => onChange({ ...member, [name]: text }),
    autoComplete: 'off',
  })

  return (
    <form
      className="contents"
      noValidate
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        void register()
      }}
    >
      <DialogBody className="grid content-start gap-4">
        <Field label="Name" required>
          {(aria) => (
            <Input {...aria} {...fieldOf('name')} autoFocus={!member.name} placeholder="Full name" />
          )}
        </Field>
        <Field label="Phone Number" required>
          {(aria) => (
            <Input
              {...aria}
              {...fieldOf('phone')}
              autoFocus={Boolean(member.name)}
              type="tel"
              placeholder="Phone number"
            />
          )}
        </Field>
        <Field label="Email (Optional)">
          {(aria) => <Input {...aria} {...fieldOf('email')} type="email" placeholder="name@example.co.za" />}
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" size="lg" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" size="lg" disabled={isRunning}>
          {isRunning ? 'Registering...' : 'Register Member'}
        </Button>
      </DialogFooter>
    </form>
  )
}

function refusalOf(error: unknown): string {
  // 23505 is PostgreSQL's code for a unique violation, reported here as a phone number that is
  // already taken.
  const isKnown = error instanceof ServerFunctionError && error.reply.code === '23505'
  return isKnown
    ? 'This phone number is already registered'
    : `Failed to register patron: ${failureText(error)}`
}
