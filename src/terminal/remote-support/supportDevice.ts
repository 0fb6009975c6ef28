/*
 * Works out from the address, and for tills and kiosks from the stored terminal session, which
 * device support would see. Kitchen screens and tills are settled first, and everything else goes
 * on to the mirrored screens, so asking `mirrorDeviceForPath` directly gives null for a till. The
 * device key must stay the same for the same screen, since it tells one from another.
 */
import { useMemo } from 'react'
import { useLocation } from 'react-router'
import type { SupportDevice } from '@/core/support/remoteSupport'
import { readTerminalSession } from '@/device/terminalSession'

const SHORT_ID = 8

/** The screen that a page is. Null on pages that support doesn't see. */
export function supportDeviceFor(path: string, search: string): SupportDevice | null {
  if (path.startsWith('/kds/')) {
    // `/kds/b1/station-123` splits into an empty text, `kds`, `b1` and `station-123`, hence the
    // two skipped places.
    const [, , branchId, stationId] = path.split('/')
    if (!branchId || !stationId) return null
    const label = `KDS · ${stationId.slice(0, SHORT_ID)}`
    return { deviceKey: `kds:${branchId}:${stationId}`, deviceType: 'kds', label, tenantId: null, branchId }
  }
  if (path.startsWith('/pos')) return terminalDevice('pos', 'POS')
  return mirrorDeviceForPath(path, search)
}

/** Only screens that stand by themselves are mirrored. */
export function mirrorDeviceForPath(path: string, search = window.location.search): SupportDevice | null {
  if (path.startsWith('/kiosk')) return terminalDevice('kiosk', 'Kiosk')
  if (!path.startsWith('/customer-display')) return null
  // ` ab12 ` and `AB12` must lead to one key, and a code of blanks counts as none.
  const code = new URLSearchParams(search).get('pair')?.trim().toUpperCase()
  if (!code) return null
  return {
    deviceKey: `display:${code}`,
    deviceType: 'customer_display',
    label: `Customer Display · ${code}`,
    tenantId: null,
    branchId: null,
  }
}

function terminalDevice(deviceType: 'pos' | 'kiosk', name: string): SupportDevice | null {
  const session = readTerminalSession()
  if (!session) return null
  const { terminal_id: id, terminal_code: code, customer_id: tenantId, branch_id: branchId } = session
  return {
    deviceKey: `${deviceType}:${id}`,
    deviceType,
    label: `${name} · ${code || id.slice(0, SHORT_ID)}`,
    tenantId: tenantId ?? null,
    branchId: branchId ?? null,
  }
}

/** The same object for as long as it is the same screen. */
export function useSupportDevice(): SupportDevice | null {
  const { pathname, search } = useLocation()
  // A new object is built at each render. Its text compares by value, so the memo holds until a
  // field really changes; null survives the round trip as well.
  const device = JSON.stringify(supportDeviceFor(pathname, search))
  return useMemo(() => JSON.parse(device), [device])
}
