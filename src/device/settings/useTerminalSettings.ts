/*
 * Gives a component the device's settings: readTerminalSettings supplies the first value, then the
 * detail of a SETTINGS_CHANGED event, which saveTerminalSettings sends, replaces it whole without
 * reading storage again.
 */
import { useEffect, useState } from 'react'
import { readTerminalSettings, SETTINGS_CHANGED, type TerminalSettings } from './terminalSettings'

/** This device's settings, followed while the till is open. */
export function useTerminalSettings(): TerminalSettings {
  const [settings, setSettings] = useState(readTerminalSettings)
  useEffect(() => {
    const follow = (event: Event) => setSettings((event as CustomEvent<TerminalSettings>).detail)
    window.addEventListener(SETTINGS_CHANGED, follow)
    return () => window.removeEventListener(SETTINGS_CHANGED, follow)
  }, [])
  return settings
}
