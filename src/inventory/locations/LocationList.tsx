/*
 * Lists the stock locations of one branch and lets managers add or change them in a dialog. What
 * is being edited is kept in a single state of the list: null means closed, NEW_LOCATION a new
 * record, and a clicked row that record. The form saves through saveLocation and refreshes
 * stock_locations, so that the table shows the change.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { Place } from '@/core/place'
import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  kindLabel,
  locationSchema,
  STOCK_LOCATION_TYPES,
  type StockLocation,
  saveLocation,
  stockLocationsQuery,
} from './locations'

type Branch = Pick<Place, 'tenantId' | 'branchId'>

/**
 * The null id marks it as new and gives the form its title. The other values are what the form
 * starts with.
 */
const NEW_LOCATION = { id: null, kind: 'store_room', is_active: true }
type Edited = StockLocation | typeof NEW_LOCATION

const COLUMNS: DataColumn<StockLocation>[] = [
  { key: 'name', header: 'Name', searchable: true },
  { key: 'code', header: 'Code', width: 110, hideOnPhone: true, cell: ({ code }) => code ?? '—' },
  { key: 'kind', header: 'Type', value: ({ kind }) => kindLabel(kind), hideOnPhone: true },
  {
    key: 'use',
    header: 'Used for',
    // Both uses can hold at once: a location with both reads "Sales, GRV", one with only the
    // second "GRV", and one with neither a dash.
    value: ({ is_default_sales, is_default_grv }) =>
      [is_default_sales && 'Sales', is_default_grv && 'GRV'].filter(Boolean).join(', ') || '—',
  },
  {
    key: 'is_active',
    header: 'Active',
    width: 90,
    hideOnPhone: true,
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Off'}</State>,
  },
]

export function LocationList({ place }: { place: Branch }) {
  const { data, error, refetch } = useQuery(stockLocationsQuery(place.branchId))
  // Without this right the table is the same, but has no button to add and its rows don't open.
  const mayManage = isManagerRole(useAuth().userRole)
  const [edited, edit] = useState<Edited | null>(null)
  return (
    <>
      <DataTable
        label="Locations"
        named
        note="e.g. Store Room, Front Counter. Mark one as the default sales location and one as the default GRV location."
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        defaultSort={{ key: 'name', direction: 'asc' }}
        onRowClick={mayManage ? edit : undefined}
        empty={{ title: 'No locations yet.' }}
        actions={
          mayManage && (
            <Button size="sm" onClick={() => edit(NEW_LOCATION)}>
              <Plus />
              Add Location
            </Button>
          )
        }
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        {edited && <LocationForm key={edited.id} location={edited} place={place} />}
      </FormDialog>
    </>
  )
}

/**
 * The list gives this form the location's id as its key, so that another location gets a fresh
 * form and not what was typed for the one before.
 */
function LocationForm({ location, place }: { location: Edited; place: Branch }) {
  // A save can change more than its own row: making a second location the default for sales takes
  // that use from the first. So the whole list is refreshed.
  const { control, ...form } = useRecordForm({
    schema: locationSchema,
    record: location,
    save: saveLocation(place),
    success: 'Location saved',
    refresh: ['stock_locations'],
  })
  return (
    <RecordForm form={form} title={location.id ? 'Edit Location' : 'Add Location'}>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} placeholder="e.g. Store Room" />}
      </FormField>
      <FormField control={control} name="code" label="Code">
        {(field) => <Input {...field} placeholder="Optional short code" />}
      </FormField>
      <FormField control={control} name="kind" label="Type">
        {(field) => <Select {...field} value={field.value || 'other'} options={STOCK_LOCATION_TYPES} />}
      </FormField>
      <FormSwitch
        control={control}
        name="is_default_sales"
        label="Default Sales Location"
        hint="What tills sell is taken from here."
      />
      <FormSwitch
        control={control}
        name="is_default_grv"
        label="Default GRV Location"
        hint="What suppliers deliver lies here first."
      />
      <FormSwitch control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}
