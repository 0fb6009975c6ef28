import { z } from '@/shared/zod'
import { confirm } from '@/ui/confirm'
import { Facts } from '@/ui/Facts'
import { FormCheckbox, FormField } from '@/ui/Form'
import { Page } from '@/ui/gallery/reference/Frame'
import { money } from '@/ui/gallery/reference/figures'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { FormSection, Section } from '@/ui/Section'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'

const BLANK = {
  name: '',
  sku: '',
  barcode: null as string | null,
  department: 'Butchery',
  supplier: null as string | null,
  price: null as number | null,
  cost: null as number | null,
  vat: 'standard',
  isWeighed: false,
  allowsDiscount: true,
  isOnFirstPage: false,
  lowest: null as number | null,
  upTo: null as number | null,
}

let stored = {
  ...BLANK,
  id: '4127',
  name: 'Traditional boerewors 800 g',
  sku: 'BUT-0114',
  barcode: '6001284400716',
  supplier: 'Overberg Meat',
  price: 109.99,
  cost: 68.4,
  isOnFirstPage: true,
  lowest: 12,
  upTo: 60,
}
type Product = typeof stored

/** As the database refuses a code that two products would share. */
const TAKEN = {
  code: '23505',
  message: 'duplicate key value violates unique constraint',
  details: 'Key (barcode)=(6001284400723) already exists.',
}

async function save({ id, changes }: { id: string; changes: object }): Promise<Product> {
  await new Promise((resolve) => setTimeout(resolve, 400))
  if ('barcode' in changes && changes.barcode === '6001284400723') throw TAKEN
  stored = { ...stored, ...changes, id }
  return stored
}

const schema = z.object({
  name: z.string().check(z.minLength(1, 'Enter a name')),
  sku: z.string().check(z.minLength(1, 'Enter a code')),
  barcode: z.string(),
  department: z.string(),
  supplier: z.nullable(z.string()),
  price: z.number('Enter a price'),
  vat: z.string(),
  cost: z.nullable(z.number()),
  isWeighed: z.boolean(),
  allowsDiscount: z.boolean(),
  isOnFirstPage: z.boolean(),
  lowest: z.nullable(z.number()),
  upTo: z.nullable(z.number()),
})

const options = (...names: string[]) => names.map((name) => ({ value: name, label: name }))

const VAT = [
  { value: 'standard', label: 'Standard, 15%' },
  { value: 'zero', label: 'Zero-rated' },
]

function ProductForm({ product }: { product: Product | null }) {
  const form = useRecordForm({ schema, record: product ?? BLANK, save, success: 'Product saved' })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={product?.name ?? 'New product'}
      state={product && <State>On sale</State>}
      menu={[
        { label: 'Print labels', onSelect: () => {} },
        product && {
          label: 'Delete',
          destructive: true,
          onSelect: () =>
            confirm({
              title: `Delete ${product.name}?`,
              consequence: 'The tills of all branches stop selling it at once.',
              action: 'Delete',
              destructive: true,
            }),
        },
      ]}
      aside={product && <ProductFacts />}
    >
      <FormSection title="Product">
        <FormField control={control} name="name" label="Name" required className="sm:col-span-6">
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="department" label="Department" className="sm:col-span-3">
          {(field) => <Select {...field} options={options('Butchery', 'Bakery', 'Dairy')} />}
        </FormField>
        <FormField control={control} name="supplier" label="Supplier" className="sm:col-span-3">
          {(field) => <Select {...field} options={options('Overberg Meat', 'Swartland Dairy')} />}
        </FormField>
        <FormField control={control} name="sku" label="Code" required className="sm:col-span-3">
          {(field) => <Input {...field} />}
        </FormField>
        <FormField control={control} name="barcode" label="Barcode" className="sm:col-span-3">
          {(field) => <Input {...field} className="tabular-nums" />}
        </FormField>
      </FormSection>
      <FormSection title="Price" note="The same in all branches">
        <FormField
          control={control}
          name="price"
          label="Price with VAT"
          required
          was={money}
          className="sm:col-span-2"
        >
          {(field) => <NumberField {...field} prefix="R" min={0} />}
        </FormField>
        <FormField control={control} name="vat" label="VAT" className="sm:col-span-2">
          {(field) => <Select {...field} options={VAT} />}
        </FormField>
        <FormField
          control={control}
          name="cost"
          label="Cost without VAT"
          was={money}
          className="sm:col-span-2"
        >
          {(field) => <NumberField {...field} prefix="R" min={0} />}
        </FormField>
      </FormSection>
      <FormSection title="At the till">
        <FormCheckbox control={control} name="isWeighed" label="Weighed" className="sm:col-span-2" />
        <FormCheckbox
          control={control}
          name="allowsDiscount"
          label="Discount allowed"
          className="sm:col-span-2"
        />
        <FormCheckbox
          control={control}
          name="isOnFirstPage"
          label="On the first page"
          className="sm:col-span-2"
        />
      </FormSection>
      <FormSection title="Stock" note="Sea Point">
        <FormField control={control} name="lowest" label="Order when below" className="sm:col-span-2">
          {(field) => <NumberField {...field} decimals={0} min={0} />}
        </FormField>
        <FormField control={control} name="upTo" label="Order up to" className="sm:col-span-2">
          {(field) => <NumberField {...field} decimals={0} min={0} />}
        </FormField>
      </FormSection>
    </RecordForm>
  )
}

function ProductFacts() {
  return (
    <>
      <Section title="Sea Point">
        <Facts
          facts={[
            { label: 'On hand', value: <State needs="soon">9, a day left</State> },
            { label: 'On order, for Monday', value: '48' },
            { label: 'Sold this week', value: '57' },
            { label: 'Sold last week', value: '61' },
          ]}
        />
      </Section>
      <Section title="Last changes">
        <Facts
          facts={[
            { label: 'Price R104.99 to R109.99', value: '4 Jan' },
            { label: 'Cost R64.10 to R68.40', value: '4 Jan' },
            { label: 'Counted, 2 short', value: '31 Dec' },
          ]}
        />
      </Section>
    </>
  )
}

export function ProductRecord() {
  return (
    <Page>
      <RecordPage
        name="product"
        queryKey={['products']}
        read={async (id) => (id === 'gone' ? null : { ...stored, id })}
        back={{ to: '/products', label: 'Products' }}
      >
        {(product) => <ProductForm product={product} />}
      </RecordPage>
    </Page>
  )
}
