import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { searchCompanyProducts } from '@/catalogue/productChoices'
import { PRODUCT_QUERIES } from '@/catalogue/products/products'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { deleteProductBarcode, type ProductBarcode } from './barcodeOwner'
import { barcodesOf } from './coverage'

type Found = Awaited<ReturnType<typeof searchCompanyProducts>>[number]

interface AssignBarcodeProps {
  tenantId: string
  code: string
  isBusy: boolean
  onSave: (product: Found, packQty: number, label: string) => void
}

/** Whoever scans on while he stands in this field writes a code there: the shortest one has eight digits. */
const SHORTEST_BARCODE = 10_000_000

/** Finds the product for a code that nothing has. The next such code finds the product still chosen. */
export function AssignBarcode({ tenantId, code, isBusy, onSave }: AssignBarcodeProps) {
  const { mayManage, isAsking } = useMayManage('manage_products', tenantId)
  const [text, setText] = useState('')
  const [chosen, setChosen] = useState<Found | null>(null)
  const [results, setResults] = useState<readonly Found[]>()

  async function find(wanted: string) {
    if (!wanted.trim()) return
    try {
      setResults(await searchCompanyProducts(tenantId, wanted))
    } catch (error) {
      notify.error(failureText(error, 'Search failed'))
    }
  }

  return (
    <section aria-label="Unknown barcode" className="grid gap-4 border-t pt-3">
      <p>
        <b>Unknown barcode</b> <span className="font-mono">{code}</span> — find the product to assign it to.
      </p>
      {!mayManage && !isAsking ? (
        <p className="text-muted-foreground">You have no right to give products a barcode. Ask a manager.</p>
      ) : chosen ? (
        <ChosenProduct
          key={chosen.id}
          product={chosen}
          isBusy={isBusy}
          onChange={() => setChosen(null)}
          onSave={(packQty, label) => onSave(chosen, packQty, label)}
        />
      ) : (
        <>
          <div className="flex max-w-xl gap-2">
            <Input
              type="search"
              aria-label="Search product name or SKU"
              placeholder="Search product name or SKU…"
              value={text}
              onValueChange={setText}
              onEnter={find}
            />
            <Button variant="outline" disabled={!text.trim()} onClick={() => void find(text)}>
              Search
            </Button>
          </div>
          {results && <Results products={results} onSelect={setChosen} />}
        </>
      )}
    </section>
  )
}

function Results({ products, onSelect }: { products: readonly Found[]; onSelect: (product: Found) => void }) {
  if (products.length === 0) return <p className="text-muted-foreground">No product found.</p>
  return (
    <Table className="-mx-3 max-w-3xl">
      <TableHeader>
        <TableRow>
          <TableHead>Product</TableHead>
          <TableHead>SKU</TableHead>
          <TableHead className="max-sm:hidden">Category</TableHead>
          <TableHead>
            <span className="sr-only">Choice</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {products.map((product) => (
          <TableRow key={product.id}>
            <TableCell className="font-medium">{product.name}</TableCell>
            <TableCell className="whitespace-nowrap text-muted-foreground">{product.sku || '—'}</TableCell>
            <TableCell className="text-muted-foreground max-sm:hidden">{product.category || '—'}</TableCell>
            <TableCell className="text-right">
              <Button
                size="sm"
                variant="outline"
                aria-label={`Select ${product.name}`}
                onClick={() => onSelect(product)}
              >
                Select
              </Button>
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}

interface ChosenProductProps {
  product: Found
  isBusy: boolean
  onChange: () => void
  onSave: (packQty: number, label: string) => void
}

function ChosenProduct({ product, isBusy, onChange, onSave }: ChosenProductProps) {
  const [packQty, setPackQty] = useState('1')
  const [label, setLabel] = useState('')
  const saveButton = useRef<HTMLButtonElement>(null)
  // The button that chose the product has gone: Enter goes on from here.
  useEffect(() => saveButton.current?.focus(), [])
  const { data: barcodes = [] } = useQuery(barcodesOf(product.id))
  const pack = Number(packQty.replace(',', '.')) || 1
  const fault = pack >= SHORTEST_BARCODE ? 'This is a barcode' : pack < 0 ? 'Enter 1 or more' : undefined
  return (
    <>
      <p className="flex flex-wrap items-center gap-x-3">
        <b>{product.name}</b>
        <span className="text-muted-foreground">{product.sku || '—'}</span>
        <Button size="sm" variant="ghost" onClick={onChange}>
          Change
        </Button>
      </p>
      {barcodes.length > 0 && <ExistingBarcodes barcodes={barcodes} />}
      <div className="flex flex-wrap items-start gap-3">
        <Field label="Pack qty" error={fault} className="w-24">
          {(aria) => <Input {...aria} inputMode="decimal" value={packQty} onValueChange={setPackQty} />}
        </Field>
        <Field label="Label (optional)" className="w-64 max-sm:w-40 max-sm:grow">
          {(aria) => <Input {...aria} placeholder="e.g. Case of 24" value={label} onValueChange={setLabel} />}
        </Field>
        <Button
          ref={saveButton}
          className="sm:mt-[1.375rem]"
          disabled={isBusy || Boolean(fault)}
          onClick={() => onSave(pack, label.trim())}
        >
          Save barcode
        </Button>
      </div>
    </>
  )
}

function ExistingBarcodes({ barcodes }: { barcodes: readonly ProductBarcode[] }) {
  const removal = useSave(deleteProductBarcode, {
    success: 'Barcode removed',
    failure: 'Could not remove barcode',
    refresh: PRODUCT_QUERIES,
  })
  return (
    <div>
      <h3 className="text-muted-foreground text-xs">Existing barcodes on this product</h3>
      <ul>
        {barcodes.map(({ id, barcode, pack_qty: packQty, label }) => (
          <li key={id} className="flex items-center gap-2 tabular-nums">
            {barcode}
            {packQty && packQty !== 1 ? ` × ${packQty}` : ''}
            {label && ` — ${label}`}
            <Button
              size="sm"
              variant="ghost"
              aria-label={`Remove barcode ${barcode}`}
              disabled={removal.isPending}
              onClick={() => removal.mutate(id)}
            >
              Remove
            </Button>
          </li>
        ))}
      </ul>
    </div>
  )
}
