/*
 * Lets a form upload, generate or remove the picture of a product. Uploading and generating both
 * run through `make`, which closes the buttons, passes the new address to `onImageChange` and
 * reports how it went. The component does not keep the address: it returns from the form as
 * `currentImage`, and the preview follows it.
 */
import { ImageIcon, LoaderCircle, Sparkles, Upload, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { notify } from '@/ui/layers/toast'
import { discardPicture, generatePicture, uploadPicture } from './productPictures'

/**
 * In bytes, 5,242,880. A file of exactly this size still passes.
 */
const LARGEST_FILE = 5 * 1024 * 1024

export interface ProductImageUploadProps {
  currentImage: string | null
  /** The form saves it with the product. */
  onImageChange: (url: string | null) => void
  productId?: string
  productName?: string
  productDescription?: string
  brand?: string
  disabled?: boolean
}

/** In a form that may only be read, a closed button would look like the others. */
const HIDDEN_FROM_READERS = 'in-disabled:hidden'

const failed = (description: string) => notify.error('Error', { description })
const done = (description: string) => notify.success('Success', { description })

/** The picture of a product in a form. */
export function ProductImageUpload(props: ProductImageUploadProps) {
  const { currentImage, onImageChange, productId, productName, productDescription, brand, disabled } = props
  const chooser = useRef<HTMLInputElement>(null)
  // One value for both kinds of work, so an upload and a generation cannot overlap, and each
  // button can tell whether its own work is the one under way.
  const [making, setMaking] = useState<'upload' | 'painting' | null>(null)
  const isClosed = disabled || making !== null

  // Takes a function rather than a promise, so the work begins after the buttons are closed.
  // Errors are caught and shown here, which is why callers can drop the returned promise with
  // `void`. On failure `onImageChange` is not called and the form keeps its former picture.
  async function make(kind: 'upload' | 'painting', picture: () => Promise<string>) {
    setMaking(kind)
    try {
      onImageChange(await picture())
      done(kind === 'upload' ? 'Image uploaded successfully' : 'AI image generated successfully')
    } catch (error) {
      console.error(kind === 'upload' ? 'Error uploading image:' : 'Error generating image:', error)
      failed(
        kind === 'upload'
          ? `Failed to upload image: ${failureText(error)}`
          : failureText(error, 'Failed to generate image'),
      )
    } finally {
      // Runs after a failure too; otherwise the buttons would stay closed and nobody could try
      // again.
      setMaking(null)
    }
  }

  function choose(file: File | undefined) {
    // A chooser left without a file is no error, so nothing is shown.
    if (!file) return
    // `accept` on the input only guides the file dialog and can be overridden there, so the type
    // is checked again. A file whose type the browser does not know has an empty one and is
    // refused as well.
    if (!file.type.startsWith('image/')) return failed('Please select an image file')
    if (file.size > LARGEST_FILE) return failed('Image size must be less than 5MB')
    return make('upload', () => uploadPicture(file, productId))
  }

  // The button stays disabled while the trimmed name is empty, and that is what allows the `!`
  // here. An empty description or brand is passed as undefined, not as blank text.
  const generate = () =>
    make('painting', () =>
      generatePicture({
        productId,
        productName: productName!.trim(),
        productDescription: productDescription || undefined,
        brand: brand || undefined,
      }),
    )

  // The preview is keyed by the address, so the mark of a broken picture does not carry over to
  // the next one. Without `onRemove` it has no remove button, which keeps a picture from being
  // removed while another is being made.
  return (
    <div className="flex items-center gap-4">
      <Preview
        key={currentImage}
        url={currentImage}
        onRemove={
          isClosed
            ? undefined
            : () => {
                void discardPicture(currentImage)
                onImageChange(null)
              }
        }
      />
      <div className={cn('grid min-w-0 justify-items-start gap-2', HIDDEN_FROM_READERS)}>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          hidden
          disabled={isClosed}
          aria-label="Image file"
          onChange={({ target }) => {
            // The file is taken out before the value is cleared, and it stays usable afterwards.
            void choose(target.files?.[0])
            // The same file can be chosen again.
            target.value = ''
          }}
        />
        <Button variant="outline" size="sm" disabled={isClosed} onClick={() => chooser.current?.click()}>
          <Upload /> {making === 'upload' ? 'Uploading...' : 'Upload'}
        </Button>
        <Button
          variant="outline"
          size="sm"
          disabled={isClosed || !productName?.trim()}
          onClick={() => void generate()}
        >
          {making === 'painting' ? (
            <>
              <LoaderCircle className="animate-spin" /> Generating...
            </>
          ) : (
            <>
              <Sparkles /> AI Generate
            </>
          )}
        </Button>
        <p className="text-muted-foreground text-xs">Upload (max 5MB) or AI-generate from product name</p>
      </div>
    </div>
  )
}

/**
 * A picture that fails to load gives way to a text, but the remove button stays, so a broken
 * address can still be taken out of the form.
 */
function Preview({ url, onRemove }: { url: string | null; onRemove?: () => void }) {
  const [isBroken, setIsBroken] = useState(false)
  if (!url) {
    return (
      <div className="grid size-32 shrink-0 place-items-center rounded-md border border-dashed text-muted-foreground">
        <ImageIcon aria-hidden className="size-8" strokeWidth={1.5} />
      </div>
    )
  }
  return (
    <div className="relative size-32 shrink-0">
      {isBroken ? (
        <p
          role="status"
          className="grid size-full place-items-center rounded-md border p-2 text-center text-muted-foreground text-xs"
        >
          Could not load image from this URL
        </p>
      ) : (
        <img
          src={url}
          alt="Product"
          className="size-full rounded-md border object-contain"
          onError={() => setIsBroken(true)}
        />
      )}
      {onRemove && (
        <Button
          variant="destructive"
          size="icon"
          aria-label="Remove image"
          className={cn('touch-area absolute -top-2 -right-2 size-7 rounded-full', HIDDEN_FROM_READERS)}
          onClick={onRemove}
        >
          <X />
        </Button>
      )}
    </div>
  )
}
