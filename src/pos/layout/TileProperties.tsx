/*
 * Shows one tile as a till draws it, with the fields that change it. Changes leave by three ways:
 * the position goes to the parent through onMove, colour, size and kiosk visibility go to the
 * branch's own listing, and the department goes to the product, which all branches share. The
 * fields take their values from the tile passed in, so a saved change shows here once the parent
 * passes the tile anew.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowDown, ArrowUp } from 'lucide-react'
import { count } from '@/shared/officeText'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Switch } from '@/ui/fields/Switch'
import { useSave } from '@/ui/record/useSave'
import { BUTTON_SIZES } from '../buttons/buttonIcons'
import { ProductTile } from '../grid/ProductTile'
import type { ProductLook } from '../grid/useProductLooks'
import { ColourChoice } from './ColourChoice'
import { departmentChoices } from './departmentList'
import { assignProduct, changeTile, type Department, kioskQuery, TILE_QUERIES } from './posLayout'
import { useDraft } from './useDraft'

interface TilePropertiesProps {
  look: ProductLook
  tile: CatalogueRow
  /** Among the tiles that are shown with it, from 0. */
  place: number
  /**
   * Sets the upper end for the position: the last place is one less.
   */
  tileCount: number
  departments: readonly Department[]
  /**
   * The index counts from 0, although the field shows places from 1.
   */
  onMove: (id: string, index: number) => void
}

/** Each change is saved at once. */
export function TileProperties(props: TilePropertiesProps) {
  const { tile, look, place, tileCount, departments, onMove } = props
  // The key in TILE_QUERIES begins those of the tiles, of the counts by department and of the
  // products to assign alike.
  const change = useSave(changeTile, { refresh: TILE_QUERIES })
  // This writes to products and not to the branch's listing, so queries under that key are named
  // too.
  const assign = useSave(assignProduct, {
    success: 'Product assigned',
    refresh: [...TILE_QUERIES, 'products'],
  })
  // This id is the listing's. Saving the department needs product.id instead, as it updates
  // another table.
  const { id, button_color: colour, button_size: size, product } = tile
  // Undefined until the answer is there, so the kiosk switch stays away until a kiosk is known to
  // exist.
  const { data: hasKiosk } = useQuery(kioskQuery(tile.branch_id))
  // The user counts from 1 and onMove from 0. A number beyond the end means the last place: 30
  // among 12 tiles becomes index 11. An emptied field or 0 moves nothing.
  const position = useDraft<number | null>(place + 1, async (next) => {
    if (next) onMove(id, Math.min(tileCount, next) - 1)
  })
  // Missing values have a meaning in the fields below: no size counts as normal, and kiosk
  // visibility is off only when it is exactly false, so null shows as on. Choosing no department
  // saves null, which is what the view of unassigned products looks for. The arrow buttons are
  // disabled at either end, which keeps their index between 0 and tileCount - 1.
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex items-center gap-3">
        <div inert data-density="till" className="grid h-32 w-36 shrink-0">
          <ProductTile
            row={tile}
            categoryColour={undefined}
            look={look}
            isInstant={false}
            onPress={() => {}}
          />
        </div>
        <p className="min-w-0 break-words font-medium">{product.name}</p>
      </div>
      <Field
        label="Position (sort order)"
        hint={`Of ${count(tileCount)} here. Tiles can be dragged too: hold one with a finger. On the keyboard, Shift and an arrow move it.`}
      >
        {(aria) => (
          <div className="flex gap-1">
            <NumberField {...aria} {...position} decimals={0} min={1} className="w-20" />
            <Button
              variant="outline"
              instantTouch={false}
              size="icon"
              aria-label="Move up"
              disabled={place === 0}
              onClick={() => onMove(id, place - 1)}
            >
              <ArrowUp />
            </Button>
            <Button
              variant="outline"
              instantTouch={false}
              size="icon"
              aria-label="Move down"
              disabled={place === tileCount - 1}
              onClick={() => onMove(id, place + 1)}
            >
              <ArrowDown />
            </Button>
          </div>
        )}
      </Field>
      <ColourChoice
        label="Button Color"
        pickerLabel="Custom"
        hasDefault
        value={colour}
        onChoose={(button_color) => change.mutate({ id, button_color })}
      />
      <fieldset className="min-w-0">
        <legend className="mb-1.5 text-muted-foreground text-xs">Button Size</legend>
        <div className="grid grid-cols-2 gap-1">
          {BUTTON_SIZES.map(({ label, value, icon: Icon }) => (
            <Button
              key={value}
              variant="outline"
              instantTouch={false}
              aria-pressed={value === (size || 'normal')}
              className="justify-start px-2 text-xs aria-pressed:border-foreground"
              onClick={() => change.mutate({ id, button_size: value })}
            >
              <Icon />
              {label}
            </Button>
          ))}
        </div>
        <p className="mt-1.5 text-muted-foreground text-xs">
          Tills that show pages, as all do today, keep their tiles in one size.
        </p>
      </fieldset>
      {hasKiosk && (
        <Field inline label="Show on Kiosk" hint="Off: only tills sell it here.">
          {(aria) => (
            <Switch
              {...aria}
              checked={tile.is_kiosk_visible !== false}
              onCheckedChange={(is_kiosk_visible) => change.mutate({ id, is_kiosk_visible })}
            />
          )}
        </Field>
      )}
      <Field label="Department" hint="It is the same in all stores.">
        {(aria) => (
          <SearchSelect
            {...aria}
            options={[{ value: '', label: 'Unassigned' }, ...departmentChoices(departments)]}
            value={product.department_group_id ?? ''}
            onValueChange={(chosen) => assign.mutate({ id: product.id, departmentId: chosen || null })}
          />
        )}
      </Field>
    </div>
  )
}
