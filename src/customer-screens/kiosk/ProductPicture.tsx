import { useState } from 'react'
import { PRODUCT_IMAGE_SIZE } from '@/pos/catalogue/productGrid'
import { getOriginalImageUrl, getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { cn } from '@/ui/cn'

interface ProductPictureProps {
  src: string | null
  drawing: string
  className?: string
}

/** Its photograph, and without one that loads a drawing of such a thing. Each photograph needs a key of its own. */
export function ProductPicture({ src, drawing, className }: ProductPictureProps) {
  const [failures, setFailures] = useState(0)
  const address = [getThumbUrl(src, PRODUCT_IMAGE_SIZE), getOriginalImageUrl(src)][failures]
  return (
    <img
      src={address ?? drawing}
      alt=""
      decoding="async"
      className={cn('object-contain', className)}
      onError={address ? () => setFailures(failures + 1) : undefined}
    />
  )
}
