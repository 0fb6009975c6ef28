import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { CopyField } from './CopyField'
import { type MadeSecret, type Platform, setSecret } from './deliveryPlatforms'
import { platformName } from './platformNames'

interface WebhookSecretProps {
  platform: Platform
  made: string | undefined
  onMade: (made: MadeSecret) => void
}

/** What the platform signs its orders with. It is kept encrypted, and shown only when it was made. */
export function WebhookSecret({ platform, made, onMade }: WebhookSecretProps) {
  const [typed, type] = useState('')
  const isSet = platform.webhook_secret !== null
  const saving = useSave((secret: string | null | undefined) => setSecret(platform.id, secret), {
    success: 'Updated',
    failure: 'Error',
    refresh: ['delivery_platforms'],
    onSaved(saved) {
      type('')
      onMade(saved)
    },
  })

  function saveTyped() {
    if (typed && !saving.isPending) saving.mutate(typed)
  }

  async function change(secret: null | undefined) {
    const isAgreed =
      !isSet ||
      (await confirm({
        title: `${secret === null ? 'Remove' : 'Replace'} the webhook secret?`,
        consequence: `${platformName(platform.platform)} signs with the old one: its orders are refused until it has ${secret === null ? 'a new' : 'the new'} one.`,
        action: secret === null ? 'Remove' : 'Replace',
        destructive: secret === null,
      }))
    if (isAgreed) saving.mutate(secret)
  }

  if (made) {
    return (
      <CopyField
        label="Webhook Secret"
        text={made}
        hint="Paste it in the platform's dashboard now: nobody can read it here later."
      />
    )
  }
  return (
    <Field label="Webhook Secret">
      {(aria) => (
        <span className="flex gap-2">
          <Input
            {...aria}
            type="password"
            autoComplete="new-password"
            placeholder={
              isSet ? 'Set. Type another one to replace it.' : 'Type the one that the platform gives you'
            }
            value={typed}
            onValueChange={type}
            // Half a secret would refuse the orders that come meanwhile.
            onBlur={saveTyped}
            onEnter={saveTyped}
          />
          <Button variant="outline" disabled={saving.isPending} onClick={() => change(undefined)}>
            New
          </Button>
          {isSet && (
            <Button variant="outline" disabled={saving.isPending} onClick={() => change(null)}>
              Remove
            </Button>
          )}
        </span>
      )}
    </Field>
  )
}
