import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { playAddToCartSound, prepareSounds } from '../alertSounds'
import { comboLine } from '../lines/chosenLine'
import { onlyPick } from '../lines/combos'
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

const SOUNDS_AFTER_MS = 1000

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

  useEffect(() => {
    const timer = setTimeout(prepareSounds, SOUNDS_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])

  /** A dialog that closes after its answer must not take the next question with it. */
  const close = useCallback(
    (asked: AddStep['ask']) => setStep((now) => (now?.ask === asked ? null : now)),
    [],
  )
  const actions = useMemo(() => {
    /** What a dialog has put together. */
    const add = (line: NewCartLine) => {
      playAddToCartSound()
      latest.current.onAddToCart(line)
    }
    const askModifiers = (line: NewCartLine) => {
      if (hasChoices(line)) setStep({ ask: 'modifiers', line })
      else add(line)
    }
    /** The press is heard at once, whatever is asked next. */
    const sell = (line: NewCartLine, mayAskUnit = true) => {
      playAddToCartSound()
      if (mayAskUnit && latest.current.withUnits.has(line.productId)) setStep({ ask: 'unit', line })
      else if (hasChoices(line)) setStep({ ask: 'modifiers', line })
      else latest.current.onAddToCart(line)
    }
    return {
      add,
      askModifiers,
      press(row: CatalogueRow) {
        if (latest.current.mustScan) setStep({ ask: 'scan', row })
        else sell(lineOf(row))
      },
      /** Somebody who may has let it go without a scan. */
      pressChecked: (row: CatalogueRow) => sell(lineOf(row)),
      /** The code of a pack, a unit or a variant has said already what is sold. */
      addScanned: (match: BarcodeMatch) =>
        sell(scannedLine(match), match.packQuantity === 1 && !match.variant && !match.unit),
      async pressCombo(combo: Combo) {
        playAddToCartSound()
        const picks = await onlyPick(combo.id).catch(() => undefined)
        if (picks) latest.current.onAddToCart(comboLine(combo, picks))
        else setStep({ ask: 'combo', combo })
      },
    }
  }, [])
  return { step, close, ...actions }
}

export type ProductAdd = ReturnType<typeof useProductAdd>
