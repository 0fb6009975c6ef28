import { useEffect, useSyncExternalStore } from 'react'
import { ownLine } from '@/core/support/ownLine'
import { screenRequestChannel } from '@/core/support/remoteSupport'
import { SupportMirrorHost } from './SupportMirrorHost'
import { SupportScreenShareHost } from './SupportScreenShareHost'
import { useSupportDevice } from './supportDevice'
import { endLeftOver } from './supportSession'

/** What support may see of this screen, and what it says of that to those who stand before it. */
export default function SupportHosts() {
  const line = useSyncExternalStore(ownLine.subscribe, ownLine.current)
  const device = useSupportDevice()
  useEffect(() => {
    if (line) void endLeftOver(line)
  }, [line])
  // The page may have changed, and the line be that of the one before.
  if (!line || !device || line.screenRequests !== screenRequestChannel(device.deviceKey)) return null
  const isAlone = device.deviceType === 'kiosk' || device.deviceType === 'customer_display'
  return (
    <div
      // Above messages too. Readers hear it also while a dialog hides the rest of the page from them.
      aria-live="polite"
      className="pointer-events-none fixed inset-x-0 top-1 z-2147483647 flex flex-col items-center gap-2 px-2"
    >
      <SupportScreenShareHost line={line} device={device} />
      {isAlone && <SupportMirrorHost line={line} device={device} />}
    </div>
  )
}
