import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { PRODUCT_QUERIES, setProductActive } from '@/catalogue/products/products'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { counted } from '@/shared/counted'
import { Alert } from '@/ui/Alert'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { PageHeader } from '@/ui/PageHeader'
import { useSave } from '@/ui/record/useSave'
import { State } from '@/ui/State'
import { Switch } from '@/ui/Switch'
import { Tabs, TabsList, TabsTrigger } from '@/ui/Tabs'
import { notify } from '@/ui/toast'
import { useMayManage } from '../permissions/useMayManage'
import {
  hideItems,
  type MenuDepartment,
  type MenuProduct,
  menuDepartments,
  readMenuVisibility,
  showDepartment,
  showItems,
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
  const { data, error, refetch } = useQuery({
    queryKey: ['products', tenantId, 'visibility'],
    queryFn: () => readMenuVisibility(tenantId),
  })
  const isKnown = !lock.isLoading && !isAsking
  const mayChange = isKnown && mayManage && !lock.locked
  const list = { error, onRetry: refetch, fill: true, className: 'min-h-80' }
  return (
    <>
      <PageHeader
        title="POS Menu Visibility"
        subtitle={
          <span className="max-sm:hidden">
            On the tills of all stores. What is hidden stays in the catalogue.
          </span>
        }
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
        <Products {...list} rows={data?.products} mayChange={mayChange} />
      ) : (
        <Departments {...list} rows={data && menuDepartments(data)} mayChange={mayChange} />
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
}

const textOf = (isShown: boolean) => (isShown ? 'Shown' : 'Hidden')

interface ShownColumn<Row> {
  isShown: (row: Row) => boolean
  onChange: (row: Row, isShown: boolean) => void
  /** The row whose change is under way. */
  changing: string | undefined
  mayChange: boolean
}

function shownColumn<Row extends { id: string; name: string }>({
  isShown,
  onChange,
  changing,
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
            disabled={changing === row.id}
            onCheckedChange={(next) => onChange(row, next)}
          />
        )}
        <State>{textOf(isShown(row))}</State>
      </span>
    ),
  }
}

function Products({ mayChange, ...list }: ListProps<MenuProduct>) {
  const saving = useSave(
    ({ id, isShown }: { id: string; isShown: boolean }) => setProductActive(id, isShown),
    {
      failure: 'Could not update product',
      refresh: [...PRODUCT_QUERIES],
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
      changing: saving.isPending ? saving.variables.id : undefined,
      mayChange,
    }),
  ]
  return (
    <DataTable
      {...list}
      label="Products"
      columns={columns}
      searchPlaceholder="Search by name, SKU, or category"
    />
  )
}

function Departments({ mayChange, ...list }: ListProps<MenuDepartment>) {
  const saving = useSave(showDepartment, {
    failure: 'Could not update department',
    refresh: ['department_groups', ...PRODUCT_QUERIES],
  })
  const bulk = { failure: 'Bulk update failed', refresh: [...PRODUCT_QUERIES] }
  const showing = useSave(
    ({ hiddenTogether }: Pick<MenuDepartment, 'hiddenTogether'>) => showItems(hiddenTogether),
    {
      ...bulk,
      success: (reached) => `${counted(reached, 'product')} shown again`,
    },
  )
  const hiding = useSave(({ shown }: MenuDepartment) => hideItems(shown), {
    ...bulk,
    onSaved(reached, { name, shown }) {
      notify.success(`${counted(reached, 'product')} in ${name} hidden`, {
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
      cell: ({ name, is_active }) => (
        <span className="flex items-baseline gap-3">
          {name} {!is_active && <State>Inactive</State>}
        </span>
      ),
    },
    {
      key: 'items',
      header: 'Products shown',
      width: 140,
      numeric: true,
      hideOnPhone: true,
      value: ({ shown }) => shown.length,
      cell: ({ shown, items }) => `${shown.length} of ${items}`,
    },
    shownColumn({
      isShown: ({ show_on_pos }) => show_on_pos,
      onChange: ({ id }, isShown) => saving.mutate({ id, isShown }),
      changing: saving.isPending ? saving.variables.id : undefined,
      mayChange,
    }),
  ]
  return (
    <DataTable
      {...list}
      label="Departments"
      name="departments"
      columns={columns}
      rowMenu={
        mayChange
          ? (department) => [
              department.shown.length > 0 && {
                label: 'Hide all items',
                onSelect: () => hiding.mutate(department),
                disabled,
              },
              department.hiddenTogether.length > 0 && {
                label: `Show ${counted(department.hiddenTogether.length, 'item')} again`,
                onSelect: () => showing.mutate(department),
                disabled,
              },
            ]
          : undefined
      }
      empty={{ title: 'No departments configured.' }}
    />
  )
}
