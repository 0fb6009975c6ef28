import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { PartialPlace } from '@/core/place'
import { type PullCounts, pullSalesDelta } from '@/device/history/pullSalesHistory'
import { saveTerminalSettings } from '@/device/settings/terminalSettings'
import { syncOfflineWaiterRoster } from '@/device/staff/syncRoster'
import { getTerminalAuth } from '@/device/terminalAuth'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { isKiosk } from '@/device/terminalSession'
import { warmUsersCache } from '@/frame/permissions/warmUsersCache'
import { refreshBranchPrinters } from '@/printing/kitchen/terminalProxyPrinters'
import type { ReceiptTemplate } from '@/printing/receiptTemplate'
import { withTimeout } from '@/shared/withTimeout'
import { cacheCatalogueImages } from './catalogueImages'
import { fetchCatalogue } from './fetchCatalogue'
import { cacheOfflineExtras, EXTRAS_COUNT } from './offlineExtras'
import { readDepartments } from './readDepartments'
import {
  CATALOGUE_CACHED,
  type CatalogueCached,
  distrustCatalogue,
  mergeCatalogue,
  storeCatalogue,
} from './storedCatalogue'

/** Longer than pictures are waited for, which have a limit of their own. */
const PART_LIMIT_MS = 150_000

export type CatalogPhase = 'products' | 'images' | 'extras' | 'history'

type ReportProgress = (phase: CatalogPhase, done: number, total: number, label?: string) => void

export interface CatalogRequest extends PartialPlace {
  onProgress?: ReportProgress
  /** Fetches anew what the device has, pictures too. */
  force?: boolean
}

export interface CatalogResult {
  products: number
  receiptTemplates: number
  images: number
  users: number
  extras: number
  /** The tables that could not be read; the device keeps what it had of them. */
  extrasErrors: string[]
  history: PullCounts
}

interface Download {
  result: Promise<CatalogResult>
  listeners: Set<ReportProgress>
}

const running = new Map<string, Download>()

/**
 * Brings all that a terminal needs to sell without a line onto the device. Throws when there is no catalogue to be
 * had, and the old one then stands. Whatever else fails is logged and keeps its old copy too. A till that starts has
 * several reasons to ask for it: who asks while the same download runs gets that one.
 */
export function cacheOfflineCatalog({ onProgress, ...request }: CatalogRequest): Promise<CatalogResult> {
  const key = JSON.stringify([request.branchId, request.tenantId, Boolean(request.force)])
  let download = running.get(key)
  if (!download) {
    const listeners = new Set<ReportProgress>()
    const report: ReportProgress = (...progress) => {
      for (const listener of listeners) listener(...progress)
    }
    const result = downloadCatalog({ ...request, onProgress: report }).finally(() => running.delete(key))
    download = { result, listeners }
    running.set(key, download)
  }
  if (onProgress) download.listeners.add(onProgress)
  return download.result
}

async function downloadCatalog(request: CatalogRequest): Promise<CatalogResult> {
  const { branchId, tenantId, onProgress, force = false } = request
  if (!branchId) throw new Error('No branch on this terminal')
  const started = 'Complete Sync started — downloading offline catalog'
  logTerminalActivity('sync', started, { branchId, tenantId, force })

  if (force) distrustCatalogue()
  const { rows, departments, version } = await fetchCatalogue(branchId, tenantId)
  await storeCatalogue(branchId, await mergeCatalogue(branchId, rows), version)
  const products = rows.length
  logTerminalActivity('sync', 'Offline product catalog cached', { products }, 'success')
  onProgress?.('products', products, products)

  const { templates, users } = isKiosk()
    ? { templates: [], users: 0 }
    : await cacheWorkplace(branchId, tenantId)

  const categories =
    departments ?? (await attempt('departments', [], () => readDepartments(branchId, tenantId)))
  const images = await attempt('pictures', 0, () =>
    cacheCatalogueImages({
      products: rows.map(({ product }) => product.image_url),
      categories: categories.map(({ image_url }) => image_url),
      logos: templates.map(({ logo_url }) => logo_url),
      force,
      onProgress: (done, total) => onProgress?.('images', done, total),
    }),
  )
  const counts = { products, images, templates: templates.length, users }
  logTerminalActivity('sync', 'Complete Sync catalog stage finished', counts, 'success')

  let finished = 0
  onProgress?.('extras', finished, EXTRAS_COUNT)
  const extras = isKiosk()
    ? { total: 0, errors: [] }
    : await cacheOfflineExtras({
        branchId,
        tenantId,
        onProgress: (entity, phase) => {
          if (phase !== 'start') onProgress?.('extras', ++finished, EXTRAS_COUNT, entity)
        },
      })

  onProgress?.('history', 0, 1)
  const history = await pullSalesDelta(branchId)
  onProgress?.('history', 1, 1)

  await attempt('settings', undefined, async () => void saveTerminalSettings({ offlineCatalog: true }))
  const detail: CatalogueCached = { branchId, products, images, users, extras: extras.total }
  window.dispatchEvent(new CustomEvent(CATALOGUE_CACHED, { detail }))
  return {
    products,
    receiptTemplates: templates.length,
    images,
    users,
    extras: extras.total,
    extrasErrors: extras.errors,
    history,
  }
}

/** What staff work with beside the goods. */
async function cacheWorkplace(branchId: string, tenantId?: string | null) {
  const templates = await attempt('receipt templates', [], () => cacheReceiptTemplates(branchId, tenantId))
  const staff = await attempt('staff', 0, () => syncOfflineWaiterRoster(branchId, tenantId))
  await attempt('printers', undefined, () => refreshBranchPrinters(branchId))
  // What people may do in the back office is theirs to read. Of a terminal's people its roster knows enough.
  const users = getTerminalAuth({ branchId })
    ? staff
    : await attempt('users', 0, () => warmUsersCache({ tenantId, branchId }))
  return { templates, users }
}

/** One part of the download that the others don't need. */
async function attempt<Result>(
  what: string,
  otherwise: Result,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    return await withTimeout(work(), PART_LIMIT_MS, what)
  } catch (error) {
    logTerminalActivity('sync', `Offline copy not refreshed: ${what}`, error, 'warn')
    return otherwise
  }
}

async function cacheReceiptTemplates(branchId: string, tenantId?: string | null): Promise<ReceiptTemplate[]> {
  if (!tenantId) return []
  const templates = await selectWithProxyFallback('receipt_templates', branchId, () =>
    backendClient.from('receipt_templates').select('*').eq('customer_id', tenantId),
  )
  await offlineStorage.replaceByIndex(STORES.RECEIPT_TEMPLATES, 'customer_id', tenantId, templates)
  return templates
}
