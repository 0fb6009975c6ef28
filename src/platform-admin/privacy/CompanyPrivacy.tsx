/*
 * Shows all that concerns the privacy of one company in five tabs: its information officer,
 * requests, retention, breaches and policies. The configuration is loaded first, and the tabs
 * appear only when it is known, so the form starts from the stored record. Officer and policies
 * are two views of one form, while the other three tabs load their own lists by tenantId. The open
 * tab stands in the address, which lets links from elsewhere lead straight to it.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormPart } from '@/ui/record/FormPart'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useAddress } from '@/ui/useAddress'
import { BreachList } from './BreachList'
import { configSchema, type PrivacyConfig, privacyConfig, savePrivacyConfig } from './privacy'
import { RequestList } from './RequestList'
import { RetentionList } from './RetentionList'

export function CompanyPrivacy({ tenantId }: { tenantId: string }) {
  const { data: config, error, refetch } = useQuery(privacyConfig(tenantId))
  // Only a failure with nothing loaded takes the place of the page. If a later refresh fails, the
  // earlier data and whatever has been typed stay in view.
  if (error && config === undefined)
    return <LoadError what="Privacy details" error={error} onRetry={refetch} />
  // Undefined means not loaded yet. Null is an answer as well: the company has no configuration so
  // far, and the form then starts empty.
  if (config === undefined) return <Skeleton className="h-64" />
  return (
    <FormPart>
      <Sections tenantId={tenantId} config={config} />
    </FormPart>
  )
}

/**
 * One object for all renders, so a company without a record hands the form the same value each
 * time and not a new one that could pass for a changed record.
 */
const NEW_CONFIG = {}
const REFRESH = ['popia_config', 'dsar_requests']

/** Two of the tabs show parts of one record: what is typed in one stays while the other is open, and is saved with it. */
function Sections({ tenantId, config }: { tenantId: string; config: PrivacyConfig | null }) {
  // The section parameter is the one that CompanyLink writes.
  const [params, change] = useAddress()
  // Made here, above the tabs, and not inside one of them, so that changing the tab can't discard
  // it. The save function gets the loaded config too, null included, so it can tell a first save
  // from a later one.
  const form = useRecordForm({
    schema: configSchema,
    record: config ?? NEW_CONFIG,
    save: savePrivacyConfig(tenantId, config),
    success: 'POPIA configuration saved',
    failure: 'Failed to save configuration',
    refresh: REFRESH,
  })
  const { control } = form
  // The link to the public page depends on the stored record and not on the switch: after
  // switching it on, the link appears only when the change has been saved and loaded again.
  const officer = (
    <RecordForm
      form={form}
      title="Information Officer Details"
      subtitle="Required under POPIA Section 55 — your designated Information Officer"
      saveLabel="Save Configuration"
    >
      <FormField control={control} name="information_officer_name" label="Full Name">
        {(field) => <Input {...field} placeholder="Thandi Mokoena" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="information_officer_email" label="Email">
        {(field) => <Input {...field} type="email" placeholder="privacy@example.co.za" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="information_officer_phone" label="Phone">
        {(field) => <Input {...field} type="tel" placeholder="+27 xx xxx xxxx" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="company_registration" label="Company Registration No.">
        {(field) => <Input {...field} placeholder="2024/123456/07" autoComplete="off" />}
      </FormField>
      <FormSwitch
        control={control}
        name="is_published"
        label="Publish policies (make publicly accessible)"
        hint={
          config?.is_published && (
            <Link to={`/policies/${tenantId}`} target="_blank" className="text-primary underline">
              Open the public page
            </Link>
          )
        }
      />
    </RecordForm>
  )
  // The version in the hint is read from the stored record, or is 1.0 where there is none. It is
  // only shown; no field here changes it.
  const policies = (
    <RecordForm
      form={form}
      title="Privacy & Cookie Policies"
      subtitle="Edit your privacy policy, cookie policy, and terms of service"
      saveLabel="Save Policies"
    >
      <FormField
        control={control}
        name="privacy_policy_text"
        label="Privacy Policy"
        hint={`Version ${config?.privacy_policy_version || '1.0'}`}
      >
        {(field) => <PolicyText {...field} placeholder="Enter your privacy policy text here..." />}
      </FormField>
      <FormField control={control} name="cookie_policy_text" label="Cookie Policy">
        {(field) => <PolicyText {...field} placeholder="Enter your cookie policy text here..." />}
      </FormField>
      <FormField control={control} name="terms_of_service_text" label="Terms of Service">
        {(field) => <PolicyText {...field} placeholder="Enter your terms of service text here..." />}
      </FormField>
    </RecordForm>
  )
  // Without a section in the address the officer tab is open. Changing tabs sets only this
  // parameter, so the others in the address stay as they are.
  return (
    <TabbedSections
      value={params.get('section') ?? 'officer'}
      onValueChange={(section) => change((now) => now.set('section', section))}
      tabs={[
        { value: 'officer', label: 'Info Officer', content: officer },
        { value: 'requests', label: 'DSAR Requests', content: <RequestList tenantId={tenantId} /> },
        { value: 'retention', label: 'Retention', content: <RetentionList tenantId={tenantId} /> },
        { value: 'breaches', label: 'Breaches', content: <BreachList tenantId={tenantId} /> },
        { value: 'policies', label: 'Policies', content: policies },
      ]}
    />
  )
}

/**
 * The class comes after the spread props, so one passed from outside would be overridden. The
 * component stands outside Sections because one defined within it would be a new type at each
 * render, and the text field would lose its focus while somebody types.
 */
const PolicyText = (props: React.ComponentProps<typeof Textarea>) => (
  <Textarea {...props} className="min-h-40 font-mono" />
)
