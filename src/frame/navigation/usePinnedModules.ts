import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { type PinnedModule, pinsKey, readPinnedModules, withPinToggled, writeList } from './storedModules'

/** The pages that the signed-in user has pinned: one list for all branches, one for head office, and so on. */
export function usePinnedModules() {
  const key = pinsKey(useAuth().user?.id, usePortalContext().context.type)
  const [shown, setShown] = useState(() => ({ key, pins: readPinnedModules(key) }))
  let current = shown
  if (shown.key !== key) {
    current = { key, pins: readPinnedModules(key) }
    setShown(current)
  }

  function togglePin(module: PinnedModule) {
    const pins = withPinToggled(current.pins, module)
    writeList(key, pins)
    setShown({ key, pins })
  }

  const isPinned = (path: string) => current.pins.some((pin) => pin.path === path)
  return { pins: current.pins, togglePin, isPinned }
}
