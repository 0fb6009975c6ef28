import { useEffect, useState } from 'react'
import type { CatalogueRow } from './catalogueRows'

/*
 * A cashier finds a tile by where it is. So new prices show at once, and whatever moves tiles waits until the customer has
 * gone.
 */

/** Whom the till of this page is serving. */
export interface Customers {
  isServing: () => boolean
  subscribe: (listener: () => void) => () => void
}

const NOBODY: Customers = { isServing: () => false, subscribe: () => () => {} }
let customers = NOBODY

export function keepTilesFor(served: Customers): () => void {
  customers = served
  return () => {
    if (customers === served) customers = NOBODY
  }
}

/** Acts between two customers, which may be at once. Gives the way to call it off. */
export function betweenCustomers(act: () => void): () => void {
  let end = () => {}
  const look = () => {
    if (customers.isServing()) return
    end()
    act()
  }
  if (customers.isServing()) end = customers.subscribe(look)
  else act()
  return () => end()
}

/** The rows as they are, and while a customer is served in the places, and under the names, that they had when he came. */
export function useSteadyRows(rows: CatalogueRow[]): CatalogueRow[] {
  const [known, setKnown] = useState({ rows, shown: rows })
  if (known.rows !== rows) {
    const mayMove = known.shown.length === 0 || !customers.isServing()
    setKnown({ rows, shown: mayMove ? rows : inPlace(known.shown, rows) })
  }
  const isWaiting = known.shown !== known.rows
  useEffect(() => {
    if (isWaiting) return betweenCustomers(() => setKnown(({ rows: now }) => ({ rows: now, shown: now })))
  }, [isWaiting])
  return known.shown
}

function inPlace(shown: readonly CatalogueRow[], rows: readonly CatalogueRow[]): CatalogueRow[] {
  const current = new Map(rows.map((row) => [row.id, row]))
  return shown.map((row) => {
    const now = current.get(row.id)
    if (!now || now === row) return row
    const { name, display_order, department_group_id, category } = row.product
    return {
      ...row,
      price: now.price,
      product: { ...now.product, name, display_order, department_group_id, category },
    }
  })
}
