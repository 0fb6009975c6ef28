import { useState } from 'react'
import { sendMobileCode, verifyMobileCode } from '@/auth/mobileCode'
import { isE164Phone, normalizePhoneE164 } from '@/shared/phone'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Switch } from '@/ui/fields/Switch'
import { notify } from '@/ui/layers/toast'
import { FormSection } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type OwnProfile, turnOffSecondFactor } from './ownProfile'
import type { usePhoneProof } from './usePhoneProof'

interface SecondFactorProps {
  profile: OwnProfile
  prove: ReturnType<typeof usePhoneProof>['prove']
}

const REFRESH = ['profiles']

export function SecondFactor({ profile: { id, phone, hasSecondFactor }, prove }: SecondFactorProps) {
  const turning = useSave(
    async (isOn: boolean) => {
      if (!isOn) await turnOffSecondFactor(id)
      return isOn ? await prove({ turnOn: true }) : true
    },
    {
      refresh: REFRESH,
      onSaved: (isDone, isOn) => isDone && notify.success(`SMS MFA ${isOn ? 'enabled' : 'disabled'}`),
    },
  )

  function turn(isOn: boolean) {
    if (isOn && !isE164Phone(normalizePhoneE164(phone))) {
      notify.error(
        'Add a valid phone number to your profile (E.164 format, e.g. +27821234567) before enabling SMS MFA.',
      )
    } else turning.mutate(isOn)
  }

  return (
    <FormSection
      title="Two-Step Verification (SMS)"
      note="When enabled, dashboard sign-ins require a 6-digit code sent to your phone. POS terminal PIN access is not affected."
    >
      <Field
        inline
        label="SMS MFA"
        hint={`Phone on file: ${phone || '— not set —'}`}
        className="sm:col-span-6"
      >
        {(aria) => (
          <Switch {...aria} checked={hasSecondFactor} disabled={turning.isPending} onCheckedChange={turn} />
        )}
      </Field>
      <TestCode phone={phone} />
    </FormSection>
  )
}

function TestCode({ phone }: Pick<OwnProfile, 'phone'>) {
  const [code, setCode] = useState('')
  const [sentTo, setSentTo] = useState('')
  const sending = useSave(() => sendMobileCode(), {
    success: (sent) => `Test code sent to ${sent.phone || 'your phone'}`,
    onSaved: (sent) => setSentTo(sent.phone || phone!),
  })
  const verifying = useSave(() => verifyMobileCode(code, 'Invalid code'), {
    success: 'Code verified — MFA is working',
    onSaved() {
      setCode('')
      setSentTo('')
    },
  })
  const verify = () => code.length === 6 && !verifying.isPending && verifying.mutate()

  return (
    <section aria-label="Test your setup" className="grid gap-3 sm:col-span-6">
      <div>
        <h3 className="font-medium">Test your setup</h3>
        <p className="text-pretty text-muted-foreground text-xs">
          Send a one-time code to your phone and enter it below to confirm SMS delivery is working.
        </p>
      </div>
      <div className="flex flex-wrap items-center gap-2">
        <Button
          variant="outline"
          disabled={!phone || sending.isPending}
          onClick={() => {
            setSentTo('')
            sending.mutate()
          }}
        >
          {sending.isPending ? 'Sending…' : 'Send test code'}
        </Button>
        <Input
          aria-label="6-digit code"
          placeholder="6-digit code"
          inputMode="numeric"
          autoComplete="one-time-code"
          value={code}
          onValueChange={(text) => setCode(text.replace(/\D/g, '').slice(0, 6))}
          onEnter={verify}
          className="w-32 tabular-nums"
        />
        <Button variant="outline" disabled={code.length !== 6 || verifying.isPending} onClick={verify}>
          {verifying.isPending ? 'Verifying…' : 'Verify'}
        </Button>
      </div>
      {sentTo && <p className="text-muted-foreground text-xs">Sent to {sentTo}</p>}
    </section>
  )
}
