import type { Control } from 'react-hook-form'
import type { z } from '@/shared/zod'
import { DateField } from '@/ui/DateField'
import { type BoundField, FormField, FormSwitch } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import type { FormValues } from '@/ui/record/formValues'
import { Select } from '@/ui/Select'
import { Textarea } from '@/ui/Textarea'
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
        if (options) return <Select {...text} options={options} />
        if (input === 'date') return <DateField {...text} />
        if (input === 'lines') return <Textarea {...text} rows={6} />
        return <Input {...text} type={input} placeholder={placeholder} autoComplete="off" />
      }}
    </FormField>
  )
}
