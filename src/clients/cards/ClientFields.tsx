/*
 * Lays out the inputs of a client's form, for adding one and for editing one alike. The caller
 * owns the form state and hands in its control; a field ties one name of the client schema to an
 * input through a render function, so nothing is kept or saved here. Two switches shape the form:
 * isNew brings in the code field and drops the active checkbox, and withCredit decides whether
 * terms, limit and credit status are rendered.
 */
import type { Control } from 'react-hook-form'
import type { z } from '@/shared/zod'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import type { FormValues } from '@/ui/record/formValues'
import { type clientSchema, clientTypes, creditStates, USUAL_TERMS } from './clientCards'

interface ClientFieldsProps {
  /**
   * The fields hold FormValues while they are edited; the last type parameter is what the schema
   * yields once it has parsed them, for instance with the name trimmed.
   */
  control: Control<FormValues<typeof clientSchema>, unknown, z.output<typeof clientSchema>>
  /** What stood there when the form was opened. */
  stored: { client_type: string | null; credit_status: string | null }
  isNew?: boolean
  /** Only who keeps clients gives credit. */
  withCredit: boolean
}

/**
 * Spans out of the six columns of the grid, so two halves or three thirds fill a row. They count
 * from the sm breakpoint up; below it the grid has one column and a field takes the full width.
 */
const HALF = 'sm:col-span-3'
const THIRD = 'sm:col-span-2'
const WHOLE = 'sm:col-span-6'

/**
 * The name is whole for a new client because code and type then share the next row (3 + 3);
 * otherwise name and type share the first. Both selects build their options from the stored value,
 * not from the one now chosen, so a word unknown to the lists can still be picked again after the
 * user has tried another. A stored type of null, for example, gives a first option with an empty
 * value and the label Cash.
 */
export function ClientFields({ control, stored, isNew = false, withCredit }: ClientFieldsProps) {
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-6">
      <FormField control={control} name="name" label="Name" required className={isNew ? WHOLE : HALF}>
        {(field) => <Input {...field} />}
      </FormField>
      {isNew && (
        <FormField control={control} name="client_code" label="Client code" className={HALF}>
          {(field) => <Input {...field} placeholder="Auto-generated" />}
        </FormField>
      )}
      <FormField control={control} name="client_type" label={isNew ? 'Client type' : 'Type'} className={HALF}>
        {(field) => <Select {...field} options={clientTypes(stored.client_type)} />}
      </FormField>
      <FormField control={control} name="email" label="Email" className={HALF}>
        {(field) => <Input {...field} type="email" />}
      </FormField>
      <FormField control={control} name="phone" label="Phone" className={HALF}>
        {(field) => <Input {...field} type="tel" />}
      </FormField>
      <FormField control={control} name="vat_number" label="VAT number" className={HALF}>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="registration_number" label="Registration no." className={HALF}>
        {(field) => <Input {...field} />}
      </FormField>
      {withCredit && (
        <>
          <FormField
            control={control}
            name="payment_terms_days"
            label="Payment terms (days)"
            className={THIRD}
          >
            {(field) => <NumberField {...field} min={0} decimals={0} placeholder={String(USUAL_TERMS)} />}
          </FormField>
          <FormField control={control} name="credit_limit" label="Credit limit" className={THIRD}>
            {(field) => <NumberField {...field} min={0} prefix="R" />}
          </FormField>
          <FormField control={control} name="credit_status" label="Credit status" className={THIRD}>
            {(field) => <Select {...field} options={creditStates(stored.credit_status)} />}
          </FormField>
        </>
      )}
      <FormField control={control} name="address" label="Address" className={WHOLE}>
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <FormField control={control} name="notes" label="Notes" className={WHOLE}>
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      {!isNew && (
        <FormCheckbox
          control={control}
          name="is_active"
          label="Active"
          hint="An inactive client is no longer offered on documents."
          className={WHOLE}
        />
      )}
    </div>
  )
}
