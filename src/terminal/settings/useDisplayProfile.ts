import { useSyncExternalStore } from 'react'
import type { TerminalSettings } from './terminalSettings'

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
