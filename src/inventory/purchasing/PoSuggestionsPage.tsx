/*
 * Shows what the engine suggests ordering for one branch, and lets the user rerun the engine,
 * correct a quantity or dismiss a suggestion. The page settles on a branch first, and both the
 * table's source and the engine run depend on it. The editable cells are components of their own,
 * each with its own save, and every save refreshes the same REFRESH key so that the table reads
 * its rows again.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { useSave } from '@/ui/record/useSave'
import { changeSuggestedQuantity, dismissSuggestion, runEngine, suggestionsOf } from './suggestions'

type Suggestion = RowOf<ReturnType<typeof suggestionsOf>>

/**
 * Shared by the engine run, the quantity field and the dismiss button, which all change the same
 * list.
 */
const REFRESH = ['purchase_order_suggestions']

/** What a branch should order, by what it sells, has and expects. */
export default function PoSuggestionsPage() {
  const { tenantId = '', branchId: ownBranch } = usePortalContext().context
  // Without a company the query stays off, and branches is an empty list until the answer is in.
  const { data: branches = [] } = useQuery({ ...activeBranchesOf(tenantId), enabled: Boolean(tenantId) })
  const [chosen, choose] = useState<string>()
  // The portal's own branch wins, then the one picked, then the first of the list. With || an
  // empty string falls through like undefined does. If nothing is left the result is '', which
  // keeps the Run Engine button disabled.
  const branchId = ownBranch || chosen || branches[0]?.id || ''
  // Can come back empty, in which case the tip that links to the orders page is left out.
  const ordersPage = useTabLink()('purchase-orders')
  // The run uses the branch of the current render, so picking another branch also changes what the
  // button runs for.
  const { mutate, isPending } = useSave(() => runEngine(tenantId, branchId), {
    success: 'Engine run complete',
    refresh: REFRESH,
  })
  return (
    <>
      <PageHeader
        title="PO Suggestions"
        subtitle={
          <span className="max-sm:hidden">
            Auto-suggested orders based on sales velocity vs current stock
          </span>
        }
        actions={
          <Button disabled={isPending || !branchId} onClick={() => mutate()}>
            <RefreshCw className={cn(isPending && 'animate-spin')} />
            {isPending ? 'Running…' : 'Run Engine'}
          </Button>
        }
      />
      <DataTable
        label="Pending suggestions"
        named
        source={useMemo(() => suggestionsOf(branchId || NO_BRANCH), [branchId])}
        columns={COLUMNS}
        defaultSort={{ key: 'suggested_qty', direction: 'desc' }}
        toolbar={
          !ownBranch && (
            <Select
              aria-label="Branch"
              className="h-control-sm w-60"
              options={branches.map(({ id, name }) => ({ value: id, label: name }))}
              value={branchId}
              onValueChange={choose}
            />
          )
        }
        empty={{ title: 'Nothing to reorder', description: 'Run the engine to refresh suggestions' }}
      />
      {ordersPage && (
        <Alert>
          <p>
            Tip: convert accepted suggestions into a Purchase Order from the{' '}
            <Link to={ordersPage} className="focus-ring underline">
              Purchase Orders
            </Link>{' '}
            page.
          </p>
        </Alert>
      )}
    </>
  )
}

/** A company without branches has nothing to order for. */
const NO_BRANCH = '00000000-0000-0000-0000-000000000000'

/**
 * A number field that saves when it loses focus. While nobody is typing it shows the stored
 * quantity, so a refreshed row shows through by itself.
 */
function SuggestedQuantity({ suggestion }: { suggestion: Suggestion }) {
  const { id, products, suggested_qty: stored } = suggestion
  // Undefined means untouched, while { value: null } means that the field has been emptied.
  // Without the wrapper, an emptied field would jump back to the stored quantity during typing.
  const [typed, setTyped] = useState<{ value: number | null }>()
  const { mutate } = useSave((quantity: number) => changeSuggestedQuantity(id, quantity), {
    refresh: REFRESH,
    // What was typed is let go only once it is saved, so the field doesn't fall back to the old
    // quantity while the save is under way.
    onSaved: () => setTyped(undefined),
  })
  // Only a quantity other than 0 that differs from the stored one is written. With 12 stored,
  // typing 15 saves 15; typing 12 or 0, or emptying the field, saves nothing and shows 12 again.
  // Leaving an untouched field ends in the second branch too, without effect.
  function write() {
    if (typed?.value && typed.value !== stored) mutate(typed.value)
    else setTyped(undefined)
  }
  return (
    <NumberField
      aria-label={`Quantity of ${products.name}`}
      className="h-control-sm"
      decimals={3}
      trimZeros
      min={0}
      value={typed ? typed.value : stored}
      onValueChange={(value) => setTyped({ value })}
      onBlur={write}
    />
  )
}

/**
 * Each row has its own save state, so dismissing one suggestion disables that button and leaves
 * the other rows usable.
 */
function Dismiss({ suggestion }: { suggestion: Suggestion }) {
  const { mutate, isPending } = useSave(() => dismissSuggestion(suggestion.id), {
    success: 'Dismissed',
    refresh: REFRESH,
  })
  return (
    <Button
      size="icon"
      variant="ghost"
      title="Dismiss"
      aria-label={`Dismiss ${suggestion.products.name}`}
      disabled={isPending}
      onClick={() => mutate()}
    >
      <X />
    </Button>
  )
}

/**
 * Defined outside the page, so the table gets the same array on every render. The cells that need
 * hooks are rendered as components, because a cell function is no place to call them.
 */
const COLUMNS: DataColumn<Suggestion>[] = [
  {
    key: 'product',
    header: 'Product',
    sortable: false,
    cell: ({ products }) => (
      <span title={products.sku}>
        {products.name} <span className="text-muted-foreground">{products.sku}</span>
      </span>
    ),
  },
  {
    key: 'supplier',
    header: 'Supplier',
    sortable: false,
    hideOnPhone: true,
    // A suggestion can lack a supplier, and the row says so instead of staying blank.
    cell: ({ supplier }) => supplier?.name ?? <State>No supplier</State>,
  },
  {
    key: 'current_stock',
    header: 'On Hand',
    numeric: true,
    width: 100,
    hideOnPhone: 'entirely',
    cell: (row) => figure(row.current_stock ?? 0),
  },
  {
    key: 'min_level',
    header: 'Min',
    numeric: true,
    width: 70,
    hideOnPhone: 'entirely',
    cell: (row) => figure(row.min_level ?? 0),
  },
  {
    key: 'avg_daily_sales',
    header: 'Avg/day',
    numeric: true,
    width: 90,
    hideOnPhone: 'entirely',
    // Two decimals keep slow sellers readable: 0.25 a day shows as 0.25, and a missing average as
    // 0.00.
    cell: (row) => (row.avg_daily_sales ?? 0).toFixed(2),
  },
  {
    key: 'suggested_qty',
    header: 'Suggest Qty',
    numeric: true,
    width: 120,
    cell: (row) => <SuggestedQuantity suggestion={row} />,
  },
  { key: 'reason', header: 'Reason', sortable: false, hideOnPhone: true },
  {
    key: 'dismiss',
    header: '',
    width: 80,
    sortable: false,
    csv: false,
    cell: (row) => <Dismiss suggestion={row} />,
  },
]
