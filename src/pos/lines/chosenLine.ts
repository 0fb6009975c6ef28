import type { NewCartLine } from '@/sale/cart/cartLine'
import { roundCents } from '@/shared/money'
import type { ComboPick } from './combos'
import { type ModifierChoice, sumAdjustments } from './modifiers'
import type { ChosenUnit } from './sellUnits'

/*
 * What the cashier has chosen in a dialog, as a line of the order. A pack is priced first and its modifiers come on
 * top once: a six-pack with a bag is one bag dearer, not six.
 */

export function inUnit(line: NewCartLine, unit: ChosenUnit): NewCartLine {
  const { unitId, unitName, unitPrice, quantityPerUnit } = unit
  return {
    ...line,
    name: `${line.name} (${unitName})`,
    price: unitPrice,
    unitId,
    unitName,
    ...(quantityPerUnit !== 1 && { stockMultiplier: quantityPerUnit, typedUnit: undefined }),
  }
}

export function withModifiers(
  line: NewCartLine,
  choices: readonly ModifierChoice[],
  specialNote?: string,
  removedIngredients?: string[],
): NewCartLine {
  return {
    ...line,
    price: roundCents(line.price + sumAdjustments(choices)),
    specialNote,
    removedIngredients,
    ...(choices.length > 0 && {
      // How many there are stands in the name and in the amount.
      modifiers: choices.map(({ modifierItemId, name, priceAdjustment, groupName }) => ({
        modifierItemId,
        name,
        price: priceAdjustment,
        priceAdjustment,
        groupName,
      })),
    }),
  }
}

export function comboLine(
  combo: { id: string; name: string; price: number },
  picks: readonly ComboPick[],
): NewCartLine {
  return {
    productId: combo.id,
    comboId: combo.id,
    name: combo.name,
    price: roundCents(combo.price + sumAdjustments(picks)),
    comboSelections: picks.map(({ groupId: _, ...selection }) => selection),
  }
}
