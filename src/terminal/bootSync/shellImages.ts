import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { getShellBridge } from '@/core/shell/bridge'
import { readExtras } from '@/device/storedExtras'
import { prewarmReceiptLogo } from '@/printing/escpos/scaledLogo'
import type { ReceiptTemplate } from '@/printing/receiptTemplate'
import { readStoredCatalogue } from '../catalogue/storedCatalogue'

/** In dots, of narrow and of wide paper. */
const LOGO_WIDTHS = [384, 576]

const IMAGE_SIZES = [128, 256, 384, 576]
/** The shell fetches each in every size, and the line that it takes is the one on which cards are paid. */
const MOST_IMAGES = 1500

interface Pictured {
  image_url?: string | null
}

const remote = (urls: readonly (string | null | undefined)[]) => [
  ...new Set(urls.filter((url): url is string => /^https?:/i.test(url ?? ''))),
]

/** Makes the logos ready to print, and gives their addresses. */
export async function prewarmReceiptLogos(): Promise<string[]> {
  const templates = await offlineStorage.getAll<ReceiptTemplate>(STORES.RECEIPT_TEMPLATES)
  const logos = remote(templates.map(({ logo_url }) => logo_url))
  for (const logo of logos) for (const width of LOGO_WIDTHS) prewarmReceiptLogo(logo, width)
  return logos
}

export interface ShellImages {
  cached: number
  failed: number
}

/** Has the Windows shell keep the pictures of what the device sells. Null for a shell that keeps none. */
export async function cacheImagesInShell(
  branchId: string,
  logos: readonly string[],
  onStart: (total: number) => void,
): Promise<ShellImages | null> {
  const bridge = getShellBridge()
  if (!bridge?.cacheImages) return null
  const products = (await readStoredCatalogue(branchId)).map(({ product }) => product.image_url)
  const departments = (await readExtras<Pictured>('department_groups')).map(({ image_url }) => image_url)
  const urls = remote([...products, ...departments, ...logos]).slice(0, MOST_IMAGES)
  if (urls.length === 0) return null
  onStart(urls.length)
  const reply = await bridge.cacheImages(urls, IMAGE_SIZES, false)
  return { cached: reply?.cached ?? 0, failed: reply?.failed ?? 0 }
}
