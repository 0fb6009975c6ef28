import type { LucideIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { getOriginalImageUrl, getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { PRODUCT_IMAGE_SIZE } from './productGrid'

interface ProductTileImageProps {
  src: string | null | undefined
  /** Stands where there is no picture. */
  icon: LucideIcon
}

/** A product's picture, whole, or an icon in the tile's own colour. */
export function ProductTileImage({ src, icon: Icon }: ProductTileImageProps) {
  const failed = useFailedImages(src)
  const address = [getThumbUrl(src, PRODUCT_IMAGE_SIZE), getOriginalImageUrl(src)].find(
    (candidate) => candidate && !failed.has(candidate),
  )
  if (!address) {
    return <Icon aria-hidden strokeWidth={1.5} className="size-10 max-h-full opacity-60" />
  }
  return (
    <img
      key={address}
      src={address}
      alt=""
      width={PRODUCT_IMAGE_SIZE}
      height={PRODUCT_IMAGE_SIZE}
      loading="eager"
      decoding="async"
      onError={() => failed.add(address)}
      className="h-full w-auto rounded-md object-contain"
    />
  )
}

const CHANCES = ['tillora:offline-catalog-cached', 'online']

/** What could not be loaded gets another chance as soon as the device has the pictures or a line. */
function useFailedImages(src: string | null | undefined) {
  const [failed, setFailed] = useState<readonly string[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture begins without failures
  useEffect(() => {
    const forget = () => setFailed((addresses) => (addresses.length > 0 ? [] : addresses))
    forget()
    for (const event of CHANCES) window.addEventListener(event, forget)
    return () => {
      for (const event of CHANCES) window.removeEventListener(event, forget)
    }
  }, [src])
  return {
    has: (address: string) => failed.includes(address),
    add: (address: string) => setFailed((addresses) => [...addresses, address]),
  }
}
