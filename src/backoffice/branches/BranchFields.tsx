/*
 * Supplies the field groups that branch forms share, all bound to one react-hook-form control that
 * the caller owns. ContactFields says which branch it is and how to reach it, and LegalFields
 * holds what a branch may override or leave to its client. Nothing is saved or validated here: the
 * groups only name the columns, so each name has to exist in BranchDetails. ThreeWay carries
 * nullable booleans through a select, where null is a choice of its own and not a missing answer.
 */
import type { Control } from 'react-hook-form'
import { type BoundField, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormSection } from '@/ui/page/Section'
import { ComplaintContactFields } from '../settings/ComplaintContactFields'
import type { BranchDetails } from './branches'

/** The form of a new branch, or of one that is there. */
export type DetailsControl = Control<BranchDetails>

interface FieldsProps {
  control: DetailsControl
}

/**
 * Stands both as the placeholder of an empty text field and as the label of the null option, so
 * that inheriting reads the same wherever it is possible.
 */
const INHERITS = 'Inherits from client'

/**
 * The ref is left out, so callers take it off the field before they spread the rest into this
 * component.
 */
interface ThreeWayProps extends Omit<BoundField<boolean | null>, 'ref'> {
  /** In the order of nothing, yes and no. */
  labels: readonly [string, string, string]
}

/** For columns that are true, false, or left to something else. */
export function ThreeWay({ labels, value, onValueChange, ...field }: ThreeWayProps) {
  // The option values are JSON texts: String(value) finds the current option and JSON.parse turns
  // the chosen one back into null, true or false. The order here has to match that of the labels.
  // With the VAT labels, false becomes 'false', stands at place 2 and shows as 'Not VAT
  // registered'.
  const options = ['null', 'true', 'false'].map((value, place) => ({ value, label: labels[place]! }))
  return (
    <Select
      {...field}
      options={options}
      value={String(value)}
      onValueChange={(chosen) => onValueChange(JSON.parse(chosen))}
    />
  )
}

/**
 * The fields come without a section, so the caller wraps them in one. Their spans fill rows of
 * six: 4 + 2, then 3 + 3, then 6.
 */
export function ContactFields({ control }: FieldsProps) {
  return (
    <>
      <FormField control={control} name="name" label="Branch Name" required className="sm:col-span-4">
        {(field) => <Input {...field} placeholder="Main Branch" />}
      </FormField>
      <FormField control={control} name="code" label="Branch Code" required className="sm:col-span-2">
        {(field) => <Input {...field} placeholder="BR001" />}
      </FormField>
      <FormField control={control} name="contact_email" label="Contact Email" className="sm:col-span-3">
        {(field) => <Input {...field} type="email" />}
      </FormField>
      <FormField control={control} name="contact_phone" label="Contact Phone" className="sm:col-span-3">
        {(field) => <Input {...field} type="tel" placeholder="+27 12 345 6789" />}
      </FormField>
      <FormField control={control} name="address" label="Address" className="sm:col-span-6">
        {(field) => <Textarea {...field} rows={2} placeholder="123 Main Street" />}
      </FormField>
    </>
  )
}

/** What stands on slips and invoices. */
export function LegalFields({
  control,
  isRegistered,
  leaveOpen = 'leave empty to inherit from client',
}: FieldsProps & { isRegistered: boolean; leaveOpen?: string }) {
  // The VAT number shows only while isRegistered is true. The caller decides that, and a branch
  // that inherits its registration should pass false, as null is not a yes.
  return (
    <>
      <FormSection title="Company Registration" note={`(${leaveOpen})`}>
        <FormField control={control} name="registered_name" label="Registered Name" className="sm:col-span-3">
          {(field) => <Input {...field} placeholder={INHERITS} />}
        </FormField>
        <FormField control={control} name="trading_as" label="Trading As" className="sm:col-span-3">
          {(field) => <Input {...field} placeholder={INHERITS} />}
        </FormField>
        <FormField
          control={control}
          name="registration_number"
          label="Registration Number"
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} placeholder={INHERITS} />}
        </FormField>
      </FormSection>
      <FormSection title="VAT Details" note="(leave unset to inherit)">
        <FormField
          control={control}
          name="is_vat_registered"
          label="VAT Registered (override)"
          className="sm:col-span-3"
        >
          {({ ref, ...field }) => (
            <ThreeWay {...field} labels={[INHERITS, 'VAT registered', 'Not VAT registered']} />
          )}
        </FormField>
        {isRegistered && (
          <FormField
            control={control}
            name="vat_number"
            label="VAT Number"
            required
            className="sm:col-span-3"
          >
            {(field) => <Input {...field} placeholder="4123456789" />}
          </FormField>
        )}
      </FormSection>
      <ComplaintContactFields control={control} note="(leave empty to inherit)" inherits={INHERITS} />
    </>
  )
}
