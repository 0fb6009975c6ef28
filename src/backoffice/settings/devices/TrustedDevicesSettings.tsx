import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { readTrustedDevices, revokeTrustedDevice, type TrustedDevice } from './trustedDevices'

const TABLE = 'terminal_trusted_devices'

/** Enough of an id to tell one from the next. */
const shortened = (id: string | null) => id?.slice(0, 8)

const COLUMNS: DataColumn<TrustedDevice>[] = [
  {
    key: 'terminal',
    header: 'Terminal',
    width: 130,
    searchable: true,
    value: ({ terminals, terminal_id }) => terminals?.terminal_code ?? shortened(terminal_id) ?? '—',
  },
  {
    key: 'branch',
    header: 'Branch',
    searchable: true,
    hideOnPhone: true,
    value: ({ branches }) => branches.name,
  },
  {
    key: 'device',
    header: 'Device',
    searchable: true,
    hideOnPhone: 'entirely',
    value: ({ label, device_id }) => `${label ?? 'POS device'} ${shortened(device_id)}…`,
  },
  {
    key: 'last_seen_at',
    header: 'Last seen',
    width: 200,
    hideOnPhone: true,
    cell: ({ last_seen_at }) => formatDistanceToNow(last_seen_at, { addSuffix: true }),
  },
  {
    key: 'ip_last',
    header: 'IP',
    width: 140,
    hideOnPhone: 'entirely',
    cell: ({ ip_last }) => ip_last ?? '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    value: ({ revoked_at }) => (revoked_at ? 'Revoked' : 'Trusted'),
  },
]

export default function TrustedDevicesSettings() {
  const { tenantId } = usePortalContext().context
  const userId = useAuth().user?.id
  const devices = useQuery({
    queryKey: [TABLE, tenantId],
    queryFn: () => readTrustedDevices(tenantId!),
    enabled: Boolean(tenantId),
  })
  const revoking = useSave((id: string) => revokeTrustedDevice(id, userId!), {
    success: 'Device revoked — it can no longer skip the email sign-in.',
    refresh: [TABLE],
  })

  async function revoke({ id }: TrustedDevice) {
    const isAgreed = await confirm({
      title: 'Revoke this device?',
      consequence:
        'The device will be forced to re-authenticate with a full manager sign-in before it can re-open the terminal. This does not affect terminal username/password — only this physical device\'s "trusted" status.',
      action: 'Revoke device',
      destructive: true,
    })
    if (isAgreed) revoking.mutate(id)
  }

  return (
    <DataTable
      title="Trusted POS Devices"
      subtitle="Physical devices that have been blessed for terminal access. Revoke any device that is lost, stolen, or no longer in service."
      rows={devices.data}
      error={devices.error}
      onRetry={devices.refetch}
      columns={COLUMNS}
      rowMenu={(device) => [
        !device.revoked_at && {
          label: 'Revoke',
          destructive: true,
          disabled: revoking.isPending,
          onSelect: () => revoke(device),
        },
      ]}
      empty={{
        title: 'No trusted devices registered yet.',
        description: 'A till appears here once a manager has signed in on it.',
      }}
      actions={
        <Button variant="outline" disabled={devices.isFetching} onClick={() => devices.refetch()}>
          Refresh
        </Button>
      }
    />
  )
}
