/*
 * Shows and saves the firearms dealer settings of a store, or of the company when no branch is
 * chosen, with the official identifiers below them. The page reads the settings for that tenant
 * and branch and hands them to the form, which falls back to the defaults when none are stored.
 * Saving is bound to the same tenant and branch as reading, so both must change together. The
 * identifier panels work apart from this form and take only the ids of the party they belong to.
 */
import type { Control } from 'react-hook-form'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { DateField } from '@/ui/fields/DateField'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { FormSection } from '@/ui/page/Section'
import type { FormValues } from '@/ui/record/formValues'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PartyIdentifiersPanel } from '../identifiers/PartyIdentifiersPanel'
import {
  DEFAULT_DEALER_SETTINGS,
  dealerSettingsSchema,
  readDealerSettings,
  saveDealerSettings,
} from './dealerSettings'

/**
 * Two halves fill a row of six columns, as the issue and expiry dates do. Both class names are
 * written out in full, because Tailwind finds classes by scanning the source text and would miss
 * ones put together at run time.
 */
const HALF = 'sm:col-span-3'
const WHOLE = 'sm:col-span-6'

/** Who a store is in the eyes of the Firearms Control Act. */
export default function FirearmsDealerSettings() {
  // The default turns an undefined branch into null, so that the query key, the reading and the
  // saving all get the same value for "no branch".
  const { tenantId, branchId = null } = usePortalContext().context
  // Everything below needs a tenant; a branch is optional.
  if (!tenantId) return null
  // The query key holds tenant and branch, so changing store reads that store's settings and
  // doesn't show the cached ones of another. Without a branch the tenant's id stands in as the
  // record's id. The identifiers of the legal entity are shown in either case, and those of the
  // premises only once there is a branch to attach them to.
  return (
    <div className="grid gap-8">
      <RecordPage
        id={branchId ?? tenantId}
        name="dealer"
        title="Dealer Settings"
        queryKey={['fc_dealer_settings', tenantId, branchId]}
        read={() => readDealerSettings(tenantId, branchId)}
      >
        {(found) =>
          found && <SettingsForm settings={found.settings} tenantId={tenantId} branchId={branchId} />
        }
      </RecordPage>
      <PartyIdentifiersPanel
        tenantId={tenantId}
        partyType="tenant"
        partyId={tenantId}
        title="Legal entity identifiers"
        description="VAT number, company registration, customs client code — belong to the legal entity, not to a specific store."
      />
      {branchId && (
        <PartyIdentifiersPanel
          tenantId={tenantId}
          partyType="branch"
          partyId={branchId}
          title="Licensed premises identifiers"
          description="Firearm dealer licence, gunsmith licence, liquor licence — belong to this specific store premises. A multi-branch dealer holds a separate dealer licence per branch."
        />
      )}
    </div>
  )
}

/**
 * Each row holds the switch's field, its label, the field for the number and the label of that
 * one, in the order in which the form takes them apart. "as const" keeps the field names as exact
 * literals, which lets the compiler check them against the form's schema; as plain strings they
 * would not fit. A new licence needs both of its fields in the schema and one row here.
 */
const ADDITIONAL = [
  ['holds_gunsmith_licence', 'Holds gunsmith licence', 'gunsmith_licence_no', 'Gunsmith licence no.'],
  ['holds_s20_business_licence', 'Holds s.20 business licence', 's20_licence_no', 's.20 licence no.'],
  ['is_accredited_range', 'Accredited shooting range', 'range_accreditation_no', 'Range accreditation no.'],
] as const

interface SettingsFormProps {
  /**
   * Derived from what the reading function returns, so a change there reaches the form without a
   * second type to keep in step. It is the inner settings and not the whole answer: an answer
   * without settings still opens the form, while no answer renders nothing.
   */
  settings: Awaited<ReturnType<typeof readDealerSettings>>['settings']
  tenantId: string
  branchId: string | null
}

function SettingsForm({ settings, tenantId, branchId }: SettingsFormProps) {
  // The defaults replace missing settings as a whole and are not merged in. Settings that are
  // stored but have an empty field keep that field empty at this point, and don't take the default
  // for it. The save function is made for this tenant and branch before the form uses it.
  const form = useRecordForm({
    schema: dealerSettingsSchema,
    record: settings ?? DEFAULT_DEALER_SETTINGS,
    save: saveDealerSettings(tenantId, branchId),
    success: 'Firearms dealer settings saved',
  })
  // Ties each field to the one form, including those in OfficeFields.
  const { control } = form
  // A licence number appears only while its switch is on: watching the switch renders the form
  // again at each change. The cap takes whole numbers from 0, the retention whole years from 1;
  // these are limits of the inputs, and the schema is handed to the form separately.
  return (
    <RecordForm form={form} title="Dealer Settings" saveLabel="Save Settings">
      <FormSection
        title="Module status"
        note="Kept on record only: firearms pages follow the company option, and no till blocks a sale."
      >
        <FormSwitch control={control} name="is_active" label="Firearms module active" className={WHOLE} />
      </FormSection>
      <FormSection title="Dealer Licence">
        <FormField control={control} name="dealer_licence_no" label="Dealer Licence No." className={WHOLE}>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="dealer_licence_issued_at" label="Issued" className={HALF}>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="dealer_licence_expires_at" label="Expires" className={HALF}>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField
          control={control}
          name="licensed_premises_address"
          label="Licensed Premises Address"
          className={WHOLE}
        >
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
      </FormSection>
      <FormSection title="Additional Licences">
        {ADDITIONAL.map(([name, label, number, numberLabel]) => (
          <div key={name} className="grid gap-3 sm:col-span-6">
            <FormSwitch control={control} name={name} label={label} />
            {form.watch(name) && (
              <FormField control={control} name={number} label={numberLabel}>
                {(field) => <Input {...field} autoComplete="off" />}
              </FormField>
            )}
          </div>
        ))}
      </FormSection>
      <OfficeFields control={control} />
      <FormSection title="Rules" note="Kept on record only: tills don’t act on them.">
        <FormField
          control={control}
          name="ammo_per_transaction_cap"
          label={
            <>
              Ammunition cap per transaction —{' '}
              <span className="text-warning">Business rule — not a legal requirement</span>
            </>
          }
          hint={
            <>
              South African law (Firearms Control Act s.91) caps <em>possession</em> at 200 cartridges per
              licensed firearm. It does <strong>not</strong> cap how much may be sold in one transaction. This
              is your own store policy.
            </>
          }
          className={WHOLE}
        >
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
        <FormField control={control} name="retention_years" label="Record retention (years)" className={HALF}>
          {(field) => <NumberField {...field} min={1} decimals={0} />}
        </FormField>
      </FormSection>
    </RecordForm>
  )
}

/**
 * Takes only the form's control, typed by the same schema, so a misspelt field name fails to
 * compile here just as it would in the main form. Its fields are saved together with the others
 * and have no button of their own.
 */
function OfficeFields({ control }: { control: Control<FormValues<typeof dealerSettingsSchema>> }) {
  return (
    <FormSection title="DFO & CFR" note="The return’s mode and e-mail are kept on record only.">
      <FormField control={control} name="dfo_office_name" label="DFO office name" className={HALF}>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="dfo_contact" label="DFO contact" className={HALF}>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="cfr_return_mode" label="CFR return mode" className={HALF}>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="cfr_return_email" label="CFR return email" className={HALF}>
        {(field) => <Input {...field} type="email" />}
      </FormField>
    </FormSection>
  )
}
