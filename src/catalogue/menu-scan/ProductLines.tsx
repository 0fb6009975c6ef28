import { X } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import type { MenuProduct } from './menuScan'

const COLUMNS = 'sm:grid-cols-[auto_8rem_minmax(0,1fr)_10rem_8rem_auto]'

interface ProductLinesProps {
  products: readonly MenuProduct[]
  onChange: (products: MenuProduct[]) => void
}

/** On a phone each dish takes two lines: its name, then price and SKU. */
export function ProductLines({ products, onChange }: ProductLinesProps) {
  const change = (id: string, changes: Partial<MenuProduct>) =>
    onChange(products.map((product) => (product.id === id ? { ...product, ...changes } : product)))
  return (
    <>
      <div
        aria-hidden
        className={cn('hidden gap-x-3 px-0.5 pb-1 text-muted-foreground text-xs sm:grid', COLUMNS)}
      >
        <span className="w-4" />
        <span>SKU</span>
        <span>Name</span>
        <span>Department</span>
        <span className="text-right">Price (Incl)</span>
        <span className="w-(--control)" />
      </div>
      <ul className="divide-y divide-hairline">
        {products.map((product) => (
          <ProductLine
            key={product.id}
            product={product}
            onChange={(changes) => change(product.id, changes)}
            onRemove={() => onChange(products.filter(({ id }) => id !== product.id))}
          />
        ))}
      </ul>
    </>
  )
}

interface ProductLineProps {
  product: MenuProduct
  onChange: (changes: Partial<MenuProduct>) => void
  onRemove: () => void
}

function ProductLine({ product, onChange, onRemove }: ProductLineProps) {
  const { name, readName, description, department, sub_department: minor, uncertain } = product
  return (
    <li
      className={cn(
        'grid grid-cols-[auto_minmax(0,1fr)_minmax(0,1fr)_auto] items-start gap-x-3 gap-y-2 px-0.5 py-2',
        COLUMNS,
        uncertain && 'bg-warning/10',
      )}
    >
      <Checkbox
        aria-label={readName}
        className="mt-2.5"
        checked={product.selected}
        onCheckedChange={(selected) => onChange({ selected: selected === true })}
      />
      <Input
        aria-label={`SKU of ${readName}`}
        placeholder="SKU"
        className="max-sm:col-start-2 max-sm:row-start-2"
        value={product.sku ?? ''}
        onValueChange={(sku) => onChange({ sku })}
      />
      <div className="grid gap-1 max-sm:col-span-2 max-sm:col-start-2 max-sm:row-start-1">
        <Input
          aria-label={`Name of ${readName}`}
          aria-invalid={!name.trim() || undefined}
          value={name}
          onValueChange={(next) => onChange({ name: next })}
        />
        {(uncertain || description) && (
          <p className="flex gap-2 text-muted-foreground text-xs">
            {uncertain && <State needs="soon">Uncertain</State>}
            <span className="truncate">{description}</span>
          </p>
        )}
      </div>
      <p className="pt-2 leading-5 max-sm:col-span-2 max-sm:col-start-2 max-sm:row-start-3 max-sm:pt-0 max-sm:text-xs">
        {department}
        {minor && <span className="block text-muted-foreground text-xs max-sm:inline"> {minor}</span>}
      </p>
      <div className="max-sm:col-start-3 max-sm:row-start-2">
        <NumberField
          aria-label={`Price of ${readName}`}
          prefix="R"
          min={0}
          value={product.price}
          onValueChange={(price) => onChange({ price: price ?? 0 })}
        />
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label={`Remove ${readName}`}
        className="max-sm:col-start-4 max-sm:row-start-1"
        onClick={onRemove}
      >
        <X />
      </Button>
    </li>
  )
}
