import { useWatch } from 'react-hook-form'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NEW, useOpenRecord } from '@/ui/record/useOpenRecord'
import { ProductImageUpload } from '../pictures/ProductImageUpload'
import type { ProductControl } from './ProductFields'

/** The picture of a product: a file, one that is painted, or the address of one that stands elsewhere. */
export function ProductImageField({ control }: { control: ProductControl }) {
  const [name, description, brand] = useWatch({ control, name: ['name', 'description', 'brand'] })
  const { id } = useOpenRecord()
  return (
    <FormField control={control} name="image_url" label="Product Image" className="sm:col-span-6">
      {(field) => (
        <div className="grid gap-3">
          {field.value && <span className="-mb-2 text-muted-foreground text-xs">Live preview</span>}
          <ProductImageUpload
            currentImage={field.value || null}
            onImageChange={(url) => field.onValueChange(url ?? '')}
            productId={id && id !== NEW ? id : undefined}
            productName={name}
            productDescription={description}
            brand={brand}
            disabled={field.disabled}
          />
          <div className="grid gap-1.5">
            <span aria-hidden className="text-muted-foreground text-xs">
              Or paste an image URL
            </span>
            <Input
              {...field}
              aria-label="Or paste an image URL"
              inputMode="url"
              autoComplete="off"
              placeholder="https://..."
            />
          </div>
        </div>
      )}
    </FormField>
  )
}
