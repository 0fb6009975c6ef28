import { useSyncExternalStore } from 'react'
import type { TerminalSettings } from '@/device/settings/terminalSettings'

/** Monitors of 4:3 and 5:4 lie below it, 16:10 and 16:9 above. */
const WIDE_FROM = 1.5

function resolveDisplayProfile(
  { displayProfile }: Pick<TerminalSettings, 'displayProfile'>,
  { width, height }: { width: number; height: number },
): 'square' | 'wide' {
  if (displayProfile !== 'auto') return displayProfile
  return width / height < WIDE_FROM ? 'square' : 'wide'
}

function onResize(listener: () => void): () => void {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

/** The shape of the screen, as this device's settings say or as the window is. */
export const useDisplayProfile = (settings: TerminalSettings) =>
  useSyncExternalStore(onResize, () =>
    resolveDisplayProfile(settings, { width: window.innerWidth, height: window.innerHeight }),
  )

/** Upright and sideways. */
const HANDHELD = { width: 640, height: 480 }
/** A wide screen without room for as many tiles as others have. */
const SMALL_BELOW = 1024

export type ScreenShape = 'square' | 'wide' | 'small' | 'handheld'

/** The same for whoever lays tiles out on it. */
export const useScreenShape = (settings: TerminalSettings): ScreenShape =>
  useSyncExternalStore(onResize, () => {
    const [width, height] = [window.innerWidth, window.innerHeight]
    if (width < HANDHELD.width || height < HANDHELD.height) return 'handheld'
    const profile = resolveDisplayProfile(settings, { width, height })
    return profile === 'wide' && width < SMALL_BELOW ? 'small' : profile
  })
