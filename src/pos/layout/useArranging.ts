import { type QueryClient, useMutation, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import { RowChangedError } from '@/core/writes'
import { failureText } from '@/shared/failures/failures'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { sortCatalogue } from '@/terminal/catalogue/catalogueView'
import { notify } from '@/ui/layers/toast'
import { saveTiles, TILE_QUERIES, type tilesQuery } from './posLayout'
import { type MovedTile, placesFor, type Rearrange, withPlaces } from './tileOrder'

const ARRANGING = ['arrange-tiles']

export const isArranging = (client: QueryClient): boolean => client.isMutating({ mutationKey: ARRANGING }) > 0

interface Arrangement {
  rearrange: Rearrange
  moved: MovedTile[]
  done?: string
}

/**
 * Moves tiles on the screen at once and saves one move after the other, so that somebody may press an arrow as fast as he
 * likes. What can't be saved goes back to where it was.
 */
export function useArranging(branchId: string, { queryKey, queryFn }: ReturnType<typeof tilesQuery>) {
  const client = useQueryClient()
  /** As the backend has them, while the screen is ahead of it. */
  const saved = useRef<CatalogueRow[]>([])
  const isLast = () => client.isMutating({ mutationKey: ARRANGING }) <= 1
  const saving = useMutation({
    mutationKey: ARRANGING,
    scope: { id: ARRANGING[0]! },
    async mutationFn({ rearrange, moved }: Arrangement) {
      try {
        await saveTiles(branchId, moved)
        saved.current = withPlaces(saved.current, moved)
      } catch (error) {
        if (!(error instanceof RowChangedError)) throw error
        // Somebody else was first. The same is done to what he has left, and both have what they wanted.
        const now = await queryFn()
        const again = placesFor(rearrange(sortCatalogue(now, 'manual')))
        await saveTiles(branchId, again)
        saved.current = withPlaces(now, again)
      }
    },
    onSuccess: (_, { done }) => done && notify.success(done),
    onError(error) {
      notify.error(`Not moved: ${failureText(error)}`)
      client.setQueryData(queryKey, saved.current)
    },
    onSettled: () => (isLast() ? client.invalidateQueries({ queryKey: TILE_QUERIES }) : undefined),
  })

  return (rearrange: Rearrange, done?: string) => {
    const shown = client.getQueryData<CatalogueRow[]>(queryKey)
    if (!shown) return
    if (!isArranging(client)) saved.current = shown
    const moved = placesFor(rearrange(sortCatalogue(shown, 'manual')))
    // An answer that is on its way would put them back.
    void client.cancelQueries({ queryKey })
    client.setQueryData(queryKey, withPlaces(shown, moved))
    if (moved.length > 0 || done) saving.mutate({ rearrange, moved, done })
  }
}
