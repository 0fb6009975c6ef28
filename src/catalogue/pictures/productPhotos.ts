import { backendClient } from '@/core/backendClient'
import { updateExpected } from '@/core/writes'
import { type ProductListRow, readProductList } from '../products/products'
import { discardPicture, uploadPicture } from './productPictures'

export type PhotoProduct = Pick<
  ProductListRow,
  'id' | 'name' | 'sku' | 'image_url' | 'description' | 'category'
>

export const PHOTOS = 'products-photos'

/** All products of the company, whatever the branch: a picture belongs to the product. */
export async function readPhotoProducts(tenantId: string): Promise<PhotoProduct[]> {
  // Operators, who may work for no company, see those of all.
  const products = await readProductList({ tenantId: tenantId || undefined })
  return products.sort((one, other) => one.name.localeCompare(other.name))
}

/** Shows a picture on a product, or none. The file of the last one goes, unless another product shows it. */
export async function setPicture(productId: string, url: string | null): Promise<void> {
  // Somebody else may have changed it since the page read it.
  const { data: before } = await backendClient
    .from('products')
    .select('image_url')
    .eq('id', productId)
    .maybeSingle()
    .throwOnError()
  await updateExpected('products', productId, {}, { image_url: url })
  if (before?.image_url !== url) void discardPicture(before?.image_url)
}

export async function savePhoto(productId: string, photo: Blob): Promise<string> {
  const url = await uploadPicture(photo, productId)
  try {
    await setPicture(productId, url)
    return url
  } catch (error) {
    void discardPicture(url)
    throw error
  }
}

/** The words by which the painter knows the product. */
export const pictureRequest = ({ id, name, description, category }: PhotoProduct, tenantId: string) => ({
  productName: name,
  productId: id,
  productDescription: description || undefined,
  categoryName: category || undefined,
  tenant_id: tenantId || undefined,
})

export function foundProducts(products: readonly PhotoProduct[], search: string): PhotoProduct[] {
  const wanted = search.trim().toLowerCase()
  return products.filter(
    ({ name, sku }) => name.toLowerCase().includes(wanted) || sku.toLowerCase().includes(wanted),
  )
}
