/*
 * Lets someone at the till switch the offline catalogue setting and download the catalogue by
 * hand. A click asks for permission, then runs a forced refresh whose progress reports feed the
 * button's label. The last result is held by the module, not the component, so it survives closing
 * and reopening the settings.
 */
import { Check, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { type CatalogPhase, cacheOfflineCatalog } from '../catalogue/offlineCatalog'
import { forgetWarmedImages } from '../catalogue/useImageWarmUp'
import { type SettingControl, SettingSwitch } from './SettingControls'

interface Progress {
  phase: CatalogPhase
  done: number
  total: number
}

interface Cached {
  products: number
  images: number
}

/** Since the page was opened. */
let lastCached: Cached | null = null

interface OfflineCatalogueProps extends SettingControl {
  branchId?: string | null
  tenantId?: string | null
  mayChange: () => Promise<boolean>
}

export function OfflineCatalogue({ branchId, tenantId, mayChange, ...control }: OfflineCatalogueProps) {
  const [isRunning, setRunning] = useState(false)
  const [progress, setProgress] = useState<Progress | null>(null)

  async function download() {
    // The branch is tested first, so nobody is asked for permission in vain. The running state
    // begins only after the answer, and a refusal leaves the button as it was.
    if (!branchId || !(await mayChange())) return
    setRunning(true)
    setProgress(null)
    forgetWarmedImages(branchId)
    try {
      // Assigned only when the download succeeds; after a failure the label returns to the earlier
      // counts.
      lastCached = await cacheOfflineCatalog({
        branchId,
        tenantId,
        force: true,
        onProgress: (phase, done, total) => setProgress({ phase, done, total }),
      })
      notify.success(`Cached ${lastCached.products} products`, {
        description: `${counted(lastCached.images, 'image')} force-refreshed for offline`,
      })
    } catch (error) {
      notify.error(`Offline cache failed: ${failureText(error)}`)
    } finally {
      // Changing the module variable renders nothing by itself. This state change is what brings
      // the new counts onto the button.
      setRunning(false)
      setProgress(null)
    }
  }

  return (
    <div className="grid gap-3">
      <SettingSwitch {...control} name="offlineCatalog">
        Caches products in this browser so sales work without internet. <strong>No install required</strong>:
        the catalogue lies in the browser's own storage (IndexedDB). Receipts print and queued sales sync when
        the connection returns.
      </SettingSwitch>
      <Button variant="outline" className="w-full" disabled={isRunning || !branchId} onClick={download}>
        {isRunning && <LoaderCircle aria-hidden className="animate-spin" />}
        {!isRunning && lastCached && <Check aria-hidden />}
        {isRunning ? progressText(progress) : cachedText(lastCached)}
      </Button>
    </div>
  )
}

function progressText(progress: Progress | null): string {
  // Covers the time between the click and the first progress report.
  if (!progress) return 'Caching…'
  const what = progress.phase === 'images' ? 'images' : 'products'
  return `Caching ${what} ${progress.done}/${progress.total}…`
}

/**
 * Tests for a result, not for its size: a download that found 0 products still reads as cached.
 */
const cachedText = (cached: Cached | null) =>
  cached
    ? `Cached ${cached.products} products · ${cached.images} images — refresh anytime`
    : 'Cache catalog now'
