import { askForFullscreen } from '@/ui/touch/fullscreen'
import type { Till } from './till'

/**
 * The till counts as full screen also where the browser refuses: the layer that asks for it must not stand between
 * the cashier and the till for ever.
 */
export async function enterTillFullscreen(till: Till): Promise<void> {
  await askForFullscreen()
  till.change('screen', { isFullscreen: true })
}

export async function exitTillFullscreen(till: Till): Promise<void> {
  if (document.fullscreenElement) await document.exitFullscreen().catch(() => {})
  till.change('screen', { isFullscreen: false })
}
