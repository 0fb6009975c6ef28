import { useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { PRODUCT_QUERIES } from '@/catalogue/products/products'
import { count as figure } from '@/shared/officeText'
import { useSave } from '@/ui/record/useSave'
import {
  changesOf,
  countOf,
  type DistributedProduct,
  type Distribution,
  NO_TICKS,
  type Store,
  saveChanges,
  tick,
} from './stockDistribution'

/** What is ticked in one view, until it is saved. */
export function useTicks(distribution: Distribution) {
  const client = useQueryClient()
  const [ticks, setTicks] = useState(NO_TICKS)
  const [saved, setSaved] = useState(0)
  const changes = useMemo(() => changesOf(distribution, ticks), [distribution, ticks])
  const saving = useSave(() => saveChanges(changes, setSaved), {
    success: (changed) => ({ title: 'Saved', description: `${figure(changed)} change(s) applied.` }),
    failure: 'Save failed',
    async onSaved() {
      // Until the new state is read, the ticks stand for it.
      await Promise.all(PRODUCT_QUERIES.map((key) => client.invalidateQueries({ queryKey: [key] })))
      setTicks(NO_TICKS)
    },
    onFailed() {
      // A part of it may have landed, whatever has failed.
      void client.invalidateQueries({ queryKey: ['branch-products'] })
      return false
    },
  })
  return {
    ticks,
    count: countOf(changes),
    tick: (products: readonly DistributedProduct[], stores: readonly Store[], wanted: boolean) =>
      setTicks((now) => tick(now, products, stores, wanted)),
    discard: () => setTicks(NO_TICKS),
    save() {
      setSaved(0)
      saving.mutate()
    },
    /** Of what is being saved. */
    saved,
    isSaving: saving.isPending,
  }
}

export type TicksState = ReturnType<typeof useTicks>
