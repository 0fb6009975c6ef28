import { useEffect } from 'react'
import type { CatalogueRow } from './catalogueRows'
import { prefetchOriginals, prefetchThumbs } from './productImageCache'

/** The till is busy right after it opens. */
const LATEST_START_MS = 4000
const START_WITHOUT_IDLE_MS = 1500

const warmedKey = (branchId: string) => `pos.imgWarmed.${branchId}`

/** They are stored anew at the next start of the till. */
export const forgetWarmedImages = (branchId: string): void => sessionStorage.removeItem(warmedKey(branchId))

/** Stores the pictures of the grid once in a browser session, when the till has nothing else to do. */
export function useImageWarmUp(
  branchId: string | null | undefined,
  rows: readonly CatalogueRow[] | null,
): void {
  useEffect(() => {
    if (!branchId || !rows || sessionStorage.getItem(warmedKey(branchId))) return
    const images = rows.map(({ product }) => product.image_url).filter((url) => url)
    if (images.length === 0) return
    return whenIdle(() => {
      sessionStorage.setItem(warmedKey(branchId), '1')
      // What is missing afterwards is fetched as it is shown.
      Promise.all([prefetchThumbs(images), prefetchOriginals(images)]).catch(() => {})
    })
  }, [branchId, rows])
}

function whenIdle(work: () => void): () => void {
  // Safari has none.
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(work, START_WITHOUT_IDLE_MS)
    return () => clearTimeout(timer)
  }
  const handle = requestIdleCallback(work, { timeout: LATEST_START_MS })
  return () => cancelIdleCallback(handle)
}
