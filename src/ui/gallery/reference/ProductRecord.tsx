import { Ellipsis } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/Checkbox'
import { Facts } from '@/ui/Facts'
import { Field } from '@/ui/Field'
import { FootBar } from '@/ui/FootBar'
import { Page } from '@/ui/gallery/reference/Frame'
import { money } from '@/ui/gallery/reference/figures'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import { PageHeader } from '@/ui/PageHeader'
import { FormSection, Section } from '@/ui/Section'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'

const SAVED = {
  name: 'Traditional boerewors 800 g',
  code: 'BUT-0114',
  barcode: '6001284400716',
  department: 'Butchery',
  supplier: 'Overberg Meat',
  price: 109.99,
  cost: 68.4,
  vat: 'standard',
  lowest: 12,
  upTo: 60,
}
const TYPED = { ...SAVED, barcode: '6001284400723', price: 114.99 }

const options = (...names: string[]) => names.map((name) => ({ value: name, label: name }))

function FormToggle({ label, checked }: { label: string; checked: boolean }) {
  return (
    <Field inline label={label} className="sm:col-span-2">
      {(aria) => <Checkbox {...aria} defaultChecked={checked} />}
    </Field>
  )
}

export function ProductRecord() {
  const [product, setProduct] = useState(TYPED)
  const set = (change: Partial<typeof SAVED>) => setProduct((now) => ({ ...now, ...change }))
  const changed = Object.keys(SAVED).filter(
    (key) => product[key as keyof typeof SAVED] !== SAVED[key as keyof typeof SAVED],
  ).length
  const taken = product.barcode === TYPED.barcode
  const margin = 1 - product.cost / (product.price / 1.15)
  return (
    <>
      <Page>
        <PageHeader
          back={{ to: '/products', label: 'Products' }}
          title={SAVED.name}
          state={<State>On sale</State>}
          actions={
            <>
              <Button variant="outline" className="max-sm:hidden">
                Print labels
              </Button>
              <Button variant="outline" size="icon" aria-label="More">
                <Ellipsis />
              </Button>
            </>
          }
        />
        <div className="grid grid-cols-1 gap-x-12 gap-y-6 border-t xl:grid-cols-[minmax(0,52rem)_minmax(0,17rem)] xl:justify-between">
          <form>
            <FormSection title="Product">
              <Field label="Name" className="sm:col-span-6">
                {(aria) => <Input {...aria} value={product.name} onValueChange={(name) => set({ name })} />}
              </Field>
              <Field label="Department" className="sm:col-span-3">
                {(aria) => (
                  <Select
                    {...aria}
                    options={options('Butchery', 'Bakery', 'Dairy')}
                    value={product.department}
                    onValueChange={(department) => set({ department })}
                  />
                )}
              </Field>
              <Field label="Supplier" className="sm:col-span-3">
                {(aria) => (
                  <Select
                    {...aria}
                    options={options('Overberg Meat', 'Swartland Dairy')}
                    value={product.supplier}
                    onValueChange={(supplier) => set({ supplier })}
                  />
                )}
              </Field>
              <Field label="Code" className="sm:col-span-3">
                {(aria) => <Input {...aria} value={product.code} onValueChange={(code) => set({ code })} />}
              </Field>
              <Field
                label="Barcode"
                className="sm:col-span-3"
                error={taken ? 'Boerewors, lamb 800 g has this barcode already' : undefined}
              >
                {(aria) => (
                  <Input
                    {...aria}
                    className="tabular-nums"
                    value={product.barcode}
                    onValueChange={(barcode) => set({ barcode })}
                  />
                )}
              </Field>
            </FormSection>
            <FormSection title="Price" note="The same in all branches">
              <Field
                label="Price with VAT"
                className="sm:col-span-2"
                hint={product.price !== SAVED.price && `Was ${money(SAVED.price)}`}
              >
                {(aria) => (
                  <NumberField
                    {...aria}
                    prefix="R"
                    value={product.price}
                    onValueChange={(price) => set({ price: price ?? 0 })}
                  />
                )}
              </Field>
              <Field label="VAT" className="sm:col-span-2">
                {(aria) => (
                  <Select
                    {...aria}
                    options={[
                      { value: 'standard', label: 'Standard, 15%' },
                      { value: 'zero', label: 'Zero-rated' },
                    ]}
                    value={product.vat}
                    onValueChange={(vat) => set({ vat })}
                  />
                )}
              </Field>
              <Field
                label="Cost without VAT"
                className="sm:col-span-2"
                hint={`Leaves ${(margin * 100).toFixed(1)}%, ${money(product.price / 1.15 - product.cost)}`}
              >
                {(aria) => (
                  <NumberField
                    {...aria}
                    prefix="R"
                    value={product.cost}
                    onValueChange={(cost) => set({ cost: cost ?? 0 })}
                  />
                )}
              </Field>
            </FormSection>
            <FormSection title="At the till">
              <FormToggle label="Weighed" checked={false} />
              <FormToggle label="Discount allowed" checked />
              <FormToggle label="On the first page" checked />
            </FormSection>
            <FormSection title="Stock" note="Sea Point">
              <Field label="Order when below" className="sm:col-span-2">
                {(aria) => (
                  <NumberField
                    {...aria}
                    decimals={0}
                    value={product.lowest}
                    onValueChange={(lowest) => set({ lowest: lowest ?? 0 })}
                  />
                )}
              </Field>
              <Field label="Order up to" className="sm:col-span-2">
                {(aria) => (
                  <NumberField
                    {...aria}
                    decimals={0}
                    value={product.upTo}
                    onValueChange={(upTo) => set({ upTo: upTo ?? 0 })}
                  />
                )}
              </Field>
            </FormSection>
          </form>
          <aside className="grid content-start gap-8 py-5 max-xl:border-t">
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
          </aside>
        </div>
      </Page>
      {changed > 0 && (
        <FootBar>
          <p className="mr-auto">
            <span className="font-semibold">{changed} changes</span>
            {taken && (
              <span className="text-muted-foreground max-sm:hidden">
                . The barcode belongs to another product.
              </span>
            )}
          </p>
          <Button variant="ghost" onClick={() => setProduct(SAVED)}>
            Discard
          </Button>
          <Button>Save</Button>
        </FootBar>
      )}
    </>
  )
}
