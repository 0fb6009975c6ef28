/*
 * Draws the signup fields about the person: name, email, mobile number and password, with a link
 * for those who already have an account. What is typed lives in the parent's form and returns
 * through onChange one field at a time; only the visibility of the password is kept here.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { SHORTEST_PASSWORD, type StepProps } from './signup'

export function DetailsStep({
  form,
  onChange,
  onSwitchToLogin,
}: StepProps & { onSwitchToLogin: () => void }) {
  // Starts hidden, and is hidden again whenever the step is mounted anew, because the state goes
  // with the component.
  const [isShown, setIsShown] = useState(false)
  // The autocomplete values matter to password managers: "username" on the email and
  // "new-password" on the password let them save both as one login and offer a fresh password
  // instead of filling in an old one. Capitalisation is off for the email because phone keyboards
  // may otherwise start it with a capital. The eye button only switches the input's type between
  // text and password, so the typed value stays. It lies over the right end of the input, where
  // the wider padding keeps long passwords from running under it.
  return (
    <div className="grid gap-4">
      <Field label="Full Name" required>
        {(aria) => (
          <Input
            {...aria}
            className="h-control-lg"
            autoFocus
            autoComplete="name"
            maxLength={100}
            placeholder="Naledi Khumalo"
            value={form.full_name}
            onValueChange={(full_name) => onChange({ full_name })}
          />
        )}
      </Field>
      <Field label="Email" required>
        {(aria) => (
          <Input
            {...aria}
            className="h-control-lg"
            type="email"
            autoComplete="username"
            autoCapitalize="none"
            maxLength={254}
            placeholder="you@company.co.za"
            value={form.email}
            onValueChange={(email) => onChange({ email })}
          />
        )}
      </Field>
      <Field label="Mobile Number">
        {(aria) => (
          <Input
            {...aria}
            className="h-control-lg"
            type="tel"
            autoComplete="tel"
            maxLength={40}
            placeholder="+27 82 123 4567"
            value={form.phone}
            onValueChange={(phone) => onChange({ phone })}
          />
        )}
      </Field>
      <Field label="Password" required>
        {(aria) => (
          <div className="relative">
            <Input
              {...aria}
              className="h-control-lg pr-12"
              type={isShown ? 'text' : 'password'}
              autoComplete="new-password"
              placeholder={`Min ${SHORTEST_PASSWORD} characters`}
              maxLength={200}
              value={form.password}
              onValueChange={(password) => onChange({ password })}
            />
            <Button
              variant="ghost"
              size="icon"
              aria-label={isShown ? 'Hide password' : 'Show password'}
              className="absolute top-1/2 right-1 -translate-y-1/2"
              onClick={() => setIsShown(!isShown)}
            >
              {isShown ? <EyeOff /> : <Eye />}
            </Button>
          </div>
        )}
      </Field>
      <p className="text-muted-foreground">
        Already have an account?{' '}
        <Button variant="link" className="touch-area h-auto px-0" onClick={onSwitchToLogin}>
          Sign in
        </Button>
      </p>
    </div>
  )
}
