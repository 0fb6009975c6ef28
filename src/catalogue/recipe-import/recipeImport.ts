/*
 * Prepares one recipe import and sends it to the server. The location type is derived from the
 * input of the server function, so the list edited here has the shape that is sent. Changes of a
 * default go through withDefault, and locationFault tells whether the list may be sent.
 * importRecipes doesn't repeat that check, so a caller has to make it first.
 */
import { callServerFunction, type FunctionInput, type FunctionReply } from '@/core/serverFunctions'
import { PRODUCT_QUERIES } from '../products/products'
import type { RecipeWorkbookData } from './recipeData'

export type ImportLocation = FunctionInput<'recipe-import'>['locations'][number]
export type RecipeImportResult = FunctionReply<'recipe-import'>

export const LOCATION_KINDS = {
  store_room: 'Store Room',
  front_counter: 'Front Counter',
  cold_room: 'Cold Room',
  freezer: 'Freezer',
  prep: 'Prep',
  bar: 'Bar',
  other: 'Other',
}

const location = (name: string, code: string, kind: keyof typeof LOCATION_KINDS): ImportLocation => ({
  name,
  code,
  kind,
  is_default_sales: false,
  is_default_grv: false,
})

export const NEW_LOCATION = location('', '', 'other')

/**
 * Passes locationFault as it stands: STORE is the GRV default and FRONT the Sales default.
 */
export const DEFAULT_IMPORT_LOCATIONS: readonly ImportLocation[] = [
  { ...location('Store Room', 'STORE', 'store_room'), is_default_grv: true },
  { ...location('Front Counter', 'FRONT', 'front_counter'), is_default_sales: true },
  location('Walk-in Freezer', 'FREEZER', 'freezer'),
]

/**
 * The two flags are independent. Setting is_default_sales on index 1 clears it on the other
 * locations and leaves is_default_grv alone; unsetting it on index 1 leaves the others as they
 * were.
 */
type Default = 'is_default_sales' | 'is_default_grv'

/** One location at most is the default of each kind. */
export const withDefault = <Location extends ImportLocation>(
  locations: readonly Location[],
  index: number,
  kind: Default,
  isDefault: boolean,
): Location[] =>
  locations.map((location, at) => ({
    ...location,
    [kind]: at === index ? isDefault : location[kind] && !isDefault,
  }))

/** What keeps the locations from being made; null when nothing does. */
export function locationFault(locations: readonly ImportLocation[]): string | null {
  // The first lack is the one reported, so an empty list asks for the Sales location. One location
  // may hold both defaults.
  if (!locations.some((location) => location.is_default_sales)) {
    return 'Pick one location as the default Sales location'
  }
  if (!locations.some((location) => location.is_default_grv)) {
    return 'Pick one location as the default GRV location'
  }
  return null
}

/** The lists that an import changes. */
export const IMPORTED_QUERIES = [
  ...PRODUCT_QUERIES,
  ...(['product_categories', 'combos', 'modifier_groups', 'price_levels', 'stock_locations'] as const),
]

interface RecipeImport {
  data: RecipeWorkbookData
  tenantId: string
  branchId: string | null
  locations: readonly ImportLocation[]
  updatesCosts: boolean
  setsDeliveryPrices: boolean
  fileName: string
}

export function importRecipes(asked: RecipeImport): Promise<RecipeImportResult> {
  // This flag isn't one of the lists, so it is kept out of the spread. Below, a delivery price
  // level is asked for when the user wants it and the workbooks had such prices.
  const { has_delivery_pricing, ...lists } = asked.data
  return callServerFunction(
    'recipe-import',
    {
      tenant_id: asked.tenantId,
      branch_id: asked.branchId,
      ...lists,
      locations: [...asked.locations],
      update_existing_costs: asked.updatesCosts,
      create_delivery_price_level: asked.setsDeliveryPrices && has_delivery_pricing,
      file_name: asked.fileName,
    },
    { mustConfirm: true },
  )
}
