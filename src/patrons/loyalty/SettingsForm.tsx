/*
 * Lets somebody read, edit and save the loyalty programme of one company. Settings fetches the
 * stored row and hands it to SettingsForm, whose form state comes from useSettingsForm with
 * defaults put in for whatever is missing. The programme type and the on/off switch are watched,
 * and they decide which fields show, how they are worded and which of them are locked. A save
 * passes through the edit guard before it reaches the form's own submit.
 */
import type { ReactNode } from 'react'
import { Controller } from 'react-hook-form'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { Field } from '@/ui/fields/Field'
import { FormSwitch } from '@/ui/fields/Form'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { Switch } from '@/ui/fields/Switch'
import { FormSection } from '@/ui/page/Section'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  type LoyaltySettings,
  MEMBER_TIERS,
  PROGRAMS,
  readSettings,
  saveSettings,
  settingsSchema,
  shownSettings,
} from './loyalty'
import { Amount, ProgramFields } from './ProgramFields'
import { TierBadge } from './TierBadge'

interface SettingsProps {
  tenantId: string
  title: string
  tabs: ReactNode
}

/** What members of a company get. */
export function Settings(props: SettingsProps) {
  // The row is wrapped in an object because readSettings gives null for a company that has saved
  // nothing. { settings: null } is still truthy, so the form opens with the defaults, while a bare
  // null would fail the check on found and leave the page empty.
  return (
    <RecordPage
      id={props.tenantId}
      name="loyalty programme"
      title={props.title}
      queryKey={['loyalty_settings', props.tenantId]}
      read={async (id) => ({ settings: await readSettings(id) })}
    >
      {(found) => found && <SettingsForm {...props} settings={found.settings} />}
    </RecordPage>
  )
}

/**
 * Null settings become a full set of defaults here, such as 10 stamps to a card. On saving,
 * saveSettings writes only the changed fields and passes the returned row through shownSettings
 * again, so what comes back has the same shape as the record that the form began with.
 */
function useSettingsForm(tenantId: string, settings: LoyaltySettings | null) {
  return useRecordForm({
    schema: settingsSchema,
    record: shownSettings(settings),
    save: saveSettings(tenantId),
    success: 'Loyalty settings saved successfully!',
    failure: 'Failed to save settings',
    // A till in the same browser keeps it under the second name.
    refresh: ['loyalty_settings', 'loyalty-settings'],
  })
}

function SettingsForm({
  tenantId,
  title,
  tabs,
  settings,
}: SettingsProps & { settings: LoyaltySettings | null }) {
  // canEdit makes the form read-only, while banner is placed after the tabs that the caller passed
  // in.
  const { canEdit, guard, banner } = useHqEditGuard('The loyalty programme')
  const form = useSettingsForm(tenantId, settings)
  const { control, watch } = form
  // Watched rather than read once, so that choosing another programme swaps its fields, the tier
  // note and the bonus title before anything is saved.
  const program = watch('program_type')
  // Locks everything but the switch for is_enabled, which stands outside the disabled fieldset so
  // that a programme can be turned on again.
  const isOff = !watch('is_enabled')
  // Only the title changes: under each programme the amounts are kept in welcome_points and
  // birthday_bonus_points.
  const bonus = program === 'stamp_card' ? 'Bonus Stamps' : 'Bonus Points'
  // The spread keeps the rest of the form as it is and replaces submit alone, so that saving from
  // RecordForm goes by way of the guard.
  return (
    <RecordForm
      form={{ ...form, submit: () => guard('Save Settings', form.submit) }}
      title={title}
      tabs={
        <>
          {tabs}
          {banner}
        </>
      }
      readOnly={!canEdit}
      saveLabel="Save Settings"
      savingLabel="Saving..."
    >
      <FormSection title="Loyalty Program Settings" note="Configure your customer loyalty rewards program">
        <FormSwitch
          control={control}
          name="is_enabled"
          label="Enable Loyalty Program"
          hint="Turn on loyalty rewards for your customers"
          className="sm:col-span-6"
        />
        <Controller
          control={control}
          name="loyalty_scope"
          render={({ field: { value, onChange } }) => (
            <Field
              inline
              label="Per-Branch Loyalty"
              hint={`When ON, members and points are isolated to each branch. When OFF, loyalty is shared nationally across all branches. ${ONLY_ON_RECORD}`}
              className="sm:col-span-6"
            >
              {(aria) => (
                <Switch
                  {...aria}
                  disabled={isOff}
                  checked={value === 'branch'}
                  onCheckedChange={(isOn) => onChange(isOn ? 'branch' : 'national')}
                />
              )}
            </Field>
          )}
        />
      </FormSection>
      <fieldset disabled={isOff} className="contents">
        <FormSection title="Program Type" className="first:border-t">
          <Controller
            control={control}
            name="program_type"
            render={({ field }) => (
              <RadioGroup
                aria-label="Program Type"
                disabled={isOff}
                value={field.value}
                onValueChange={field.onChange}
                className="sm:col-span-6 sm:grid-cols-2"
              >
                {PROGRAMS.map(({ value, label, hint }) => (
                  <RadioItem key={value} value={value} hint={hint}>
                    {label}
                  </RadioItem>
                ))}
              </RadioGroup>
            )}
          />
        </FormSection>
        <ProgramFields control={control} program={program} reward={watch('stamp_reward_type')} />
        <FormSection
          title="Membership Tiers"
          note={`Set lifetime ${program === 'bucket_spend' ? 'spend' : 'points'} thresholds for automatic tier upgrades`}
        >
          {MEMBER_TIERS.map(({ key, tier }) => (
            <Amount key={key} control={control} name={key} label={<TierBadge tier={tier} />} />
          ))}
        </FormSection>
        <FormSection title={bonus}>
          <Amount
            control={control}
            name="welcome_points"
            label="Welcome Bonus"
            hint="Awarded when a new member registers"
          />
          <Amount
            control={control}
            name="birthday_bonus_points"
            label="Birthday Bonus"
            hint={`Awarded on member’s birthday. ${ONLY_ON_RECORD}`}
          />
        </FormSection>
      </fieldset>
    </RecordForm>
  )
}
