import { useMutation } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { Progress } from '@/ui/figures/Progress'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { FoundTiles, ImportResult, type ResultTile } from './ImportTiles'
import { NothingFound } from './NothingFound'
import { parseRecipeWorkbooks } from './parseRecipeWorkbooks'
import { ReviewWarnings } from './RecipePreview'
import { isNothing } from './recipeData'
import { DEFAULT_IMPORT_LOCATIONS, IMPORTED_QUERIES, importRecipes } from './recipeImport'
import { namesOf, WorkbookChooser } from './WorkbookChooser'

const TILES: readonly ResultTile[] = [
  ['Ingredients created', 'ingredients_created', true],
  ['Ingredients matched', 'ingredients_matched'],
  ['Categories', 'categories_created', true],
  ['Menu items', 'menu_items_created', true],
  ['Combos', 'combos_created', true],
  ['Recipe lines', 'recipe_lines'],
  ['Modifier groups', 'modifier_groups_created', true],
  ['Modifier items', 'modifier_items_created'],
  ['Delivery prices', 'delivery_prices_set'],
  ['Locations', 'locations_created', true],
  ['Inventory rows', 'location_inventory_rows'],
  ['Branches seeded', 'branches_seeded'],
]

/** The same import with nothing to choose, for the platform's operators. */
export function SmartImportPanel() {
  const { isGlobalAdmin } = usePortalContext()
  return isGlobalAdmin ? (
    <SmartImport />
  ) : (
    <Alert variant="warning" title="Global users only">
      Smart Import is restricted to global administrators. Use the standard Recipes or CSV Wizard tabs
      instead.
    </Alert>
  )
}

function SmartImport() {
  const { tenantId, branchId } = usePortalContext().context
  const analysing = useMutation({
    mutationFn: parseRecipeWorkbooks,
    onError: (error) => notify.error(`Could not analyze: ${failureText(error)}`),
  })
  const sending = useSave(importRecipes, {
    success: 'Smart Import complete',
    failure: 'Import failed',
    refresh: IMPORTED_QUERIES,
  })
  const found = analysing.data
  const names = namesOf(analysing.variables)

  function reset() {
    analysing.reset()
    sending.reset()
  }

  function runSmartImport() {
    if (!found || !tenantId) return
    sending.mutate({
      data: found.data,
      tenantId,
      branchId: branchId ?? null,
      locations: DEFAULT_IMPORT_LOCATIONS,
      updatesCosts: true,
      setsDeliveryPrices: true,
      fileName: `SMART: ${names.join(', ')}`,
    })
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <Section
        title="Smart Import"
        action={<Badge variant="secondary">Global admins only</Badge>}
        note="Drop in any combination of recipe/menu workbooks. The system inspects every sheet, classifies the content, and runs the full pipeline — ingredients, BOMs (Meal & Only), combos, modifier groups, delivery pricing, product categories and stock locations — with zero configuration. Uses the 3 default stock locations (Store Room / Front Counter / Walk-in Freezer)."
      >
        {analysing.isPending && <Busy text="Analyzing your files…" />}
        {!found && !analysing.isPending && (
          <>
            <p className="mb-3">
              Select one or more <code>.xlsx</code> files. The system will figure out which is the costing
              workbook and which is the menu workbook automatically.
            </p>
            <WorkbookChooser label="Smart upload" onChoose={analysing.mutate} />
          </>
        )}
      </Section>
      {sending.isPending && <Busy text="Importing everything in one pass…" />}
      {found && !sending.isPending && !sending.data && (
        <>
          <Section title="What we detected">
            <p className="mb-2 flex flex-wrap gap-2">
              {names.map((name) => (
                <Badge key={name} variant="outline">
                  {name}
                </Badge>
              ))}
            </p>
            <p className="flex flex-wrap gap-2">
              <Detected is={found.hasCosting}>Costing workbook</Detected>
              <Detected is={found.hasMenu}>Menu workbook</Detected>
              <Detected is={found.data.has_delivery_pricing}>Mr D & Uber pricing</Detected>
            </p>
          </Section>
          <FoundTiles data={found.data} />
          <NothingFound data={found.data} />
          {found.data.review_warnings.length > 0 && <ReviewWarnings data={found.data} />}
          <div className="flex gap-2">
            <Button variant="outline" onClick={reset}>
              Choose different files
            </Button>
            <Button disabled={isNothing(found.data)} onClick={runSmartImport}>
              Run Smart Import
            </Button>
          </div>
        </>
      )}
      {sending.data && (
        <>
          <ImportResult title="Smart Import Complete" result={sending.data} tiles={TILES} />
          <Button className="justify-self-start" onClick={reset}>
            Run another
          </Button>
        </>
      )}
    </div>
  )
}

const Busy = ({ text }: { text: string }) => (
  <div role="status" className="grid max-w-md gap-2">
    <p>{text}</p>
    <Progress label={text} value={null} />
  </div>
)

const Detected = ({ is, children }: { is: boolean; children: string }) => (
  <Badge variant={is ? 'secondary' : 'outline'} className={is ? undefined : 'text-muted-foreground'}>
    {is ? '✓' : '—'} {children}
  </Badge>
)
