/*
 * Sets, replaces or removes the picture of one product in a dialog. Uploading and generating only
 * fill in the address field; the product changes when `saving` runs, through Save, Enter or Remove
 * Image. Once that has succeeded, the page hears of it through `onPicture` and the dialog closes.
 * Closing it earlier leaves the product's picture as it was.
 */
import { LoaderCircle, Sparkles, Upload } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { type PhotoProduct, pictureRequest, setPicture } from './productPhotos'
import { generatePicture, uploadPicture } from './productPictures'

interface SetPictureProps {
  tenantId: string
  product: PhotoProduct | null
  onClose: () => void
  onPicture: (id: string, url: string | null) => void
}

/**
 * `product` alone decides whether the dialog is open, so closing means asking the parent to set it
 * to null: `open || onClose()` calls it only when the dialog wants to close. The content is keyed
 * by product, so its address field starts from that product's picture and not from the last one's.
 */
export function SetPicture({ product, onClose, ...props }: SetPictureProps) {
  return (
    <Dialog open={product !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent aria-describedby={undefined}>
        {product && <PictureOf key={product.id} product={product} onClose={onClose} {...props} />}
      </DialogContent>
    </Dialog>
  )
}

function PictureOf({ tenantId, product, onClose, onPicture }: SetPictureProps & { product: PhotoProduct }) {
  const [address, setAddress] = useState(product.image_url ?? '')
  // Null stands for no picture. `onSaved` gets the value that was sent as its second argument, so
  // the page shows just what was saved, even where that is null.
  const saving = useSave((url: string | null) => setPicture(product.id, url), {
    success: 'Product image updated',
    failure: 'Failed to update image',
    onSaved(_, url) {
      onPicture(product.id, url)
      onClose()
    },
  })
  // The returned address comes as the first argument of `onSaved`, so the state setter can be
  // passed as it is.
  const painting = useSave(() => generatePicture(pictureRequest(product, tenantId)), {
    success: 'AI image generated — click Save to apply',
    onSaved: setAddress,
  })
  const upload = useSave((file: File) => uploadPicture(file, product.id), {
    success: 'Image uploaded — click Save to apply',
    failure: 'Failed to upload image',
    onSaved: setAddress,
  })
  const chooser = useRef<HTMLInputElement>(null)
  const isMaking = painting.isPending || upload.isPending
  // One flag closes all the buttons. Otherwise Save could send the old address while an upload was
  // about to replace it.
  const isBusy = isMaking || saving.isPending

  // The address is trimmed before it is saved, and an empty one becomes null: a field with two
  // spaces gives '' and so removes the picture. The field stays open while something runs, so
  // Enter checks `isBusy` itself. Remove Image depends on the product's present picture, not on
  // what is typed.
  return (
    <>
      <DialogHeader>
        <DialogTitle>Set Product Image — {product.name}</DialogTitle>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <Preview key={address} url={address.trim()} />
        <div className="flex flex-wrap justify-center gap-2">
          <input
            ref={chooser}
            type="file"
            accept="image/*"
            hidden
            aria-label="Image file"
            onChange={({ target }) => {
              const [file] = target.files ?? []
              // Lets the same file be chosen again, for instance after a failed upload; `file` is
              // already held.
              target.value = ''
              if (file && !file.type.startsWith('image/')) notify.error('Please select an image file')
              else if (file) upload.mutate(file)
            }}
          />
          <Button variant="outline" disabled={isBusy} onClick={() => chooser.current?.click()}>
            <Upload /> {upload.isPending ? 'Uploading…' : 'Upload'}
          </Button>
          <Button variant="outline" disabled={isBusy} onClick={() => painting.mutate()}>
            {painting.isPending ? <LoaderCircle className="animate-spin" /> : <Sparkles />}
            {painting.isPending ? 'Generating…' : 'AI Generate'}
          </Button>
          {product.image_url && (
            <Button variant="outline" disabled={isBusy} onClick={() => saving.mutate(null)}>
              Remove Image
            </Button>
          )}
        </div>
        <Field label="Image URL">
          {(aria) => (
            <Input
              {...aria}
              inputMode="url"
              autoComplete="off"
              placeholder="https://example.com/burger.jpg"
              value={address}
              onValueChange={setAddress}
              onEnter={() => isBusy || saving.mutate(address.trim() || null)}
            />
          )}
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button disabled={isBusy} onClick={() => saving.mutate(address.trim() || null)}>
          {saving.isPending && <LoaderCircle className="animate-spin" />} Save
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * An empty address shows the hint, a failed load the error. `isBroken` is not reset here: the
 * dialog keys the preview by the address, so a change to the text mounts it anew and the picture
 * is tried again.
 */
function Preview({ url }: { url: string }) {
  const [isBroken, setIsBroken] = useState(false)
  return (
    <div className="mx-auto grid aspect-square w-full max-w-64 place-items-center overflow-hidden rounded-md bg-muted text-muted-foreground">
      {url && !isBroken ? (
        <img src={url} alt="Preview" className="size-full object-contain" onError={() => setIsBroken(true)} />
      ) : (
        <p role="status" className="p-4 text-center">
          {isBroken ? 'Failed to load image' : 'Paste a URL or use AI Generate'}
        </p>
      )}
    </div>
  )
}
