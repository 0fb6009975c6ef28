import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { addProductBarcode, deleteProductBarcode } from '@/catalogue/barcodes/barcodeOwner'
import { barcodesOf } from '@/catalogue/barcodes/coverage'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import { useSave } from '@/ui/record/useSave'
import { PRODUCT_QUERIES, type Product, removeOwnBarcode } from './products'

const TYPES = [
  { value: 'EAN13', label: 'EAN-13' },
  { value: 'EAN8', label: 'EAN-8' },
  { value: 'UPC', label: 'UPC' },
  { value: 'CODE128', label: 'Code 128' },
  { value: 'CODE39', label: 'Code 39' },
  { value: 'CUSTOM', label: 'Custom' },
]
const typeLabel = (type: string | null) => TYPES.find(({ value }) => value === type)?.label ?? type

/** The codes of a product beside its own. They are kept at once, apart from the card. */
export function ProductBarcodes({ product, readOnly }: { product: Product; readOnly: boolean }) {
  const { data: barcodes = [] } = useQuery(barcodesOf(product.id))
  const [typed, setTyped] = useState('')
  const [type, setType] = useState('EAN13')
  const adding = useSave(
    (barcode: string) =>
      addProductBarcode({
        tenantId: product.customer_id,
        productId: product.id,
        barcode,
        barcodeType: type,
        isPrimary: barcodes.length === 0,
      }),
    { success: 'Barcode added', refresh: PRODUCT_QUERIES, onSaved: () => setTyped('') },
  )
  const removal = useSave(deleteProductBarcode, { success: 'Barcode removed', refresh: PRODUCT_QUERIES })
  const ownRemoval = useSave(removeOwnBarcode, { success: 'Barcode removed', refresh: PRODUCT_QUERIES })
  if (readOnly && !product.barcode && barcodes.length === 0) return null
  const add = () => typed.trim() && !adding.isPending && adding.mutate(typed)

  return (
    <section className="grid gap-2 sm:col-span-6">
      <h3 className="font-semibold">Barcodes</h3>
      <ul className="divide-y divide-hairline">
        {product.barcode && (
          <li className="flex min-h-10 items-center gap-3">
            <Badge variant="outline">Legacy</Badge>
            <span className="tabular-nums">{product.barcode}</span>
            {!readOnly && (
              <RemoveButton
                barcode={product.barcode}
                disabled={ownRemoval.isPending}
                onClick={() => ownRemoval.mutate(product)}
              />
            )}
          </li>
        )}
        {barcodes.map(({ id, barcode, barcode_type, is_primary: isPrimary }) => (
          <li key={id} className="flex min-h-10 items-center gap-3">
            <Badge variant="outline">{typeLabel(barcode_type)}</Badge>
            <span className="tabular-nums">{barcode}</span>
            {isPrimary && <span className="text-muted-foreground text-xs">Primary</span>}
            {!readOnly && (
              <RemoveButton
                barcode={barcode}
                disabled={removal.isPending}
                onClick={() => removal.mutate(id)}
              />
            )}
          </li>
        ))}
      </ul>
      {!readOnly && (
        <div className="flex flex-wrap gap-2">
          <Input
            aria-label="New barcode"
            placeholder="Scan or type barcode"
            autoComplete="off"
            className="min-w-48 flex-1"
            value={typed}
            onValueChange={setTyped}
            // A scanner ends its code with Enter, which would save the card and leave the code out.
            onEnter={add}
          />
          <Select aria-label="Type" className="w-32" options={TYPES} value={type} onValueChange={setType} />
          <Button variant="outline" disabled={!typed.trim() || adding.isPending} onClick={add}>
            Add
          </Button>
        </div>
      )}
    </section>
  )
}

function RemoveButton({ barcode, ...props }: { barcode: string; disabled: boolean; onClick: () => void }) {
  return (
    <Button variant="ghost" size="sm" className="ml-auto" aria-label={`Remove ${barcode}`} {...props}>
      Remove
    </Button>
  )
}
