import { RotateCcw } from 'lucide-react'
import { money } from '@/shared/officeText'
import { type PricedProduct, resolveRetailPrice } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { TableCell, TableRow } from '@/ui/dataTable/Table'
import { Checkbox } from '@/ui/fields/Checkbox'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { COLOUR_OPTIONS, DEFAULT_COLOUR, SIZE_OPTIONS } from './buttonLook'
import type { ListedStore } from './ListingsOfProduct'
import type { Listing } from './storeListings'

interface StoreListingRowProps {
  product: PricedProduct
  store: ListedStore
  /** With what is changed and not saved yet. */
  listing: Listing
  isListed: boolean
  isChanged: boolean
  disabled: boolean
  onChange: (change: Partial<Listing>) => void
  onReset: () => void
}

export function StoreListingRow(props: StoreListingRowProps) {
  const { product, store, listing, isListed, isChanged, disabled, onChange, onReset } = props
  const asked = resolveRetailPrice(product, listing.price)
  return (
    <TableRow className={cn(isChanged && 'bg-warning/15')}>
      <TableCell>
        <span className="block font-medium">{store.name}</span>
        <span className="block text-muted-foreground text-xs">{store.code}</span>
      </TableCell>
      <TableCell>
        <Checkbox
          aria-label={`Available: ${store.name}`}
          className="flex"
          checked={listing.is_available}
          disabled={disabled}
          onCheckedChange={(isAvailable) => onChange({ is_available: isAvailable === true })}
        />
      </TableCell>
      <TableCell>
        <NumberField
          aria-label={`Price: ${store.name}`}
          className="w-24"
          min={0}
          value={listing.price}
          disabled={disabled}
          onValueChange={(price) => onChange({ price })}
        />
        {asked !== listing.price && (
          <span className="block text-right text-muted-foreground text-xs">Tills ask {money(asked)}</span>
        )}
      </TableCell>
      <TableCell>
        <Select
          aria-label={`Color: ${store.name}`}
          className="w-28"
          placeholder=""
          options={COLOUR_OPTIONS}
          value={listing.button_color ?? DEFAULT_COLOUR}
          disabled={disabled}
          onValueChange={(colour) => onChange({ button_color: colour || null })}
        />
      </TableCell>
      <TableCell>
        <Select
          aria-label={`Size: ${store.name}`}
          className="w-28"
          options={SIZE_OPTIONS}
          value={listing.button_size}
          disabled={disabled}
          onValueChange={(size) => onChange({ button_size: size })}
        />
      </TableCell>
      <TableCell>
        <State>{isListed ? 'Override' : 'Default'}</State>
      </TableCell>
      <TableCell>
        <Button
          variant="ghost"
          size="icon"
          title="Reset to default"
          aria-label={`Reset to default: ${store.name}`}
          disabled={disabled || !(isListed || isChanged)}
          onClick={onReset}
        >
          <RotateCcw />
        </Button>
      </TableCell>
    </TableRow>
  )
}
