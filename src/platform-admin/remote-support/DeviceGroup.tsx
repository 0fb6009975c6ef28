import { Eye, MousePointer2 } from 'lucide-react'
import { useState } from 'react'
import { DEVICE_TYPE_META, type SupportDeviceType } from '@/core/support/remoteSupport'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Card } from '@/ui/page/Card'
import type { OnlineDevice } from './onlineDevices'

/** Nobody looks through thousands of tills: whoever seeks one types its name. */
const FIRST_SHOWN = 12
const MORE = 60

interface DeviceGroupProps {
  type: SupportDeviceType
  devices: readonly OnlineDevice[]
  mayControl: boolean
  isViewing: boolean
  onView: (device: OnlineDevice) => void
  onMirror: (device: OnlineDevice) => void
}

export const isUnattended = (type: SupportDeviceType) => type === 'kiosk' || type === 'customer_display'

export function DeviceGroup({ type, devices, mayControl, isViewing, onView, onMirror }: DeviceGroupProps) {
  const [shown, setShown] = useState(FIRST_SHOWN)
  const { label, icon: Icon } = DEVICE_TYPE_META[type]
  const hidden = devices.length - shown
  return (
    <section>
      <h2 className="mb-2 flex items-center gap-1.5 font-semibold text-muted-foreground text-xs uppercase">
        <Icon aria-hidden className="size-4" />
        {label} ({count(devices.length)})
      </h2>
      <ul className="grid gap-3 sm:grid-cols-2 xl:grid-cols-3">
        {devices.slice(0, shown).map((device) => (
          <li key={device.id}>
            <Card className="flex h-full flex-col gap-3 p-3">
              <div className="min-w-0 grow">
                <p className="truncate font-medium">{device.label}</p>
                <p className="truncate">
                  {device.company} · {device.branch}
                </p>
                <p className="truncate font-mono text-muted-foreground text-xs" title={device.deviceKey}>
                  {device.deviceKey}
                </p>
              </div>
              <div className="flex flex-wrap gap-2">
                <Button
                  size="sm"
                  variant="outline"
                  instantTouch={false}
                  title="WebRTC screen share with consent banner"
                  aria-label={`View ${device.label}, ${device.branch}`}
                  disabled={isViewing}
                  onClick={() => onView(device)}
                >
                  <Eye /> View
                </Button>
                {isUnattended(type) && (
                  <Button
                    size="sm"
                    variant="outline"
                    instantTouch={false}
                    title={mayControl ? 'Passive mirror + remote control' : 'Passive mirror (view only)'}
                    onClick={() => onMirror(device)}
                  >
                    <MousePointer2 /> {mayControl ? 'Mirror + Control' : 'Mirror'}
                  </Button>
                )}
              </div>
            </Card>
          </li>
        ))}
      </ul>
      {hidden > 0 && (
        <Button variant="ghost" size="sm" className="mt-2" onClick={() => setShown(shown + MORE)}>
          Show {count(Math.min(hidden, MORE))} more of {count(devices.length)}
        </Button>
      )}
    </section>
  )
}
