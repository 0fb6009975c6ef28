/*
 * Downloads the catalogue for offline use in two ways: as a plain cache, or as a price refresh
 * that also renews the product queries. Both share one download and report through a single toast
 * id, from loading to success or failure.
 */
import { queryClient } from '@/core/routes/queryClient'
import { counted } from '@/shared/counted'
import { cacheOfflineCatalog } from '@/terminal/catalogue/offlineCatalog'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till'

const reasonOf = (error: unknown) => (error as Error | null)?.message || 'unknown error'

function download(till: Till) {
  const { session } = till.read().place
  return cacheOfflineCatalog({ branchId: session?.branch_id, tenantId: session?.customer_id })
}

export async function cacheCatalogForOffline(till: Till): Promise<void> {
  const id = notify.loading('Downloading offline cache…')
  try {
    const { products, images, receiptTemplates: templates } = await download(till)
    notify.success(`Cached ${products} products + ${images} images for 7-day offline trading`, {
      id,
      description: templates ? `+ ${counted(templates, 'receipt template')}` : undefined,
    })
  } catch (error) {
    notify.error(`Cache failed: ${reasonOf(error)}`, { id })
  }
}

export async function syncPricesNow(till: Till): Promise<void> {
  const id = notify.loading('Syncing latest prices…')
  // Ends before the download, passing the loading toast's id on to the error. Being online here
  // only means that a network is attached, so the download can still fail below.
  if (!navigator.onLine) {
    notify.error('Offline — connect to the internet to fetch latest prices', { id })
    return
  }
  try {
    const { products } = await download(till)
    // Matches every query whose key begins with pos-products. A failed download skips it and
    // leaves those queries as they were.
    await queryClient.invalidateQueries({ queryKey: ['pos-products'] })
    notify.success(`Prices refreshed — ${products} products updated`, { id })
  } catch (error) {
    notify.error(`Price sync failed: ${reasonOf(error)}`, { id })
  }
}
