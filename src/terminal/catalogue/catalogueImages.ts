import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { type ImageProgress, prefetchOriginals, prefetchThumbs } from './productImageCache'

/** Nobody waits longer than this for pictures: the rest arrives while the till sells. */
const WAIT_FOR_IMAGES_MS = 120_000

/** Tiles and their sharper pictures, and the same for the smaller buttons of departments. */
const PRODUCT_SIZES = [300, 600]
const CATEGORY_SIZES = [96, 192]

type Urls = readonly (string | null | undefined)[]

interface ImageRequest {
  products: Urls
  categories: Urls
  /** Printed as they are. */
  logos: Urls
  force: boolean
  onProgress: ImageProgress
}

const distinct = (urls: Urls) => [...new Set(urls.filter((url) => url))]

/** Stores the pictures of a catalogue and gives the number of those that the device has. */
export async function cacheCatalogueImages({ onProgress, force, ...urls }: ImageRequest): Promise<number> {
  const products = distinct(urls.products)
  const categories = distinct(urls.categories)
  const originals = distinct([...products, ...categories, ...urls.logos])
  const total =
    products.length * PRODUCT_SIZES.length + categories.length * CATEGORY_SIZES.length + originals.length
  let done = 0
  let isWaiting = true
  const tick = () => {
    done++
    const percent = Math.floor((done / total) * 100)
    if (isWaiting && percent > Math.floor(((done - 1) / total) * 100)) onProgress(done, total)
  }
  const work = async () => {
    let cached = 0
    for (const size of PRODUCT_SIZES) cached += await prefetchThumbs(products, size, tick, force)
    for (const size of CATEGORY_SIZES) cached += await prefetchThumbs(categories, size, tick, force)
    return cached + (await prefetchOriginals(originals, tick, force))
  }

  onProgress(0, total)
  let timer: ReturnType<typeof setTimeout> | undefined
  const patience = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, WAIT_FOR_IMAGES_MS, null)
  })
  const finished = await Promise.race([work(), patience]).finally(() => clearTimeout(timer))
  isWaiting = false
  const cached = finished ?? done
  if (finished === null) {
    const message = 'Offline image cache timed out — continuing without all images'
    logTerminalActivity('sync', message, { totalUrls: total, cached }, 'warn')
  }
  const counts = { productImages: products.length, categoryImages: categories.length, cachedVariants: cached }
  const level = cached > 0 || products.length === 0 ? 'success' : 'warn'
  logTerminalActivity('sync', 'Offline product images cached', counts, level)
  return cached
}
