import { Field } from '@/ui/fields/Field'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { Alert } from '@/ui/page/Alert'
import { FormSection } from '@/ui/page/Section'
import { FormPart } from '@/ui/record/FormPart'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { AppReviewCredentials } from './AppReviewCredentials'
import type { CentreProps } from './centreSections'
import { configurationSchema, featuresSchema, saveConfiguration, saveFeatures } from './companySettings'

const BRAND = [
  ['app_display_name', 'App display name'],
  ['logo_url', 'Logo URL', 'https://'],
  ['splash_image_url', 'Splash image URL', 'https://'],
  ['primary_color', 'Primary colour', '#3b82f6'],
  ['accent_color', 'Accent colour', '#0bb8d4'],
] as const

const CONTACT = [
  ['terms_url', 'Terms URL', 'https://'],
  ['privacy_url', 'Privacy URL', 'https://'],
  ['support_email', 'Support email'],
  ['support_phone', 'Support phone'],
] as const

const STATUSES = ['Draft', 'Review', 'Live', 'Suspended'].map((label) => ({
  value: label.toLowerCase(),
  label,
}))

const SWITCHES = [
  ['loyalty_enabled', 'Loyalty'],
  ['online_ordering_enabled', 'Online ordering'],
  ['push_notifications_enabled', 'Push notifications'],
  ['dependent_profiles_enabled', 'Dependent profiles'],
  ['qr_member_code_enabled', 'QR member code'],
] as const

const FEATURES = [
  ['wallet_balance_enabled', 'Wallet balance & history'],
  ['wallet_topups_enabled', 'Wallet top-ups'],
  ['wallet_payment_authorization_enabled', 'Wallet payment authorisation'],
  ['wallet_support_enabled', 'Member help requests'],
  ['support_tickets_enabled', 'Support ticket queue'],
  ['community_enabled', 'Community feed'],
  ['marketing_push_enabled', 'Marketing push'],
] as const

const LIMITS = [
  ['wallet_topup_min_cents', 'Top-up minimum (R)'],
  ['wallet_topup_max_cents', 'Top-up maximum (R)'],
  ['wallet_topup_daily_cap_cents', 'Daily cap per member (R)'],
] as const

/** What a company begins with. */
const FIRST = { app_status: 'draft', loyalty_enabled: true, qr_member_code_enabled: true }

export default function AppSettingsSection(props: CentreProps) {
  return (
    <div className="grid grid-cols-1 gap-4">
      <FormPart inCard>
        <ConfigurationForm {...props} />
      </FormPart>
      <FormPart inCard>
        <FeaturesForm {...props} />
      </FormPart>
      <AppReviewCredentials customerId={props.customerId} />
    </div>
  )
}

type Settings = NonNullable<CentreProps['overview']['settings']>

function ConfigurationForm({ customerId, overview: { settings } }: CentreProps) {
  const form = useRecordForm({
    schema: configurationSchema,
    record: { ...((settings ?? FIRST) as Settings), id: customerId },
    save: saveConfiguration(customerId),
    success: 'App settings saved',
    failure: 'Could not save',
    refresh: ['app-operations'],
  })
  const { control } = form
  const textFields = (fields: typeof BRAND | typeof CONTACT) =>
    fields.map(([name, label, placeholder]) => (
      <FormField key={name} control={control} name={name} label={label} className="sm:col-span-3">
        {(field) => <Input {...field} autoComplete="off" placeholder={placeholder} />}
      </FormField>
    ))
  return (
    <RecordForm
      form={form}
      title="App configuration"
      subtitle="Branding and contact details used by the member mobile app."
      saveLabel="Save app settings"
    >
      <FormSection title="Brand">
        {textFields(BRAND)}
        <Field label="Wallet label" className="sm:col-span-3">
          {(aria) => <Input {...aria} disabled value={settings?.wallet_label ?? ''} />}
        </Field>
        <FormField control={control} name="app_description" label="App description" className="sm:col-span-6">
          {(field) => <Textarea {...field} rows={3} />}
        </FormField>
      </FormSection>
      <FormSection title="Legal and support">{textFields(CONTACT)}</FormSection>
      <FormSection title="What the app offers">
        <FormField control={control} name="app_status" label="App status" className="sm:col-span-3">
          {(field) => <Select {...field} options={STATUSES} />}
        </FormField>
        <div className="grid gap-3 sm:col-span-6 sm:grid-cols-2">
          {SWITCHES.map(([name, label]) => (
            <FormCheckbox key={name} control={control} name={name} label={label} />
          ))}
        </div>
      </FormSection>
    </RecordForm>
  )
}

function FeaturesForm({ customerId, overview }: CentreProps) {
  const { settings, gateway, mayAsk } = overview
  const mayChange = mayAsk.includes('save_wallet_capabilities')
  const form = useRecordForm({
    schema: featuresSchema,
    record: { ...((settings ?? {}) as Settings), id: customerId },
    save: saveFeatures(customerId),
    success: 'Wallet & member features saved',
    failure: 'Could not save',
    refresh: ['app-operations'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Wallet & member features"
      subtitle={`Head-office switches for the member wallet and help features. Changing these is restricted${mayChange ? '' : ' to administrators of the whole company'} and every change is written to the audit trail.`}
      readOnly={!mayChange}
      saveLabel="Save wallet & member features"
    >
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-6">
        <div className="grid gap-3 sm:col-span-6 sm:grid-cols-2">
          {FEATURES.map(([name, label]) => (
            <FormCheckbox key={name} control={control} name={name} label={label} />
          ))}
        </div>
        {LIMITS.map(([name, label]) => (
          <FormField key={name} control={control} name={name} label={label} className="sm:col-span-2">
            {({ value, onValueChange, ...field }) => (
              <NumberField
                {...field}
                value={value === null ? null : value / 100}
                onValueChange={(rand) => onValueChange(rand === null ? null : Math.round(rand * 100))}
              />
            )}
          </FormField>
        ))}
        {gateway.status !== 'sandbox' && gateway.status !== 'live' && (
          <Alert variant="warning" title="PayFast wallet gateway is not configured" className="sm:col-span-6">
            <p>
              Wallet top-ups cannot be switched on until the wallet PayFast settings are captured as protected
              platform secrets. These are separate from the subscription PayFast settings and are never shown
              in this console.
            </p>
            {gateway.missing.length > 0 && (
              <ul className="list-disc pl-5 font-mono">
                {gateway.missing.map((name) => (
                  <li key={name}>{name}</li>
                ))}
              </ul>
            )}
          </Alert>
        )}
      </div>
    </RecordForm>
  )
}
