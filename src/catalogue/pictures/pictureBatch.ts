import { useSyncExternalStore } from 'react'
import { updateExpected } from '@/core/writes'
import { notify } from '@/ui/layers/toast'
import { type PhotoProduct, pictureRequest } from './productPhotos'
import { discardPicture, generatePicture, NoPictureError } from './productPictures'

/** The painter serves many companies, and refuses whoever asks faster. */
const PAUSE_MS = 2_000

export interface BatchProgress {
  /** The place of the product that is being painted, from 1. */
  current: number
  total: number
}

/** Outside React: a batch goes on while its user looks at another page, and there is never a second one. */
let progress: BatchProgress | null = null
const listeners = new Set<() => void>()

function show(next: BatchProgress | null) {
  if (Boolean(next) !== Boolean(progress)) {
    if (next) window.addEventListener('beforeunload', holdPage)
    else window.removeEventListener('beforeunload', holdPage)
  }
  progress = next
  for (const listener of listeners) listener()
}

const holdPage = (event: BeforeUnloadEvent) => event.preventDefault()

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Null while none is running. */
export const useBatchProgress = (): BatchProgress | null => useSyncExternalStore(subscribe, () => progress)

/** Paints each product that has no picture, one after the other. `onWritten` hears of each that shows its new one. */
export async function generateMissing(
  products: readonly PhotoProduct[],
  tenantId: string,
  onWritten: (id: string, url: string) => void,
): Promise<void> {
  if (progress) return
  const missing = products.filter((product) => !product.image_url)
  const total = missing.length
  if (total === 0) return void notify.info('All products already have images')
  let written = 0
  try {
    for (const [index, product] of missing.entries()) {
      show({ current: index + 1, total })
      try {
        onWritten(product.id, await paint(product, tenantId))
        written += 1
        if (index + 1 < total) await new Promise((resume) => setTimeout(resume, PAUSE_MS))
      } catch (error) {
        if (error instanceof NoPictureError && error.isForAll) return void notify.error(error.message)
        console.warn(`Failed for ${product.name}:`, error)
      }
    }
  } finally {
    show(null)
  }
  notify.success(`Generated images for ${written} of ${total} products`)
}

async function paint(product: PhotoProduct, tenantId: string): Promise<string> {
  const url = await generatePicture(pictureRequest(product, tenantId))
  try {
    // Somebody may have photographed it since the list was read.
    await updateExpected('products', product.id, { image_url: product.image_url }, { image_url: url })
    return url
  } catch (error) {
    void discardPicture(url)
    throw error
  }
}
