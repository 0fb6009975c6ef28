import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormSection, Section } from '@/ui/page/Section'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Steps } from '../Steps'
import {
  ACCENT_COLOUR,
  type AppSettings,
  appSettingsSchema,
  type Company,
  launchChecklist,
  newAppSettings,
  normaliseHexColour,
  PRIMARY_COLOUR,
  saveAppSettings,
  slugify,
} from './appSettings'

const TEXTS = [
  ['Brand', 'wallet_label', 'Wallet label', 'text'],
  ['Brand', 'loyalty_label', 'Loyalty label', 'text'],
  ['Brand', 'logo_url', 'Logo URL', 'url'],
  ['Brand', 'splash_image_url', 'Splash image URL', 'url'],
  ['Contact', 'terms_url', 'Terms URL', 'url'],
  ['Contact', 'privacy_url', 'Privacy URL', 'url'],
  ['Contact', 'support_email', 'Support email', 'email'],
  ['Contact', 'support_phone', 'Support phone', 'tel'],
] as const

const COLOURS = [
  ['primary_color', 'Primary colour (hex)', PRIMARY_COLOUR],
  ['accent_color', 'Accent colour (hex)', ACCENT_COLOUR],
] as const

const SWITCHES = [
  ['loyalty_enabled', 'Loyalty'],
  ['wallet_enabled', 'Quollet Wallet'],
  ['online_ordering_enabled', 'Online Ordering'],
  ['payments_enabled', 'Payments'],
  ['push_notifications_enabled', 'Push Notifications'],
  ['dependent_profiles_enabled', 'Dependents'],
  ['qr_member_code_enabled', 'QR Member Code'],
] as const

const STATUSES = ['Draft', 'Review', 'Live', 'Suspended'].map((label) => ({
  value: label.toLowerCase(),
  label,
}))

interface CustomerAppSettingsFormProps {
  company: Company
  /** Null where nothing was ever saved: what stands in the fields then is a suggestion. */
  settings: AppSettings | null
}

export function CustomerAppSettingsForm({ company, settings }: CustomerAppSettingsFormProps) {
  const form = useRecordForm({
    schema: appSettingsSchema,
    record: settings ?? newAppSettings(company),
    save: saveAppSettings(company.id),
    success: {
      title: 'Client app settings saved',
      description: 'The selected customer app configuration is isolated and updated.',
    },
    failure: 'Unable to save app settings',
    refresh: ['customer_app_settings'],
  })
  const { control } = form

  const textsOf = (section: (typeof TEXTS)[number][0]) =>
    TEXTS.filter(([of]) => of === section).map(([, name, label, type]) => (
      <FormField key={name} control={control} name={name} label={label} className="sm:col-span-3">
        {(field) => <Input {...field} type={type} />}
      </FormField>
    ))

  return (
    <RecordForm
      form={form}
      title="Customer App Settings"
      subtitle="Each customer has settings of its own. Its head office changes brand, contacts and features too."
      saveLabel="Save app settings"
      aside={
        <Section title="Launch checklist">
          <Steps steps={launchChecklist(form.watch())} />
        </Section>
      }
    >
      <FormSection title="Brand">
        <FormField
          control={control}
          name="app_display_name"
          label="App display name"
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="tenant_slug" label="Tenant slug" className="sm:col-span-3">
          {(field) => (
            <Input
              {...field}
              onBlur={() => {
                // Not while it is typed: the hyphen of "my-shop" stands at the end for a moment.
                field.onValueChange(slugify(field.value))
                field.onBlur()
              }}
            />
          )}
        </FormField>
        {textsOf('Brand')}
        {COLOURS.map(([name, label, fallback]) => (
          <FormField key={name} control={control} name={name} label={label} className="sm:col-span-3">
            {(field) => (
              <Input
                {...field}
                placeholder={fallback}
                onBlur={() => {
                  field.onValueChange(normaliseHexColour(field.value, fallback))
                  field.onBlur()
                }}
              />
            )}
          </FormField>
        ))}
      </FormSection>
      <FormSection title="Legal and support">{textsOf('Contact')}</FormSection>
      <FormSection title="Publishing">
        <FormField control={control} name="app_description" label="App description" className="sm:col-span-6">
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
        <FormField control={control} name="app_status" label="App status" className="sm:col-span-3">
          {(field) => <Select {...field} options={STATUSES} />}
        </FormField>
      </FormSection>
      <FormSection title="Features">
        {SWITCHES.map(([name, label]) => (
          <FormSwitch key={name} control={control} name={name} label={label} className="sm:col-span-3" />
        ))}
      </FormSection>
    </RecordForm>
  )
}
