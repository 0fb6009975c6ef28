/*
 * Draws a branch's menu as a table with a switch on each product, plus a button that adds the
 * whole till menu. The rows, the count on the button and the totals in the toolbar come from one
 * query, appMenuOf(branchId). Adding names 'app-menu' as the data to refresh, while a single
 * switch patches the cached list in place and refetches it after a failure. Both saves feed one
 * busy flag, so that neither is started from here while the other is under way.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import {
  type AppMenuItem,
  addWholeMenu,
  appMenuOf,
  isAddable,
  isBlocked,
  isLive,
  isShown,
  nameOf,
  showInApp,
} from './appMenu'

/**
 * Repeats product_id as `id`, which the "In app" cell compares with the product being saved.
 */
type Row = AppMenuItem & { id: string }

/**
 * Being blocked is asked first, so a product that is set visible but has no price reads "Needs a
 * price" and not "Live". Of a blocked product, availability is told before the price: one that
 * lacks both reads "Not available at branch".
 */
function statusOf(item: AppMenuItem): string {
  if (!isBlocked(item)) return isShown(item) ? 'Live' : 'Hidden'
  return item.branch_available ? 'Needs a price' : 'Not available at branch'
}

const COLUMNS: DataColumn<Row>[] = [
  {
    key: 'name',
    header: 'Product',
    value: nameOf,
    // Both names are searched, so a product is found by either one. A missing name joins as an
    // empty string and not as the word "null".
    searchable: ({ name, online_name }) => [online_name, name].join(' '),
  },
  {
    key: 'category',
    header: 'Category',
    width: 180,
    searchable: true,
    hideOnPhone: 'entirely',
    // With `||` an empty category gets the dash too, which `??` would leave as a blank cell.
    cell: ({ category }) => category || '—',
  },
  {
    key: 'price',
    header: 'Branch price',
    numeric: true,
    width: 140,
    hideOnPhone: true,
    // Only null means that no price is set; a price of 0 is still written as money.
    cell: ({ price }) => (price === null ? <State needs="now">No branch price</State> : money(price)),
  },
  {
    key: 'status',
    header: 'Status',
    width: 190,
    hideOnPhone: true,
    value: statusOf,
    // Marks blocked products only; "Hidden" is a choice and stays unmarked.
    cell: (item) => <State needs={isBlocked(item) ? 'now' : undefined}>{statusOf(item)}</State>,
  },
]

/**
 * What one switch sends. The save keeps it as its variables while pending, and the table reads it
 * back from there.
 */
interface Switched {
  item: AppMenuItem
  isVisible: boolean
}

interface AppMenuProps {
  branchId: string
  /** `'said'` where nothing needs to be said of it. */
  readOnly: boolean | 'said'
}

/** Puts the till's menu into the members' app, and takes single products out of it. */
export function AppMenuEditor({ branchId, readOnly }: AppMenuProps) {
  const { data: items, error, refetch } = useQuery(appMenuOf(branchId))
  const adding = useSave(() => addWholeMenu(branchId), {
    success: (added) => `Added ${counted(added, 'item')} to the app menu`,
    refresh: ['app-menu'],
  })
  const client = useQueryClient()
  // On success the matching product gets in_catalogue along with its new is_visible, even when it
  // is being hidden; the other products keep their objects. If no list is cached, `known` is
  // undefined and nothing is written.
  const switching = useSave(({ item, isVisible }: Switched) => showInApp(branchId, item, isVisible), {
    // The whole list again for each product would keep a store with thousands of them waiting.
    onSaved: (_, { item, isVisible }) =>
      client.setQueryData<AppMenuItem[]>(appMenuOf(branchId).queryKey, (known) =>
        known?.map((each) =>
          each.product_id === item.product_id ? { ...each, in_catalogue: true, is_visible: isVisible } : each,
        ),
      ),
    // After a failure the cached list may differ from what is stored, so it is read again.
    onFailed() {
      void refetch()
      return false
    },
  })
  const isBusy = adding.isPending || switching.isPending
  // Stays 0 until the list has loaded, which also keeps the button disabled until then.
  const addable = items?.filter(isAddable).length ?? 0
  // Keeps the same array until the items change, so a render caused by a starting or ending save
  // doesn't hand the table new rows.
  const rows = useMemo(() => items?.map((item): Row => ({ ...item, id: item.product_id })), [items])
  // Set only while a switch is being saved; afterwards the cached list decides again.
  const switched = switching.isPending ? switching.variables : null

  // Boolean('said') is true, so both read-only values disable the controls, but only `true` brings
  // up the alert.
  return (
    <>
      {readOnly === true && <Alert>You need the Manage Branches permission to change the app menu.</Alert>}
      <DataTable
        named
        label="Build the app menu"
        note={
          <span className="max-sm:hidden">
            Add the whole till menu in one click, then hide anything this branch should not sell in the app.
            Only products that are available at this branch and have a branch price can go live.
          </span>
        }
        actions={
          <Button
            size="sm"
            disabled={Boolean(readOnly) || isBusy || addable === 0}
            onClick={() => adding.mutate()}
          >
            {adding.isPending ? 'Adding…' : `Add whole menu${addable > 0 ? ` (${addable})` : ''}`}
          </Button>
        }
        fill
        columns={[
          ...COLUMNS,
          {
            key: 'in_app',
            header: 'In app',
            width: 80,
            sortable: false,
            csv: false,
            cell: (item) => {
              // The product being saved shows its target state at once: when a live one is hidden,
              // isShown(item) is still true in the cache, but switched.isVisible is already false.
              const isSwitched = switched?.item.product_id === item.id
              // The switch being saved stays enabled, so the isBusy test in its handler is what
              // drops a second click on it.
              return (
                <Switch
                  aria-label={`${nameOf(item)} in app`}
                  checked={isSwitched ? switched.isVisible : isShown(item)}
                  // Switched off itself, it would lose the focus of whoever goes down the list by keys.
                  disabled={Boolean(readOnly) || (isBusy && !isSwitched) || isBlocked(item)}
                  onCheckedChange={(isVisible) => isBusy || switching.mutate({ item, isVisible })}
                />
              )
            },
          },
        ]}
        rows={rows}
        error={error}
        onRetry={refetch}
        searchPlaceholder="Search product or category…"
        toolbar={
          items && (
            <span className="text-muted-foreground tabular-nums">
              {count(items.length)} branch {items.length === 1 ? 'product' : 'products'} ·{' '}
              {count(items.filter(isLive).length)} live in the app
            </span>
          )
        }
        empty={{
          title: 'This branch has no products linked yet.',
          description: 'Link products to the branch in Products first.',
        }}
      />
    </>
  )
}
