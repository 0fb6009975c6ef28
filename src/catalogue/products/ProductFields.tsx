import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import type { Control } from 'react-hook-form'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { money } from '@/shared/officeText'
import { activeSuppliers } from '@/suppliers/suppliers'
import { type BoundField, FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { CategoryField } from './CategoryField'
import { DepartmentFields } from './DepartmentFields'
import { MarginFigures } from './MarginFigures'
import { OptionalSelect } from './OptionalSelect'
import { ProductImageField } from './ProductImageField'
import type { NewProductValues, ProductField, StockCardValues } from './productForm'
import { stationChoices, useTenantUsesKds } from './productLookups'

/** Either form's: each field is in the schema of the form that shows it. */
export type ProductControl = Control<NewProductValues & StockCardValues>

interface ProductFieldsProps {
  control: ProductControl
  tenantId: string
  fields: readonly ProductField[]
}

/** In a grid of six columns. */
export const THIRD = 'sm:col-span-2'
const WIDE: Partial<Record<string, string>> = { name: 'sm:col-span-4', description: 'sm:col-span-6' }

const REQUIRED: ReadonlySet<string> = new Set(['sku', 'name', 'retail_incl'])

/** Stands in a grid of six columns. Switches come last, so that the fields make full lines. */
export function ProductFields({ control, tenantId, fields }: ProductFieldsProps): ReactNode {
  const { branchId } = usePortalContext().context
  const { isEnabled } = useCompanyOptions()
  const isSwitch = ({ kind }: ProductField) => kind === 'switch'
  return fields
    .filter(({ option }) => !option || isEnabled(option, branchId))
    .toSorted((one, other) => Number(isSwitch(one)) - Number(isSwitch(other)))
    .map((field) => <OneField key={field.name} control={control} tenantId={tenantId} field={field} />)
}

type OneFieldProps = Pick<ProductFieldsProps, 'control' | 'tenantId'> & { field: ProductField }

function OneField({ control, tenantId, field }: OneFieldProps) {
  const { name, label, kind } = field
  const props = { control, label, required: REQUIRED.has(name) }
  if (name === 'department_group_id') return <DepartmentFields control={control} tenantId={tenantId} />
  if (name === 'category_id') return <CategoryField control={control} tenantId={tenantId} />
  if (kind === 'image') return <ProductImageField control={control} />
  if (kind === 'switch') {
    return <FormSwitch {...props} name={name as 'is_active'} hint={field.hint} className={THIRD} />
  }
  return (
    <FormField
      {...props}
      name={name as 'cost_excl'}
      was={kind === 'money' ? money : undefined}
      className={WIDE[name] ?? THIRD}
    >
      {(bound) => <ControlOf bound={bound as never} tenantId={tenantId} field={field} />}
    </FormField>
  )
}

const SCANNED: ReadonlySet<string> = new Set(['barcode', 'item_code'])

interface ControlProps {
  bound: BoundField<string> & BoundField<number | null>
  tenantId: string
  field: ProductField
}

function ControlOf({
  bound,
  tenantId,
  field: { name, kind, placeholder, isDetailed, choices = [] },
}: ControlProps) {
  switch (kind) {
    case 'lines':
      return <Textarea {...bound} rows={2} placeholder={placeholder} />
    case 'money':
      return <NumberField {...bound} prefix="R" min={0} placeholder={placeholder} />
    case 'percent':
      return <NumberField {...bound} suffix="%" trimZeros placeholder={placeholder} />
    case 'whole':
      return <NumberField {...bound} min={0} decimals={0} placeholder={placeholder} />
    case 'decimal':
      return <NumberField {...bound} min={0.001} decimals={3} trimZeros placeholder={placeholder} />
    case 'choice':
      return <Select {...bound} options={choices} placeholder={placeholder} />
    case 'lookup':
      return name === 'supplier_id' ? (
        <SupplierSelect bound={bound} tenantId={tenantId} />
      ) : (
        <StationSelect bound={bound} tenantId={tenantId} placeholder={placeholder} typed={isDetailed} />
      )
    default:
      return (
        <Input
          {...bound}
          autoComplete="off"
          placeholder={placeholder}
          // A scanner ends its code with Enter, which would save what is half typed.
          onEnter={SCANNED.has(name) ? () => {} : undefined}
        />
      )
  }
}

type LookupProps = { bound: BoundField<string>; tenantId: string }

function SupplierSelect({ bound, tenantId }: LookupProps) {
  const { data } = useQuery(activeSuppliers(tenantId))
  return <OptionalSelect {...bound} rows={data} placeholder="Select supplier" nothing="No suppliers" />
}

function StationSelect({
  bound,
  tenantId,
  placeholder = '',
  typed,
}: LookupProps & { placeholder?: string; typed?: boolean }) {
  const { data: usesKds } = useTenantUsesKds(tenantId)
  const { data } = useQuery({ ...stationChoices(tenantId), enabled: usesKds === true })
  return (
    <OptionalSelect
      {...bound}
      rows={data?.map(({ id, name, station_type: type }) => ({
        id,
        name: typed && type ? `${name} (${type})` : name,
      }))}
      placeholder={placeholder}
      nothing="No stations"
      none="None (shows on all stations)"
    />
  )
}

const IN_MARGIN: ReadonlySet<string> = new Set(['retail_incl', 'cost_excl', 'base_price'])

/** What the margins follow from stands beside them. */
export function PricingFields({ control, tenantId, fields }: ProductFieldsProps) {
  const props = { control, tenantId }
  return (
    <>
      <ProductFields {...props} fields={fields.filter(({ name }) => IN_MARGIN.has(name))} />
      <MarginFigures control={control} />
      <ProductFields {...props} fields={fields.filter(({ name }) => !IN_MARGIN.has(name))} />
    </>
  )
}
