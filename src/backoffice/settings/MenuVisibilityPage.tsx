import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { PRODUCT_QUERIES, setProductActive } from '@/catalogue/products/products'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { counted } from '@/shared/counted'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { useSave } from '@/ui/record/useSave'
import {
  hideItems,
  type MenuDepartment,
  type MenuProduct,
  type MenuVisibility,
  menuDepartments,
  readMenuVisibility,
  showDepartment,
  showItems,
  withSaved,
} from './menuVisibility'

/** Long enough to see on a till what is missing. */
const UNDO_MS = 20_000

export default function MenuVisibilityPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <VisibilityOf tenantId={tenantId} /> : null
}

function VisibilityOf({ tenantId }: { tenantId: string }) {
  const lock = useMenuLock(tenantId)
  const { mayManage, isAsking } = useMayManage('manage_products', tenantId)
  const [tab, setTab] = useState('products')
  const queryKey = ['products', tenantId, 'visibility']
  const { data, error, refetch } = useQuery({ queryKey, queryFn: () => readMenuVisibility(tenantId) })
  const client = useQueryClient()
  const onSaved = (saved: { id: string }) =>
    void client.setQueryData<MenuVisibility>(queryKey, (known) => known && withSaved(known, saved))
  const mayChange = mayManage && !lock.locked
  // Without the answer about the rights the rows would grow switches under a finger.
  const known = lock.isLoading || isAsking ? undefined : data
  const list = { error, onRetry: refetch, fill: true, className: 'min-h-80', mayChange, onSaved }
  return (
    <>
      <PageHeader
        title="POS Menu Visibility"
        subtitle="Quickly hide individual products or whole departments from the POS menu. Hidden items remain in your catalogue but will not appear on the till, in any store."
      />
      {lock.locked && (
        <Alert title="Menu locked by Head Office">
          What tills show is decided centrally. This view is read-only.
        </Alert>
      )}
      <Tabs value={tab} onValueChange={setTab} className="shrink-0 print:hidden">
        <TabsList>
          <TabsTrigger value="products">Products</TabsTrigger>
          <TabsTrigger value="departments">Departments</TabsTrigger>
        </TabsList>
      </Tabs>
      {tab === 'products' ? (
        <Products {...list} rows={known?.products} />
      ) : (
        <Departments {...list} rows={known && menuDepartments(known)} />
      )}
    </>
  )
}

interface ListProps<Row> {
  rows: Row[] | undefined
  error: unknown
  onRetry: () => unknown
  fill: boolean
  className: string
  mayChange: boolean
  onSaved: (saved: { id: string }) => void
}

const textOf = (isShown: boolean) => (isShown ? 'Shown' : 'Hidden')

interface ShownColumn<Row> {
  isShown: (row: Row) => boolean
  onChange: (row: Row, isShown: boolean) => void
  mayChange: boolean
}

function shownColumn<Row extends { id: string; name: string }>({
  isShown,
  onChange,
  mayChange,
}: ShownColumn<Row>): DataColumn<Row> {
  return {
    key: 'shown',
    header: 'On tills',
    width: 120,
    value: (row) => textOf(isShown(row)),
    cell: (row) => (
      <span className="flex items-center gap-2.5">
        {mayChange && (
          <Switch
            aria-label={`Show ${row.name} on tills`}
            checked={isShown(row)}
            onCheckedChange={(next) => onChange(row, next)}
          />
        )}
        <State>{textOf(isShown(row))}</State>
      </span>
    ),
  }
}

function Products({ mayChange, onSaved, ...list }: ListProps<MenuProduct>) {
  const saving = useSave(
    ({ id, isShown }: { id: string; isShown: boolean }) => setProductActive(id, isShown),
    {
      failure: 'Could not update product',
      refresh: [...PRODUCT_QUERIES],
      onSaved,
    },
  )
  const columns: DataColumn<MenuProduct>[] = [
    { key: 'name', header: 'Name', searchable: true },
    { key: 'sku', header: 'SKU', searchable: true, width: 160, hideOnPhone: true },
    {
      key: 'category',
      header: 'Category',
      searchable: true,
      hideOnPhone: true,
      cell: ({ category }) => category || 'Uncategorised',
    },
    shownColumn({
      isShown: ({ is_active }) => is_active,
      onChange: ({ id }, isShown) => saving.mutate({ id, isShown }),
      mayChange,
    }),
  ]
  return (
    <DataTable
      {...list}
      label="Products"
      columns={columns}
      searchPlaceholder="Search by name, SKU, or category"
      noMatch="No products match your search."
    />
  )
}

function Departments({ mayChange, onSaved, ...list }: ListProps<MenuDepartment>) {
  const saving = useSave(showDepartment, {
    failure: 'Could not update department',
    refresh: ['department_groups'],
    onSaved,
  })
  const bulk = { failure: 'Bulk update failed', refresh: [...PRODUCT_QUERIES] }
  const showing = useSave(
    ({ hiddenTogether }: Pick<MenuDepartment, 'hiddenTogether'>) => showItems(hiddenTogether),
    {
      ...bulk,
      success: (reached) => ({
        title: 'All products in department shown',
        description: `${counted(reached, 'product')} shown again`,
      }),
    },
  )
  const hiding = useSave(({ shown }: MenuDepartment) => hideItems(shown), {
    ...bulk,
    onSaved(reached, { name, shown }) {
      notify.success('All products in department hidden', {
        description: `${counted(reached, 'product')} in ${name}`,
        duration: UNDO_MS,
        action: { label: 'Undo', onClick: () => showing.mutate({ hiddenTogether: shown }) },
      })
    },
  })
  const disabled = hiding.isPending || showing.isPending
  const columns: DataColumn<MenuDepartment>[] = [
    {
      key: 'name',
      header: 'Name',
      searchable: true,
      cell: ({ name, is_active, show_on_pos }) => (
        <span className="flex items-baseline gap-3">
          {name}
          {!show_on_pos && <State>Hidden on POS</State>}
          {!is_active && <State>Inactive</State>}
        </span>
      ),
    },
    {
      key: 'within',
      header: 'Belongs to',
      searchable: true,
      hideOnPhone: true,
      cell: ({ within }) => within ?? '—',
    },
    {
      key: 'items',
      header: 'Products shown',
      width: 140,
      numeric: true,
      hideOnPhone: 'entirely',
      value: ({ shown }) => shown.length,
      cell: ({ shown, items }) => (items > 0 ? `${shown.length} of ${items}` : '—'),
    },
    shownColumn({
      isShown: ({ show_on_pos }) => show_on_pos,
      onChange: ({ id }, isShown) => saving.mutate({ id, isShown }),
      mayChange,
    }),
  ]
  return (
    <DataTable
      {...list}
      label="Department visibility"
      named
      note="Hiding a department removes it from POS navigation and lets you bulk-hide every product inside it in one click."
      name="departments"
      columns={columns}
      rowMenu={
        mayChange
          ? (department) => [
              {
                label: 'Hide all items',
                inRow: true,
                onSelect: () => hiding.mutate(department),
                disabled: disabled || department.shown.length === 0,
              },
              {
                label: 'Show all items',
                hint: 'Brings back what was hidden together. What was hidden by itself stays hidden.',
                inRow: true,
                onSelect: () => showing.mutate(department),
                disabled: disabled || department.hiddenTogether.length === 0,
              },
            ]
          : undefined
      }
      rowButtons={mayChange ? ['Hide all items', 'Show all items'] : undefined}
      empty={{ title: 'No departments configured.' }}
    />
  )
}
