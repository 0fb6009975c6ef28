/*
 * Looks up the modifier groups and removable ingredients of one product, first in the catalogue
 * stored on the device and then, if that row has no groups and the till is online, in a read with
 * a time limit. Both ways end in choicesIn, which gives the dialog the same shape.
 */
import { getTerminalAuth } from '@/device/terminalAuth'
import { readTerminalSession } from '@/device/terminalSession'
import { withTimeout } from '@/shared/withTimeout'
import { addModifiers } from '@/terminal/catalogue/fetchCatalogue'
import { readModifierCatalog } from '@/terminal/catalogue/readCatalogue'
import { readStoredCatalogue } from '@/terminal/catalogue/storedCatalogue'
import type { PosModifierGroup } from './modifiers'

export interface ProductChoices {
  groups: PosModifierGroup[]
  /** What the guest may leave out. */
  removable: string[]
}

export const NO_CHOICES: ProductChoices = { groups: [], removable: [] }

const ANSWER_LIMIT_MS = 2500

/**
 * For a product whose modifiers the catalogue came without. A till that can't learn them sells the product as it is,
 * so this never fails.
 */
export async function readProductChoices(
  productId: string,
  branchId = readTerminalSession()?.branch_id,
): Promise<ProductChoices> {
  if (!branchId) return NO_CHOICES
  try {
    const rows = await readStoredCatalogue(branchId)
    const row = rows.find(({ product_id }) => product_id === productId)
    if (!row) return NO_CHOICES
    // An empty list of groups also counts as an answer: only a row without the field leads to a
    // read.
    if (row.product.modifier_groups || !navigator.onLine) return choicesIn(row.product)
    const readAsUser = getTerminalAuth({ branchId }) ? undefined : readModifierCatalog
    // A late or failed read falls back to the stored row, so the removable ingredients survive
    // even when the groups can't be had.
    const [read] = await withTimeout(
      addModifiers([row], branchId, readAsUser),
      ANSWER_LIMIT_MS,
      'modifiers',
    ).catch(() => [row])
    return choicesIn((read ?? row).product)
  } catch {
    return NO_CHOICES
  }
}

const choicesIn = (product: { modifier_groups?: PosModifierGroup[]; removable_ingredients: unknown }) => ({
  groups: product.modifier_groups ?? [],
  removable: Array.isArray(product.removable_ingredients) ? product.removable_ingredients.map(String) : [],
})
