/*
 * Draws the two inputs for a new password and checks them when the form is submitted. The inputs
 * keep their own values; `checkedPassword` reads them through `fieldOf` by the names 'password'
 * and 'confirmation', which therefore have to match in both places. The caller should give the
 * same `shortest` to both.
 */
import type { ReactNode } from 'react'
import { EntryField } from './EntryField'
import { showProblem } from './problem'
import type { useFieldErrors } from './useFieldErrors'

type PasswordErrors = Partial<Record<'password' | 'confirmation', string>>

interface NewPasswordFieldsProps {
  /** Whose password it is, so that password managers keep it under the right name. */
  email: string | undefined
  errors: PasswordErrors
  shortest: number
  label: ReactNode
  placeholders: [password: string, confirmation: string]
}

export function NewPasswordFields({ email, errors, shortest, label, placeholders }: NewPasswordFieldsProps) {
  // In a form with `noValidate`, as on the reset page, these limits don't stop a submit;
  // `checkedPassword` does.
  const rules = { type: 'password', autoComplete: 'new-password', required: true, minLength: shortest }
  return (
    <>
      <input type="email" name="username" autoComplete="username" value={email ?? ''} readOnly hidden />
      <EntryField
        {...rules}
        label={label}
        error={errors.password}
        name="password"
        autoFocus
        placeholder={placeholders[0]}
      />
      <EntryField
        {...rules}
        label="Confirm Password"
        error={errors.confirmation}
        name="confirmation"
        placeholder={placeholders[1]}
      />
    </>
  )
}

/** The new password, or null after telling what is wrong with it. */
export function checkedPassword(
  {
    fieldOf,
    point,
  }: Pick<ReturnType<typeof useFieldErrors<'password' | 'confirmation'>>, 'fieldOf' | 'point'>,
  shortest: number,
): string | null {
  // The first failed test decides the message, and the comparison comes before the length. With a
  // shortest of 6, 'abc' and 'abd' are reported as different, while 'abc' typed twice is reported
  // as too short.
  const password = fieldOf('password').value
  if (!password) {
    point('password', 'Choose a password')
  } else if (password !== fieldOf('confirmation').value) {
    showProblem('Passwords do not match')
    point('confirmation', 'Enter the same password again')
  } else if (password.length < shortest) {
    showProblem(`Password must be at least ${shortest} characters`)
    point('password', 'Choose a longer password')
  } else {
    return password
  }
  return null
}
