import { useState } from 'react'
import { Checkbox } from '@/ui/fields/Checkbox'
import { CheckList } from '@/ui/fields/CheckList'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { NumberField } from '@/ui/fields/NumberField'
import { OneTimeCode } from '@/ui/fields/OneTimeCode'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { Textarea } from '@/ui/fields/Textarea'
import { Example, Section } from '@/ui/gallery/Section'

const UNITS = [
  { value: '', label: 'All units' },
  { value: 'each', label: 'Each' },
  { value: 'kg', label: 'Kilogram' },
  { value: 'l', label: 'Litre', disabled: true },
]

export const MANY_PRODUCTS = Array.from({ length: 10_000 }, (_, index) => ({
  value: String(index),
  label: `${['Rooibos', 'Boerewors', 'Crème brûlée', 'Rump steak', 'Flat white'][index % 5]} ${index}`,
  detail: `SKU-${String(index).padStart(5, '0')}`,
}))

export function Fields() {
  const [price, setPrice] = useState<number | null>(34.5)
  const [weight, setWeight] = useState<number | null>(1.25)
  const [discount, setDiscount] = useState<number | null>(120)
  const [day, setDay] = useState('2027-01-15')
  const [unit, setUnit] = useState('')
  const [product, setProduct] = useState('42')
  const [ticked, setTicked] = useState(['3'])
  const [code, setCode] = useState('')

  return (
    <Section title="Fields">
      <Field label="Name" hint="As it stands on the slip">
        {(aria) => <Input {...aria} placeholder="Flat white" />}
      </Field>
      <Field label="E-mail address" error="This address is already in use" required>
        {(aria) => <Input {...aria} type="email" defaultValue="thandi@example.co.za" />}
      </Field>
      <Field label="Price with VAT">
        {(aria) => <NumberField {...aria} prefix="R" min={0} value={price} onValueChange={setPrice} />}
      </Field>
      <Field label="Weight">
        {(aria) => (
          <NumberField
            {...aria}
            suffix="kg"
            decimals={3}
            trimZeros
            value={weight}
            onValueChange={setWeight}
          />
        )}
      </Field>
      <Field label="Discount" hint="At most 100%">
        {(aria) => (
          <NumberField
            {...aria}
            suffix="%"
            min={0}
            max={100}
            decimals={1}
            value={discount}
            onValueChange={setDiscount}
          />
        )}
      </Field>
      <Field label="Delivery date">
        {(aria) => <DateField {...aria} value={day} onValueChange={setDay} />}
      </Field>
      <Field label="Unit">
        {(aria) => <Select {...aria} options={UNITS} value={unit} onValueChange={setUnit} />}
      </Field>
      <Field label="Product (10,000)">
        {(aria) => (
          <SearchSelect
            {...aria}
            options={MANY_PRODUCTS}
            value={product}
            onValueChange={setProduct}
            onCreate={() => setProduct('')}
          />
        )}
      </Field>
      <CheckList
        options={MANY_PRODUCTS}
        isTicked={(id) => ticked.includes(id)}
        onToggle={({ value: id }) =>
          setTicked(ticked.includes(id) ? ticked.filter((other) => other !== id) : [...ticked, id])
        }
        searchLabel="Tick products"
      />
      <Field label="Note">{(aria) => <Textarea {...aria} placeholder="For the kitchen" />}</Field>
      <Field label="Code from the text message">
        {(aria) => <OneTimeCode {...aria} value={code} onValueChange={setCode} />}
      </Field>
      <Example title="Checkbox and Switch">
        <Label>
          <Checkbox defaultChecked /> Sold by weight
        </Label>
        <Label>
          <Checkbox checked="indeterminate" /> All branches
        </Label>
        <Label>
          <Checkbox disabled /> Not for this role
        </Label>
        <Label>
          <Switch defaultChecked /> Show on the till
        </Label>
        <Label>
          <Switch /> Show online
        </Label>
      </Example>
      <Example title="RadioGroup">
        <RadioGroup defaultValue="table">
          <RadioItem value="table">Table service</RadioItem>
          <RadioItem value="counter" hint="The order is paid before it goes to the kitchen">
            Counter service
          </RadioItem>
          <RadioItem value="none" disabled>
            Neither
          </RadioItem>
        </RadioGroup>
      </Example>
      <Example title="Disabled and read-only">
        <Input aria-label="Disabled" disabled defaultValue="Disabled" />
        <Input aria-label="Read-only" readOnly defaultValue="Read-only" />
      </Example>
    </Section>
  )
}
