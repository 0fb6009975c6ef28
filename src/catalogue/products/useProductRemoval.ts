import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import {
  deleteProduct,
  PRODUCT_QUERIES,
  type Product,
  ProductInUseError,
  removeFromBranch,
  setProductActive,
} from './products'

type Named = Pick<Product, 'id' | 'name'>

/** Deletes a product; in a branch it goes from what the branch offers alone. */
export function useProductRemoval(branchId: string | undefined): (product: Named) => Promise<void> {
  const deactivation = useSave(({ id }: Named) => setProductActive(id, false), {
    success: (_, { name }) => `${name} is no longer sold`,
    failure: 'Failed to update',
    refresh: PRODUCT_QUERIES,
  })
  const removal = useSave(
    (product: Named) => (branchId ? removeFromBranch(product.id, branchId) : deleteProduct(product)),
    {
      success: branchId ? 'Product removed from this branch' : 'Product deleted successfully',
      failure: 'Failed to delete product',
      refresh: PRODUCT_QUERIES,
      onFailed: (error) => error instanceof ProductInUseError,
    },
  )

  async function deactivate(product: Named) {
    const isAgreed = await confirm({
      title: `Deactivate "${product.name}"?`,
      consequence:
        'It has been sold, or there is stock of it, so it can’t be deleted. Deactivated, it stays on record and no till sells it.',
      action: 'Deactivate',
    })
    if (isAgreed) deactivation.mutate(product)
  }

  return async (product) => {
    const isAgreed = await confirm({
      title: 'Delete Product',
      consequence: branchId
        ? `Are you sure you want to delete "${product.name}"? This branch stops selling it; other branches keep it.`
        : `Are you sure you want to delete "${product.name}"? This action cannot be undone.`,
      action: 'Delete',
      destructive: true,
    })
    if (!isAgreed) return
    removal.mutate(product, {
      onError: (error) => {
        if (error instanceof ProductInUseError) void deactivate(product)
      },
    })
  }
}
