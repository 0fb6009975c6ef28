/*
 * Shows and changes the settings of one delivery platform. Each control saves its own field at
 * once through changePlatform, and the platforms are then refreshed, so the switches show what is
 * stored rather than a local state. The preparation time is the exception: PrepTime holds what is
 * typed until the field is left. A new webhook secret goes up through onMade and comes back down
 * as made.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { CopyField } from './CopyField'
import { changePlatform, type MadeSecret, orderAddress, type Platform, storesOf } from './deliveryPlatforms'
import { PlatformLabel } from './PlatformLabel'
import { platformName } from './platformNames'
import { WebhookSecret } from './WebhookSecret'

const FEWEST_MINUTES = 5
const MOST_MINUTES = 120
/**
 * Stands in when the field is left empty or at 0.
 */
const USUAL_MINUTES = 20

interface PlatformSettingsProps {
  platform: Platform
  /** A secret that was made just now. */
  made: string | undefined
  /**
   * The parent keeps the secret, so it must pass it back as made for it to be seen here.
   */
  onMade: (made: MadeSecret) => void
}

/**
 * Without a stored webhook secret a warning says that orders are refused, whatever the two
 * switches show.
 */
export function PlatformSettings({ platform, made, onMade }: PlatformSettingsProps) {
  const { id, tenant_id, is_active, auto_accept, webhook_secret } = platform
  const { data: stores } = useQuery(storesOf(tenant_id))
  // Counts the linked stores of this platform, inactive ones included. While they load it is
  // undefined and the note is left out; a count of 0 is shown.
  const linked = stores?.filter(({ platform_id }) => platform_id === id).length
  // Takes any part of the settings, so a control sends its own field and leaves the others as they
  // are.
  const { mutate: save } = useSave(
    (changes: Parameters<typeof changePlatform>[1]) => changePlatform(id, changes),
    {
      success: 'Updated',
      failure: 'Error',
      refresh: ['delivery_platforms'],
    },
  )
  const name = platformName(platform.platform)
  return (
    <Section
      className="max-w-[40rem]"
      title={<PlatformLabel platform={platform.platform} />}
      note={linked !== undefined && `${linked} store(s) linked`}
      action={
        <span className="flex items-center gap-3">
          <State>{is_active ? 'Active' : 'Inactive'}</State>
          <Switch
            aria-label={`${name} in use`}
            checked={is_active}
            onCheckedChange={(next) => save({ is_active: next })}
          />
        </span>
      }
    >
      <div className="grid gap-4 border-t pt-4">
        {!webhook_secret && (
          <Alert variant="warning" title="Orders are refused">
            Without a webhook secret nobody can tell who sends them.
          </Alert>
        )}
        <Field
          inline
          label="Auto-Accept Orders"
          hint={auto_accept ? 'Orders auto-accepted' : 'Manual approval required'}
        >
          {(aria) => (
            <Switch {...aria} checked={auto_accept} onCheckedChange={(next) => save({ auto_accept: next })} />
          )}
        </Field>
        <PrepTime
          minutes={platform.default_prep_minutes}
          onChange={(minutes) => save({ default_prep_minutes: minutes })}
        />
        <WebhookSecret platform={platform} made={made} onMade={onMade} />
        <CopyField label="Webhook URL (paste in platform dashboard)" text={orderAddress(platform.platform)} />
      </div>
    </Section>
  )
}

interface PrepTimeProps {
  minutes: number | null
  onChange: (minutes: number) => void
}

/** Written when the field is left: half a number would count for orders that come meanwhile. */
function PrepTime({ minutes, onChange }: PrepTimeProps) {
  // Undefined means untouched and shows the stored minutes; null means the user has emptied the
  // field. The two must stay apart, or an emptied field would fill up again while typing.
  const [typed, type] = useState<number | null>()
  const [isRefused, setRefused] = useState(false)
  // Decides what becomes of the typed number. With 20 stored, 45 is saved, 3 is refused and stays
  // in the field with the error, and an emptied field becomes 20, which equals the stored value
  // and is not written.
  function leave() {
    // Passing through the field without typing saves nothing.
    if (typed === undefined) return
    const next = typed || USUAL_MINUTES
    const isOutside = next < FEWEST_MINUTES || next > MOST_MINUTES
    setRefused(isOutside)
    if (isOutside) return
    // Back to untouched, so that the field follows the stored value again. A refused number
    // returns before this and stays to be corrected.
    type(undefined)
    if (next !== minutes) onChange(next)
  }
  return (
    <Field
      label="Default Prep Time (min)"
      error={isRefused ? `Not saved: from ${FEWEST_MINUTES} to ${MOST_MINUTES} minutes` : undefined}
    >
      {(aria) => (
        <NumberField
          {...aria}
          className="w-24"
          decimals={0}
          min={FEWEST_MINUTES}
          max={MOST_MINUTES}
          value={typed === undefined ? minutes : typed}
          onValueChange={type}
          onBlur={leave}
        />
      )}
    </Field>
  )
}
