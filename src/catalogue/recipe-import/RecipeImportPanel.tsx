import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { notify } from '@/ui/layers/toast'
import { FootBar } from '@/ui/page/FootBar'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { useMenuLock } from '../products/useMenuLock'
import { DEFAULT_CHOICES, ImportChoices, useMaySetPriceLevels } from './ImportChoices'
import { FoundTiles, ImportResult, type ResultTile } from './ImportTiles'
import { NothingFound } from './NothingFound'
import { parseRecipeWorkbooks } from './parseRecipeWorkbooks'
import { RecipePreview } from './RecipePreview'
import { isNothing } from './recipeData'
import { IMPORTED_QUERIES, importRecipes, locationFault } from './recipeImport'
import { defaultLocations, StockLocations } from './StockLocations'
import { namesOf, WorkbookChooser } from './WorkbookChooser'

const TILES: readonly ResultTile[] = [
  ['Ingredients matched', 'ingredients_matched'],
  ['Ingredients created', 'ingredients_created', true],
  ['Costs updated', 'ingredients_updated'],
  ['Categories created', 'categories_created', true],
  ['Menu items created', 'menu_items_created', true],
  ['Menu items updated', 'menu_items_updated'],
  ['Combos created', 'combos_created', true],
  ['Recipe lines', 'recipe_lines'],
  ['Modifier groups', 'modifier_groups_created', true],
  ['Modifier items', 'modifier_items_created'],
  ['Delivery prices set', 'delivery_prices_set'],
  ['Locations created', 'locations_created', true],
  ['Inventory rows seeded', 'location_inventory_rows'],
  ['Branches seeded', 'branches_seeded'],
]

/** Reads a restaurant's workbooks, shows what they hold, and imports all of it. */
export function RecipeImportPanel() {
  const { tenantId, branchId } = usePortalContext().context
  const { isFranchisor: mayImport, isLoading } = useMenuLock(tenantId)
  const [locations, setLocations] = useState(defaultLocations)
  const maySetPriceLevels = useMaySetPriceLevels(tenantId)
  const [choices, setChoices] = useState(DEFAULT_CHOICES)
  const parsing = useMutation({
    mutationFn: parseRecipeWorkbooks,
    onError: (error) => notify.error(`Failed to parse: ${failureText(error)}`),
  })
  const sending = useSave(importRecipes, {
    success: 'Recipe import complete',
    failure: 'Import failed',
    refresh: IMPORTED_QUERIES,
  })
  const data = parsing.data?.data

  function reset() {
    parsing.reset()
    sending.reset()
    setLocations(defaultLocations())
  }

  function submitRecipeImport() {
    if (!data || !tenantId) return
    const fault = locationFault(locations)
    if (fault) return notify.error(fault)
    sending.mutate({
      data,
      tenantId,
      branchId: branchId ?? null,
      locations,
      updatesCosts: choices.updatesCosts,
      setsDeliveryPrices: choices.setsDeliveryPrices && maySetPriceLevels,
      fileName: namesOf(parsing.variables).join(', '),
    })
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <Section
        title="Recipe Import"
        note="Upload the costing workbook (Ingredients + category sheets) and optionally the menu workbook (Prompts/Adds + Mr D & Uber prices). The importer creates ingredients, per-variant BOMs (Meal & Only), combos, modifier groups, a delivery price level, product categories, and seeds stock locations per branch — all in one pass."
      >
        {!data && (
          <>
            <p className="mb-3">
              Select one or both workbooks (.xlsx) — costing workbook is required, menu workbook is optional.
            </p>
            <WorkbookChooser
              label={parsing.isPending ? 'Parsing…' : 'Select workbook(s)'}
              disabled={parsing.isPending}
              onChoose={parsing.mutate}
            />
          </>
        )}
      </Section>
      {data && sending.isPending && (
        <div role="status" className="grid max-w-md gap-2">
          <p>Importing… this can take 30-90 seconds for large workbooks</p>
          <Progress label="Import" value={null} />
        </div>
      )}
      {sending.data && (
        <>
          <ImportResult title="Import Complete" result={sending.data} tiles={TILES} />
          <Button className="justify-self-start" onClick={reset}>
            Import another workbook
          </Button>
        </>
      )}
      {data && !sending.isPending && !sending.data && (
        <>
          <FoundTiles data={data} />
          <NothingFound data={data} />
          <StockLocations locations={locations} onChange={setLocations} />
          <Section title="Preview & options">
            <ImportChoices
              maySetPriceLevels={maySetPriceLevels}
              hasDeliveryPrices={data.has_delivery_pricing}
              choices={choices}
              onChange={setChoices}
            />
            <RecipePreview data={data} />
          </Section>
          <FootBar className="-mx-4 lg:-mx-6 max-sm:mx-0">
            <p className="mr-auto min-w-0 truncate text-muted-foreground">
              {!mayImport && !isLoading && 'Recipes hold for all branches, so only head office imports them'}
            </p>
            <Button variant="outline" onClick={reset}>
              Back
            </Button>
            <Button disabled={!mayImport || isNothing(data)} onClick={submitRecipeImport}>
              Import everything
            </Button>
          </FootBar>
        </>
      )}
    </div>
  )
}
