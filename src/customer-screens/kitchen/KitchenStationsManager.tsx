/*
 * Lists a branch's stations and lets a manager add, edit and delete them, renew their tokens and
 * copy their links. One query supplies the table and also the edit dialog, which looks its station
 * up in the loaded rows instead of reading it again. Renewing and deleting are saves that name the
 * data to refresh afterwards, so the table shows the new state without being changed by hand. The
 * panel for bulk links appears once the tenant is known.
 */
import { useQuery } from '@tanstack/react-query'
import { ClipboardList, Copy, Lightbulb, Plus } from 'lucide-react'
import { deleteRow } from '@/core/writes'
import { copyText } from '@/shared/files'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { KdsBulkLinkPanel } from './KdsBulkLinkPanel'
import { StationForm } from './StationForm'
import { readStations, regenerateKdsToken, type Station, stationLink } from './stations'
import { KITCHEN_STATION_TYPES } from './stationTypes'

interface KitchenStationsManagerProps {
  branchId: string
  /**
   * Null leaves out the bulk panel, which needs a tenant to find departments and products; the
   * rest works without it.
   */
  tenantId: string | null
}

/**
 * No expiry means the token doesn't run out. The very moment of expiry already counts as expired.
 * The answer is worked out while rendering, so a token that runs out meanwhile keeps its date in
 * the table until the next render.
 */
const isExpired = ({ kds_token_expires_at: expiry }: Station) =>
  expiry !== null && Date.parse(expiry) <= Date.now()

/**
 * If the clipboard can't be written, the message shows the link itself, so that it can still be
 * copied by hand.
 */
async function copyLink(station: Station, title: string, description: string) {
  if (await copyText(stationLink(station))) notify.success(title, { description })
  else notify.error('Failed to copy to clipboard', { description: stationLink(station) })
}

/**
 * Kept outside the component: the cells depend on nothing but their row, and the array stays the
 * same between renders.
 */
const COLUMNS: DataColumn<Station>[] = [
  { key: 'name', header: 'Name' },
  {
    key: 'station_type',
    header: 'Type',
    width: 130,
    hideOnPhone: true,
    // A type that isn't in the list is shown as it is stored, rather than as an empty cell.
    cell: ({ station_type }) =>
      KITCHEN_STATION_TYPES.find(({ value }) => value === station_type)?.label ?? station_type,
  },
  {
    key: 'kds_access_token',
    header: 'KDS Access Link',
    sortable: false,
    csv: false,
    // A station without a token has no link to open, so the cell points to the step that comes
    // first.
    cell: (station) =>
      station.kds_access_token ? (
        <span className="flex min-w-0 items-center gap-2">
          <span className="truncate text-muted-foreground">{stationLink(station)}</span>
          <Button
            size="sm"
            variant="outline"
            aria-label={`Copy the link of ${station.name}`}
            onClick={(event) => {
              // A click on the row opens the station for editing. Without this line the click on
              // the button would reach the row as well, and copying would open the dialog.
              event.stopPropagation()
              void copyLink(station, 'Copied!', 'KDS link copied to clipboard')
            }}
          >
            <Copy aria-hidden />
          </Button>
        </span>
      ) : (
        'Generate token first →'
      ),
  },
  {
    key: 'kds_token_expires_at',
    header: 'Token Expiry',
    width: 180,
    hideOnPhone: true,
    // The missing date has to be handled first, since `dateTime` below needs a real one. An
    // expired token shows the word in place of its date.
    cell: (station) => {
      if (!station.kds_token_expires_at) return 'No expiry'
      return isExpired(station) ? <State needs="soon">Expired</State> : dateTime(station.kds_token_expires_at)
    },
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 100,
    hideOnPhone: true,
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
  },
]

/**
 * The list above and the station choice in the bulk panel both have keys that begin with this
 * word.
 */
const REFRESHED = ['kitchen_stations']

