import { useState } from 'react'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import type { ProductControl } from './ProductFields'

/** The address of a product's picture, and the picture as the till will show it. */
export function ProductImageField({ control }: { control: ProductControl }) {
  return (
    <FormField control={control} name="image_url" label="Product Image" className="sm:col-span-6">
      {(field) => (
        <div className="flex items-start gap-3">
          <LivePreview key={field.value} url={field.value} />
          <Input
            {...field}
            inputMode="url"
            autoComplete="off"
            placeholder="Paste an image URL: https://..."
          />
        </div>
      )}
    </FormField>
  )
}

function LivePreview({ url }: { url: string }) {
  const [isBroken, setIsBroken] = useState(false)
  if (!url) return null
  return (
    <>
      <img
        src={url}
        alt="Live preview"
        hidden={isBroken}
        className="size-20 shrink-0 rounded-md border object-contain"
        onError={() => setIsBroken(true)}
        onLoad={() => setIsBroken(false)}
      />
      {isBroken && (
        <p role="status" className="w-32 shrink-0 text-muted-foreground text-xs">
          Could not load image from this URL
        </p>
      )}
    </>
  )
}
