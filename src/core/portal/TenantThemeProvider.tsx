import { type ReactNode, useLayoutEffect } from 'react'
import { useAuth } from '../session/AuthProvider'
import { getDeviceTrust } from '../shell/deviceTrust'
import { usePortalContext } from './PortalProvider'
import {
  applyTenantTheme,
  clearTenantTheme,
  onTenantThemeChange,
  readTenantTheme,
  rememberedTheme,
  rememberTheme,
  type TenantTheme,
} from './tenantTheme'

/** Paints the application in the colours of the company in scope, and follows their changes. */
export function TenantThemeProvider({ children }: { children: ReactNode }) {
  const { tenantId } = usePortalContext().context
  // The scope outlives its user, and the backend tells strangers no colours.
  const mayAsk = Boolean(useAuth().user || getDeviceTrust()?.terminalId)

  // Before the page is drawn, or it would change its colours under the reader's eyes.
  useLayoutEffect(() => {
    if (!tenantId || !mayAsk) return
    let active = true
    let latest = 0
    const show = (found: TenantTheme | null) => {
      if (found) applyTenantTheme(found)
      else clearTenantTheme()
    }
    const load = async () => {
      const turn = ++latest
      try {
        const found = await readTenantTheme(tenantId)
        if (!active || turn !== latest) return
        show(found)
        rememberTheme(tenantId, found)
      } catch (error) {
        console.warn('[TenantTheme] The colours stay as they are:', error)
      }
    }
    show(rememberedTheme(tenantId))
    void load()
    const stop = onTenantThemeChange(tenantId, load)
    return () => {
      active = false
      stop()
      clearTenantTheme()
    }
  }, [tenantId, mayAsk])

  return children
}
