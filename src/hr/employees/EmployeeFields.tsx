import type { Control } from 'react-hook-form'
import { day } from '@/shared/officeText'
import { validateSaIdNumber } from '@/shared/saIdNumber'
import type { z } from '@/shared/zod'
import { DateField } from '@/ui/fields/DateField'
import { type BoundField, FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import type { FormValues } from '@/ui/record/formValues'
import type { employeeSchema } from './employeeRecord'
import type { FieldName, PlainField } from './employeeSections'

type Fields = FormValues<typeof employeeSchema>
export type EmployeeControl = Control<Fields, unknown, z.output<typeof employeeSchema>>

type SwitchName = { [Name in FieldName]: Fields[Name] extends boolean ? Name : never }[FieldName]

const COLUMNS = { 2: 'sm:col-span-2', 3: 'sm:col-span-3', 6: 'sm:col-span-6' }

/** A field that needs nothing but its row in the list of sections. */
export function EmployeeField({ control, field: row }: { control: EmployeeControl; field: PlainField }) {
  const { name, label, columns = 3, input, options, placeholder, required, hint } = row
  const captions = { label, hint, required, className: COLUMNS[columns] }
  if (input === 'switch') return <FormSwitch control={control} name={name as SwitchName} {...captions} />
  return (
    <FormField control={control} name={name} {...captions}>
      {(field) => {
        if (input === 'rand' || input === 'rate' || input === 'count') {
          const isCount = input === 'count'
          return (
            <NumberField
              {...(field as BoundField<number | null>)}
              min={0}
              decimals={isCount ? 0 : input === 'rate' ? 4 : 2}
              trimZeros={input === 'rate'}
              prefix={isCount ? undefined : 'R'}
            />
          )
        }
        const text = field as BoundField<string>
        if (input === 'identity') return <IdentityNumber {...text} />
        if (options) return <Select {...text} options={options} />
        if (input === 'date') return <DateField {...text} />
        if (input === 'lines') return <Textarea {...text} rows={6} />
        return <Input {...text} type={input} placeholder={placeholder} autoComplete="off" />
      }}
    </FormField>
  )
}

function IdentityNumber(field: BoundField<string>) {
  return (
    <>
      <Input
        {...field}
        inputMode="numeric"
        placeholder="13 digits"
        onValueChange={(typed) => field.onValueChange(typed.replace(/\D/g, '').slice(0, 13))}
      />
      {field.value && <IdentityCheck typed={field.value} />}
    </>
  )
}

/** Only informs: what the number says of somebody may have been changed since. */
function IdentityCheck({ typed }: { typed: string }) {
  const { isValid, error, dob, gender } = validateSaIdNumber(typed)
  return (
    <p className="text-xs">
      <State needs={isValid ? undefined : 'now'}>
        {isValid ? `Valid • DOB ${day(dob)} • ${gender}` : error}
      </State>
    </p>
  )
}
