import { useSyncExternalStore } from 'react'
import type { TerminalSettings } from '@/terminal/settings/terminalSettings'
import { resolveDisplayProfile } from './gridLayout'

function onResize(listener: () => void): () => void {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

/** The shape of the screen, as this device's settings say or as the window is. */
export const useDisplayProfile = (settings: TerminalSettings) =>
  useSyncExternalStore(onResize, () =>
    resolveDisplayProfile(settings, { width: window.innerWidth, height: window.innerHeight }),
  )