/** Where a branch's manager divides the kitchen into stations and gives each screen its link. */
export function KitchenStationsManager({ branchId, tenantId }: KitchenStationsManagerProps) {
  const { open, openNew } = useOpenRecord()
  // The word "managed" keeps this entry apart from the dialog's key, which has the branch directly
  // after the table's name.
  const { data, error, refetch } = useQuery({
    queryKey: ['kitchen_stations', 'managed', branchId],
    queryFn: () => readStations(branchId),
  })
  // The new expiry comes from the server's answer, not from the row, which still holds the old one
  // at this point. The message asks for a new copy of the link because the link is built from the
  // station's token, and the tablet still has the earlier one.
  const renewal = useSave(({ id }: Station) => regenerateKdsToken(id), {
    refresh: REFRESHED,
    success: ({ expiresAt }) => ({
      title: 'Token regenerated',
      description: `New KDS token valid until ${dateTime(expiresAt)}. Copy the KDS link to update your tablet.`,
    }),
    failure: 'Error',
  })
  // Products are refreshed too, because they refer to their station and lose it with the deletion.
  const deletion = useSave(({ id }: Station) => deleteRow('kitchen_stations', id), {
    refresh: [...REFRESHED, 'products'],
    success: { title: 'Station deleted', description: 'Kitchen station has been deleted successfully' },
    failure: 'Error',
  })

  // Nothing is deleted until the question is answered with yes; closing it any other way leaves
  // the station as it was.
  async function remove(station: Station) {
    const isAgreed = await confirm({
      title: `Delete "${station.name}"?`,
      consequence: 'Its products then belong to no station, and its screens stop.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(station)
  }

  return (
    <div className="grid gap-4">
      <SetupGuide />
      {tenantId && <KdsBulkLinkPanel branchId={branchId} tenantId={tenantId} />}
      <Section
        title="KDS Stations"
        action={
          <Button size="sm" onClick={openNew}>
            <Plus /> Add Station
          </Button>
        }
      >
        <DataTable
          label="KDS Stations"
          rows={data}
          error={error}
          onRetry={refetch}
          columns={COLUMNS}
          onRowClick={({ id }) => open(id)}
          rowMenu={(station) => [
            { label: 'Regenerate KDS Token (48h)', onSelect: () => renewal.mutate(station) },
            {
              label: 'Copy KDS Link',
              onSelect: () => copyLink(station, 'KDS Link copied', stationLink(station)),
            },
            { label: 'Edit', onSelect: () => open(station.id) },
            { label: 'Delete', onSelect: () => remove(station), destructive: true },
          ]}
          empty={{ title: 'No kitchen stations configured' }}
        />
      </Section>
      <RecordDialog
        name="station"
        queryKey={['kitchen_stations', branchId]}
        read={async (id) => data?.find((station) => station.id === id) ?? null}
      >
        {(station) => <StationForm branchId={branchId} station={station} />}
      </RecordDialog>
    </div>
  )
}

/**
 * Plain text with figures typed in by hand: the 48 hours, the 5 seconds and the 10 minutes are not
 * read from the code that applies them. Whoever changes one of those has to change it here as
 * well, and the 48 hours also in the row menu's label.
 */
function SetupGuide() {
  return (
    <Section title="KDS Setup Guide" icon={ClipboardList}>
      <ol className="grid list-inside list-decimal gap-1">
        <li>
          <strong>Create a KDS station</strong> below (e.g. "Hot Kitchen", "Bar", "Grill").
        </li>
        <li>
          <strong>Assign products</strong> to this station — edit each product and set its "Kitchen Station"
          field.
        </li>
        <li>
          <strong>Generate a KDS token</strong> from the station's menu — tokens are valid for 48 hours, and
          longer while a screen uses them.
        </li>
        <li>
          <strong>Copy the KDS link</strong> and open it on your kitchen tablet/screen.
        </li>
        <li>
          Orders with products assigned to this station will appear automatically.{' '}
          <strong>Unassigned products appear on all stations.</strong>
        </li>
      </ol>
      <p className="mt-2 text-muted-foreground">
        <Lightbulb aria-hidden className="mr-1 inline size-4 align-[-0.2em]" />
        The KDS refreshes every 5 seconds and uses live updates. Stale orders (&gt;10 min) trigger a visual
        warning.
      </p>
    </Section>
  )
}
