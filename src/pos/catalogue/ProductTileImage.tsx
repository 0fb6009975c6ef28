import { useEffect, useState } from 'react'
import { getOriginalImageUrl, getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { PRODUCT_IMAGE_SIZE } from './productGrid'

interface ProductTileImageProps {
  src: string | null | undefined
}

/** A product's picture, whole. Without one the name has its room. Each picture needs a key of its own. */
export function ProductTileImage({ src }: ProductTileImageProps) {
  const [failures, setFailures] = useState(0)
  useAnotherChance(failures > 0, () => setFailures(0))
  const address = addressesOf(src)[failures]
  if (!address) return null
  return (
    <img
      key={address}
      src={address}
      alt=""
      width={PRODUCT_IMAGE_SIZE}
      height={PRODUCT_IMAGE_SIZE}
      decoding="async"
      onError={() => setFailures(failures + 1)}
      className="mb-1.5 min-h-0 w-auto max-w-full flex-1 self-center rounded-sm object-contain"
    />
  )
}

const known = new Map<string, readonly string[]>()

/** The thumbnail, then the picture as it was stored. Remembered, for a search shows the same ones again and again. */
function addressesOf(src: string | null | undefined): readonly string[] {
  if (!src) return []
  let addresses = known.get(src)
  if (!addresses) {
    addresses = [...new Set([getThumbUrl(src, PRODUCT_IMAGE_SIZE)!, getOriginalImageUrl(src)!])]
    known.set(src, addresses)
  }
  return addresses
}

const CHANCES = ['tillora:offline-catalog-cached', 'online']

/** What could not be loaded is tried again as soon as the device has the pictures or a line. */
function useAnotherChance(hasFailed: boolean, tryAgain: () => void): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it only sets a state, and most tiles never listen
  useEffect(() => {
    if (!hasFailed) return
    for (const event of CHANCES) window.addEventListener(event, tryAgain)
    return () => {
      for (const event of CHANCES) window.removeEventListener(event, tryAgain)
    }
  }, [hasFailed])
}
