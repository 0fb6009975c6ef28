/*
 * Shows what one location of a branch holds, product by product, with the levels set for it.
 * LocationStock loads the locations and keeps which one is chosen; Held shows that location's
 * table, with the choice in its toolbar. The table gets its rows through a source made for the
 * location. Managers see the levels as fields that save one by one, others as plain figures.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useMemo, useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { SavedFigure } from '@/inventory/lines/SavedFigure'
import { count, figure } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import {
  type HeldStock,
  heldProductsQuery,
  LEVELS,
  locationStockOf,
  setLevel,
  stockLocationsQuery,
} from './locations'

type Level = keyof typeof LEVELS

export function LocationStock({ branchId }: { branchId: string }) {
  const { data: locations, error, refetch } = useQuery(stockLocationsQuery(branchId))
  // The counts only add to the labels, so the page doesn't wait for them: a name stands alone
  // until they are there. A location that isn't among them then counts as 0.
  const { data: held } = useQuery(heldProductsQuery(branchId))
  const [chosen, choose] = useState('')
  if (error) return <LoadError what="The list of locations" error={error} onRetry={refetch} />
  if (!locations) return <Skeleton className="h-40" />
  if (!locations[0]) return <EmptyState title="Create at least one location first." />
  // Until one is chosen, the first location stands in. As the key of Held, the id makes React
  // build the table anew for another location, so that no state goes over from the last one. The
  // choice itself is kept out here and survives that.
  const locationId = chosen || locations[0].id
  return (
    <Held
      key={locationId}
      locationId={locationId}
      choice={
        <Select
          aria-label="Location"
          className="w-52"
          options={locations.map(({ id, name }) => ({
            value: id,
            label: held ? `${name} (${count(held.get(id) ?? 0)})` : name,
          }))}
          value={locationId}
          onValueChange={choose}
        />
      }
    />
  )
}

function Held({ locationId, choice }: { locationId: string; choice: ReactNode }) {
  const mayManage = isManagerRole(useAuth().userRole)
  // The columns are kept between renders and made again when mayManage changes, since it decides
  // whether a level is a field or a figure.
  const columns = useMemo(
    (): DataColumn<HeldStock>[] => [
      {
        key: 'product_name',
        header: 'Product',
        searchable: true,
        cell: ({ product_name }) => product_name ?? '—',
      },
      { key: 'sku', header: 'SKU', width: 110, searchable: true, hideOnPhone: true },
      {
        key: 'stock_level',
        header: 'Status',
        width: 90,
        sortable: false,
        hideOnPhone: true,
        cell: ({ stock_level }) =>
          stock_level === 'low' ? <State needs="soon">Low</State> : <State>In stock</State>,
      },
      {
        key: 'qty_on_hand',
        header: 'On Hand',
        width: 100,
        numeric: true,
        cell: ({ qty_on_hand }) => figure(qty_on_hand),
      },
      ...(Object.keys(LEVELS) as Level[]).map(
        (level): DataColumn<HeldStock> => ({
          key: level,
          header: LEVELS[level],
          width: 110,
          numeric: true,
          sortable: false,
          // Null means that no level is set, which the dash tells apart from a level of 0.
          cell: (held) =>
            mayManage ? (
              <LevelField held={held} level={level} />
            ) : held[level] === null ? (
              '—'
            ) : (
              figure(held[level])
            ),
        }),
      ),
    ],
    [mayManage],
  )
  return (
    <DataTable
      label="Stock on hand"
      source={useMemo(() => locationStockOf(locationId), [locationId])}
      columns={columns}
      filters={[
        { key: 'stock_level', label: 'Status', kind: 'choice', options: [{ value: 'low', label: 'Low' }] },
      ]}
      defaultSort={{ key: 'product_name', direction: 'asc' }}
      toolbar={choice}
      empty={{ title: 'No stock at this location yet. Transfer some in to start tracking.' }}
    />
  )
}

function LevelField({ held, level }: { held: HeldStock; level: Level }) {
  // The list is refreshed after a save because the status depends on the levels: with 10 on hand,
  // a min_level of 11 turns "In stock" into "Low".
  const { attempt } = useSave((value: number | null) => setLevel(held.id, level, value), {
    refresh: ['location_stock'],
  })
  return (
    <SavedFigure
      label={`${LEVELS[level]} of ${held.product_name}`}
      className="h-control-sm"
      value={held[level]}
      onSave={attempt}
    />
  )
}
