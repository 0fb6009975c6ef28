/*
 * Draws one product of the photo list: its picture, its name, the state of its photo and a button
 * over the picture. `photo` is a picture that has not arrived yet: it is either being saved, or
 * its file is kept because saving did not succeed. That decides both the text below the name and
 * the button, which takes a photo or sends the kept file again. The card keeps none of this itself
 * and hands each press to `actions`.
 */
import { Camera, ImageIcon, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import type { PhotoProduct } from './productPhotos'
import type { WaitingPhoto } from './usePhotos'

interface PhotoCardProps {
  product: PhotoProduct
  photo: WaitingPhoto | undefined
  /** Absent for whoever may only look. */
  actions?: {
    onOpen: (product: PhotoProduct) => void
    onPhotograph: (product: PhotoProduct) => void
    onSave: (product: PhotoProduct, file: File) => unknown
  }
}

export function PhotoCard({ product, photo, actions }: PhotoCardProps) {
  const { name, image_url: url } = product
  // The browser skips drawing cards that are off screen and reckons with 15rem of height until it
  // has drawn one, so a long list scrolls steadily. The photo button stands beside the large
  // button, not inside it, since buttons may not be nested. The layer that places it lets presses
  // through to the card; only the button itself takes them.
  return (
    <li className="relative [contain-intrinsic-size:auto_15rem] [content-visibility:auto]">
      <button
        type="button"
        disabled={!actions}
        onClick={() => actions?.onOpen(product)}
        className="focus-ring block w-full rounded-md text-left"
      >
        <Picture key={url} url={url} />
        <span className="mt-2 line-clamp-2 font-medium">{name}</span>
        {photo ? (
          <State needs={photo.isSaving ? undefined : 'now'}>
            {photo.isSaving ? 'Saving photo...' : 'Photo not saved'}
          </State>
        ) : (
          <State>{url ? 'Has image' : 'No image'}</State>
        )}
      </button>
      {actions && (
        // Over the picture's corner: a square of the card's width stands above it.
        <div className="pointer-events-none absolute inset-x-0 top-0 grid aspect-square place-items-end p-1.5">
          {photo && !photo.isSaving ? (
            <Button
              className="pointer-events-auto"
              aria-label={`Save the photo of ${name} again`}
              onClick={() => actions.onSave(product, photo.file)}
            >
              <RotateCw /> Try again
            </Button>
          ) : (
            <Button
              variant="outline"
              size="icon"
              instantTouch={false}
              className="pointer-events-auto"
              disabled={photo?.isSaving}
              aria-label={`Take a photo of ${name}`}
              onClick={() => actions.onPhotograph(product)}
            >
              <Camera />
            </Button>
          )}
        </div>
      )}
    </li>
  )
}

/**
 * A failed load shows the icon for as long as this stays mounted. The card keys it by `url`, so a
 * new address gets a fresh attempt.
 */
function Picture({ url }: { url: string | null }) {
  const [isBroken, setIsBroken] = useState(false)
  return (
    <span className="grid aspect-square place-items-center overflow-hidden rounded-md bg-muted text-muted-foreground">
      {url && !isBroken ? (
        <img
          src={getThumbUrl(url)}
          alt=""
          loading="lazy"
          className="size-full object-contain"
          onError={() => setIsBroken(true)}
        />
      ) : (
        <ImageIcon aria-hidden className="size-8" strokeWidth={1.5} />
      )}
    </span>
  )
}
