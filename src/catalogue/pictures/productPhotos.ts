import type { PartialPlace } from '@/core/place'
import { updateExpected } from '@/core/writes'
import { type ProductListRow, readProductList } from '../products/products'
import { discardPicture, uploadPicture } from './productPictures'

export type PhotoProduct = Pick<
  ProductListRow,
  'id' | 'name' | 'sku' | 'image_url' | 'description' | 'category'
>

export const PHOTOS = 'products-photos'

/** All products of the company, whatever the branch: a picture belongs to the product. */
export async function readPhotoProducts(
  { tenantId }: PartialPlace,
  isDemoMode: boolean,
): Promise<PhotoProduct[]> {
  const products = await readProductList({ tenantId }, isDemoMode)
  return products.sort((one, other) => one.name.localeCompare(other.name))
}

/** Shows a picture on a product, or none. The file of the old one goes, unless another product shows it. */
export async function setPicture(
  { id, image_url: old }: Pick<PhotoProduct, 'id' | 'image_url'>,
  url: string | null,
): Promise<void> {
  await updateExpected('products', id, {}, { image_url: url })
  if (old !== url) void discardPicture(old)
}

export async function savePhoto(
  product: Pick<PhotoProduct, 'id' | 'image_url'>,
  photo: Blob,
): Promise<string> {
  const url = await uploadPicture(photo, product.id)
  await setPicture(product, url)
  return url
}

/** The words by which the painter knows the product. */
export const pictureRequest = ({ id, name, description, category }: PhotoProduct, tenantId: string) => ({
  productName: name,
  productId: id,
  productDescription: description || undefined,
  categoryName: category || undefined,
  tenant_id: tenantId,
})

export function foundProducts(products: readonly PhotoProduct[], search: string): PhotoProduct[] {
  const wanted = search.trim().toLowerCase()
  return products.filter(
    ({ name, sku }) => name.toLowerCase().includes(wanted) || sku.toLowerCase().includes(wanted),
  )
}
