import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { playAddToCartSound } from '../alertSounds'
import type { NewCartLine } from '../cart/cartLine'
import { lineOf, scannedLine } from './catalogueLine'
import type { Combo } from './combos'
import type { BarcodeMatch } from './findByBarcode'

/** What the cashier is asked before a product is on the order. */
export type AddStep =
  | { ask: 'scan'; row: CatalogueRow }
  | { ask: 'unit'; line: NewCartLine }
  | { ask: 'modifiers'; line: NewCartLine }
  | { ask: 'combo'; combo: Combo }

interface AddRules {
  onAddToCart: (line: NewCartLine) => void
  mustScan: boolean
  /** Products that are sold in more than one unit. */
  withUnits: ReadonlySet<string>
}

/** Lists that are not there are not known: the dialog looks them up, which it can't without a line. */
function hasChoices({ modifierGroups, removableIngredients }: NewCartLine): boolean {
  if (!modifierGroups && !removableIngredients) return navigator.onLine
  return Boolean(modifierGroups?.length || removableIngredients?.length)
}

/**
 * From the press of a tile to the finished line: scan check, unit, modifiers, each only where the product needs it. The
 * functions stay the same for as long as the grid is shown, so that no tile is drawn anew for them.
 */
export function useProductAdd(rules: AddRules) {
  const [step, setStep] = useState<AddStep | null>(null)
  const latest = useRef(rules)
  useLayoutEffect(() => {
    latest.current = rules
  })

  /** A dialog that closes after its answer must not take the next question with it. */
  const close = useCallback(
    (asked: AddStep['ask']) => setStep((now) => (now?.ask === asked ? null : now)),
    [],
  )
  const add = useCallback((line: NewCartLine) => {
    latest.current.onAddToCart(line)
    playAddToCartSound()
  }, [])
  const actions = useMemo(() => {
    const askModifiers = (line: NewCartLine) => {
      if (hasChoices(line)) setStep({ ask: 'modifiers', line })
      else add(line)
    }
    const sell = (line: NewCartLine) => {
      if (!latest.current.withUnits.has(line.productId)) return askModifiers(line)
      setStep({ ask: 'unit', line })
    }
    return {
      askModifiers,
      press(row: CatalogueRow) {
        if (latest.current.mustScan) setStep({ ask: 'scan', row })
        else sell(lineOf(row))
      },
      /** The right item has been scanned, or a manager lets it go without. */
      pressChecked: (row: CatalogueRow) => sell(lineOf(row)),
      /** The code of a pack or a variant has said already what is sold. */
      addScanned(match: BarcodeMatch) {
        const line = scannedLine(match)
        if (match.packQuantity > 1 || match.variant) askModifiers(line)
        else sell(line)
      },
      pressCombo: (combo: Combo) => setStep({ ask: 'combo', combo }),
    }
  }, [add])
  return { step, close, add, ...actions }
}

export type ProductAdd = ReturnType<typeof useProductAdd>
