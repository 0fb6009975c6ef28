import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Radio } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { DEVICE_TYPE_META, type SupportDeviceType, UNKNOWN_AGENT } from '@/core/support/remoteSupport'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { DeviceGroup } from './DeviceGroup'
import { MirrorSessionHistory } from './MirrorSessionHistory'
import { MirrorViewer } from './MirrorViewer'
import { findDevices, type OnlineDevice } from './onlineDevices'
import { ScreenViewCard } from './ScreenViewCard'
import { controlRight, openSession, type SupportAgent, type SupportSession } from './supportSessions'
import { useOnlineDevices } from './useOnlineDevices'
import { useScreenView } from './useScreenView'

const TYPES = Object.keys(DEVICE_TYPE_META) as SupportDeviceType[]

/** The device says last how a mirror has ended, and the history shows it. */
const DEVICE_REPORTS_MS = 1500

/** Where the operator sees the screens of shops, and helps on those that nobody stands at. */
export default function LiveSessionsPanel() {
  const client = useQueryClient()
  const { user } = useAuth()
  const agent: SupportAgent | null = user && {
    id: user.id,
    name: user.user_metadata.full_name || user.email || UNKNOWN_AGENT,
  }
  const { data: mayControl = false } = useQuery(controlRight(agent?.id))
  const { devices, isStale, error } = useOnlineDevices()
  const [search, setSearch] = useState('')
  const screen = useScreenView()
  const [mirrored, setMirrored] = useState<SupportSession | null>(null)
  const mirror = useSave(
    (device: OnlineDevice) => openSession(device, agent!, { remoteControl: mayControl }),
    {
      failure: 'Could not create mirror session',
      refresh: ['support_screen_sessions'],
      onSaved: setMirrored,
    },
  )

  function closeMirror(): void {
    setMirrored(null)
    setTimeout(() => client.invalidateQueries({ queryKey: ['support_screen_sessions'] }), DEVICE_REPORTS_MS)
  }

  const asAgent = (act: (by: SupportAgent) => unknown) => {
    if (agent) act(agent)
    else notify.error('Not signed in')
  }
  const found = findDevices(devices ?? [], search)
  return (
    <div className="grid content-start gap-4">
      <PageHeader
        title="Live Device Sessions"
        subtitle="Request a view-only screen share from any online POS, KDS, Kiosk, or Customer Display. The device will show a consent banner for 10 seconds before starting."
        state={isStale && <State needs="soon">No connection: this list may be old</State>}
      />
      {error !== undefined && <LoadError what="The online devices" error={error} />}
      {devices === undefined && error === undefined && <Skeleton className="h-32" />}
      {devices?.length === 0 && (
        <EmptyState
          icon={Radio}
          title="No devices currently online."
          description="POS, KDS, Kiosk, and Customer Display terminals appear here when active."
        />
      )}
      {devices !== undefined && devices.length > 0 && (
        <SearchField text={search} onType={setSearch} placeholder="Search store or device" />
      )}
      {search !== '' && found.length === 0 && <p>No device online fits “{search}”.</p>}
      {TYPES.map((type) => {
        const ofType = found.filter(({ deviceType }) => deviceType === type)
        return (
          ofType.length > 0 && (
            <DeviceGroup
              key={type}
              type={type}
              devices={ofType}
              mayControl={mayControl}
              isViewing={screen.view !== null && screen.view.phase !== 'failed'}
              onView={(device) => asAgent((by) => screen.request(device, by))}
              onMirror={(device) => asAgent(() => mirror.mutate(device))}
            />
          )
        )
      })}
      {screen.view && <ScreenViewCard view={screen.view} onEnd={screen.end} />}
      <MirrorViewer session={mirrored} onClose={closeMirror} />
      <MirrorSessionHistory />
    </div>
  )
}
