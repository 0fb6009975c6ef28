/*
 * Shows the movements of a product's stock as a table, filtered by type and sorted newest first at
 * the start. The branch in the portal decides both which rows are asked for and whether a branch
 * column is needed, and a phone gets fewer columns. A reference that belongs to a sale is a
 * button: it puts the sale's id into the tab's state, which opens the invoice preview over the
 * table.
 */
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTimeToTheSecond, figure, money } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import type { StockCardTabProps } from '../stockCardTabs'
import { SalePreviewDialog } from './SalePreviewDialog'
import {
  LEGACY_SALE,
  movementType,
  referenceOf,
  STOCK_MOVEMENT_TYPES,
  type StockChange,
  stockHistoryOf,
} from './stockHistory'

/**
 * Taken from the known movement types, so a type added there can be filtered by here without a
 * change.
 */
const TYPES = Object.entries(STOCK_MOVEMENT_TYPES).map(([value, { plural }]) => ({ value, label: plural }))

/**
 * One signed quantity is spread over two columns: +5 fills In and leaves Out empty, -3 does the
 * reverse, and 0 leaves both empty.
 */
const IN_AND_OUT: DataColumn<StockChange>[] = [
  {
    key: 'in',
    header: 'In',
    numeric: true,
    width: 98,
    value: ({ quantity }) => (quantity > 0 ? quantity : null),
    cell: ({ quantity }) => quantity > 0 && <span className="text-success">{signed(quantity)}</span>,
  },
  {
    key: 'out',
    header: 'Out',
    numeric: true,
    width: 98,
    // The value is turned positive, so 3 for a movement of -3, while the cell still shows the
    // sign.
    value: ({ quantity }) => (quantity < 0 ? -quantity : null),
    cell: ({ quantity }) => quantity < 0 && <span className="text-destructive">{signed(quantity)}</span>,
  },
]

/** A phone has no room for a column that is mostly empty. */
const CHANGE: DataColumn<StockChange> = {
  key: 'quantity',
  header: 'Change',
  numeric: true,
  sortable: false,
  width: 92,
  cell: ({ quantity }) => signed(quantity),
}

/** Each has a balance of its own. */
const BRANCH: DataColumn<StockChange> = {
  key: 'branch_name',
  header: 'Branch',
  sortable: false,
  width: 104,
  hideOnPhone: true,
}

interface Showing {
  ofBranch: boolean
  isPhone: boolean
  onOpenSale: (id: string) => void
}

/**
 * Built anew for each combination of branch and screen. A chosen branch makes the branch column
 * pointless, and a phone gets one Change column in place of In and Out.
 */
const columnsFor = ({ ofBranch, isPhone, onOpenSale }: Showing): DataColumn<StockChange>[] => [
  {
    key: 'created_at',
    header: 'Date & Time',
    width: 188,
    cell: ({ created_at }) => dateTimeToTheSecond(created_at),
  },
  {
    key: 'movement_type',
    header: 'Type',
    sortable: false,
    width: 126,
    hideOnPhone: true,
    cell: ({ movement_type }) => <Type type={movement_type} />,
  },
  ...(ofBranch ? [] : [BRANCH]),
  {
    key: 'reference',
    header: 'Reference',
    width: 172,
    hideOnPhone: true,
    value: referenceOf,
    // The text alone is the column's value; the button and the badges exist only in the cell.
    cell: (change) => (
      <span className="flex items-center gap-2">
        <Reference change={change} onOpenSale={onOpenSale} />
        {change.is_sandbox && <Badge variant="warning">TEST</Badge>}
      </span>
    ),
  },
  ...(isPhone ? [CHANGE] : IN_AND_OUT),
  {
    key: 'balance_after',
    header: 'Balance',
    numeric: true,
    sortable: false,
    width: 92,
    // Only a missing balance gets the dash. A balance of 0 is a real one and is shown as a figure.
    cell: ({ balance_after }) => (balance_after === null ? '—' : figure(balance_after)),
  },
  {
    key: 'unit_cost',
    header: 'Cost',
    numeric: true,
    sortable: false,
    width: 84,
    hideOnPhone: 'entirely',
    // A cost of 0 is passed on as null, so it looks the same as no cost.
    cell: ({ unit_cost }) => money(unit_cost || null),
  },
  {
    key: 'user_name',
    header: 'User',
    sortable: false,
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ user_name }) => user_name || '—',
  },
  {
    key: 'notes',
    header: 'Notes',
    sortable: false,
    hideOnPhone: 'entirely',
    // Without a document the note is the reference.
    value: (change) => (change.notes === referenceOf(change) ? null : change.notes),
  },
]

/**
 * Adds the plus that figure is not asked for; a negative quantity gets no extra sign here. It
 * stands below the columns that use it, which works because their cells run only at rendering.
 */
const signed = (quantity: number) => (quantity === 0 ? '' : `${quantity > 0 ? '+' : ''}${figure(quantity)}`)

/** Why a product's stock is what it is. */
export default function StockHistoryTab({ product }: StockCardTabProps) {
  const { branchId } = usePortalContext().context
  const isPhone = useMediaQuery(PHONE)
  // The id of the sale being previewed, undefined when none is. Closing the dialog clears it and
  // so unmounts the dialog.
  const [saleId, setSaleId] = useState<string>()
  // The source and the columns are memoised so that opening a preview, which renders this tab
  // again, hands the table the same objects.
  return (
    <>
      <DataTable
        label="Stock Audit Trail"
        named="counted"
        inAddress={false}
        fill
        className="h-[400px]"
        source={useMemo(
          () => stockHistoryOf(product.id, branchId) as unknown as RowSource<StockChange>,
          [product.id, branchId],
        )}
        columns={useMemo(
          () => columnsFor({ ofBranch: Boolean(branchId), isPhone, onOpenSale: setSaleId }),
          [branchId, isPhone],
        )}
        filters={[
          { key: 'movement_type', label: 'Type', kind: 'choice', asSelect: 'All Types', options: TYPES },
        ]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        empty={{ title: 'No stock history found for this product.' }}
      />
      {saleId && <SalePreviewDialog id={saleId} onClose={() => setSaleId(undefined)} />}
    </>
  )
}

function Type({ type }: { type: string }) {
  const { label, icon: Icon, tone } = movementType(type)
  return (
    <State tone={tone}>
      <Icon aria-hidden />
      {label}
    </State>
  )
}

interface ReferenceProps {
  change: StockChange
  onOpenSale: (id: string) => void
}

/**
 * Falls back to plain text unless there is a sale to open.
 */
function Reference({ change, onOpenSale }: ReferenceProps) {
  const text = referenceOf(change)
  const { document_type: type, document_id: id } = change
  const isLegacy = type === LEGACY_SALE
  // Both conditions are needed: the document must be a sale, of either kind, and its id must be
  // known, since the preview reads by that id. A sale without an id stays plain text.
  if (!(isLegacy || type === 'sale') || !id) return text
  return (
    <span className="flex items-center gap-1.5 max-sm:inline">
      <button
        type="button"
        title="View invoice"
        className="focus-ring truncate rounded-sm underline decoration-dotted underline-offset-2"
        onClick={() => onOpenSale(id)}
      >
        {text}
      </button>
      {isLegacy && (
        <Badge variant="outline" className="max-sm:ml-1.5 max-sm:border-0 max-sm:p-0">
          Legacy
        </Badge>
      )}
    </span>
  )
}
