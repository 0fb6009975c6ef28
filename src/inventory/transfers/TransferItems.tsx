/*
 * Shows one transfer with its lines in a dialog and lets a draft be edited there. TransferItems
 * reads the transfer by id and passes it to Items, which reads the lines and derives two flags
 * from the status and the next step: isDraft opens adding, changing and removing, and isSender
 * adds the source's stock, the choice of units and the dispatch button. AddItem and Item do the
 * writing, and each of their saves names the same data to refresh. So the tables follow the
 * queries, and no copy of the lines is kept in state.
 */
import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { deleteRow } from '@/core/writes'
import { SavedFigure } from '@/inventory/lines/SavedFigure'
import { type StockedProduct, StockedProductSelect } from '@/inventory/lines/StockedProductSelect'
import { stepOf } from '@/inventory/lines/stepOf'
import { documentUnitsQuery } from '@/inventory/lines/stockUnits'
import { LineUnits } from '@/inventory/lines/UnitPicks'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { NotHere } from '@/ui/record/NotHere'
import { useSave } from '@/ui/record/useSave'
import {
  addToTransfer,
  readTransfer,
  setQuantitySent,
  type Transfer,
  type TransferLine,
  transferLinesQuery,
} from './transfers'
import { useTransferSteps } from './useTransferSteps'

/**
 * Handed to the saves that add, change and remove a line. The query keys for the open transfer
 * begin with one of these names too, so the heading is covered as well as the lines.
 */
const REFRESH = ['transfer_lines', 'transfer_headers', 'document_line_units']

interface TransferItemsProps {
  id: string | null
  onClose: () => void
}

/**
 * The result has three states besides an error: undefined while it is being read, null when there
 * is no such transfer, and the transfer itself. They lead to the skeleton, the notice and the
 * items, so null and undefined must not be treated alike here.
 */
export function TransferItems({ id, onClose }: TransferItemsProps) {
  const {
    data: transfer,
    error,
    refetch,
  } = useQuery({
    queryKey: ['transfer_headers', 'one', id],
    // The query is disabled while id is null, which is what the assertion relies on.
    queryFn: () => readTransfer(id!),
    enabled: id !== null,
  })
  return (
    <Dialog open={id !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent className="sm:max-w-3xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{transfer ? `Items for ${transfer.transfer_number}` : 'Transfer'}</DialogTitle>
          {transfer && (
            <p className="text-muted-foreground">
              {`${transfer.from_branch?.name ?? '—'} → ${transfer.to_branch?.name ?? '—'}, ${transfer.status.replace('_', ' ')}`}
            </p>
          )}
        </DialogHeader>
        {error && <LoadError what="The transfer" error={error} onRetry={refetch} />}
        {transfer === null && <NotHere name="transfer" />}
        {transfer === undefined && !error && <Skeleton className="m-6 h-24" />}
        {transfer && <Items key={transfer.id} transfer={transfer} onClose={onClose} />}
      </DialogContent>
    </Dialog>
  )
}

/**
 * Keyed by the transfer's id where it is rendered, so that a product or quantity half entered for
 * one transfer does not show up under another.
 */
function Items({ transfer, onClose }: { transfer: Transfer; onClose: () => void }) {
  const { data: lines, error, refetch } = useQuery(transferLinesQuery(transfer.id))
  const { dispatch, isNext, isPending } = useTransferSteps()
  // Decides between the two forms of the table. A draft has figures to edit and a column for
  // removing; later the sent figures are fixed and a column for the received ones takes its place.
  const isDraft = transfer.status === 'draft'
  /** The destination may say what it needs. The source knows what there is, and sends it. */
  const isSender = isDraft && isNext(transfer)
  return (
    <>
      <DialogBody className="grid content-start gap-4">
        {transfer.notes && <p className="text-pretty">{transfer.notes}</p>}
        {isDraft && lines && <AddItem transfer={transfer} lines={lines} isSender={isSender} />}
        {error && <LoadError what="The list of items" error={error} onRetry={refetch} />}
        {!lines && !error && <Skeleton className="h-24" />}
        {lines?.length === 0 && <p className="text-muted-foreground">No items added yet.</p>}
        {lines && lines.length > 0 && (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Product</TableHead>
                <TableHead className="max-sm:hidden">SKU</TableHead>
                <TableHead numeric>Qty Sent</TableHead>
                {!isDraft && <TableHead numeric>Qty Received</TableHead>}
                {isDraft && <TableHead aria-label="Remove" />}
              </TableRow>
            </TableHeader>
            <TableBody>
              {lines.map((line) => (
                <Item key={line.id} line={line} transfer={transfer} isDraft={isDraft} isSender={isSender} />
              ))}
            </TableBody>
          </Table>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          Close
        </Button>
        {isSender && (
          <Button
            disabled={isPending || !lines?.length}
            onClick={() => dispatch(transfer, { onSuccess: onClose })}
          >
            Dispatch
          </Button>
        )}
      </DialogFooter>
    </>
  )
}

interface AddItemProps {
  transfer: Transfer
  lines: readonly TransferLine[]
  /**
   * Chooses the label of the product field and whether the product list may look at the source's
   * stock.
   */
  isSender: boolean
}

/**
 * The form for adding one product to a draft. Either side may use it: the sender chooses with the
 * stock in view, while anyone else is told in the label that the source branch sends what it has.
 */
function AddItem({ transfer, lines, isSender }: AddItemProps) {
  const [product, setProduct] = useState<StockedProduct | null>(null)
  // Null while the field is empty. Null and 0 both keep the item from being added.
  const [quantity, setQuantity] = useState<number | null>(1)
  const field = useRef<HTMLInputElement | null>(null)
  // Whoever has things to scan begins at once: while the transfer was read, the dialog had nothing to give the focus to.
  useEffect(() => field.current?.focus(), [])
  // The transfer's id and its current lines are bound here, so the form has to supply only the
  // third argument, whose type is taken from addToTransfer itself. Fresh lines arrive with the
  // refresh after each save.
  const { mutate, isPending } = useSave(
    stepOf((added: Parameters<typeof addToTransfer>[2]) => addToTransfer(transfer.id, lines, added)),
    {
      failure: 'Failed to add item',
      refresh: REFRESH,
      // Clears the form and returns the focus to the product field, so that several items can be
      // entered one after another without touching the mouse. The quantity goes back to 1, not to
      // empty, so choosing a product is enough for the next one.
      onSaved() {
        setProduct(null)
        setQuantity(1)
        field.current?.focus()
      },
    },
  )
  return (
    <form
      className="grid grid-cols-[1fr_auto] items-end gap-3 sm:grid-cols-[1fr_7rem_auto]"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault()
        // Repeats the condition of the button and narrows both values from null. The quantity on
        // hand goes along as it was when the product was chosen.
        if (product && quantity) mutate({ productId: product.id, quantity, onHand: product.onHand })
      }}
    >
      <Field
        label={
          isSender
            ? 'Product (from source branch stock)'
            : `Product (${transfer.from_branch?.name ?? 'the source branch'} sends what it has)`
        }
        className="max-sm:col-span-2"
      >
        {(aria) => (
          <StockedProductSelect
            {...aria}
            ref={(element) => {
              // Written with braces so that it returns nothing, since React keeps the return value
              // of a ref callback for a clean-up function.
              field.current = element
            }}
            stock={{
              tenantId: transfer.tenant_id,
              branchId: transfer.from_branch_id,
              seesStock: isSender,
            }}
            chosen={product}
            onProduct={setProduct}
          />
        )}
      </Field>
      <Field label={product?.onHand == null ? 'Qty' : `Qty (${figure(product.onHand)} on hand)`}>
        {(aria) => (
          <NumberField
            {...aria}
            min={0}
            decimals={3}
            trimZeros
            value={quantity}
            onValueChange={setQuantity}
          />
        )}
      </Field>
      <Button type="submit" variant="outline" disabled={!product || !quantity || isPending}>
        Add
      </Button>
    </form>
  )
}

interface ItemProps {
  line: TransferLine
  transfer: Transfer
  isDraft: boolean
  isSender: boolean
}

/**
 * Shows one line, with a second row below it when the sender of a draft has serial units to pick.
 * After the draft stage the picked units appear as text under the product name instead, with "(not
 * received)" after those whose quantity is not above 0. A draft seen by anyone but the sender
 * shows neither.
 */
function Item({ line, transfer, isDraft, isSender }: ItemProps) {
  // Asks for the units of the whole transfer, as each row does, and filters them by line below.
  // Until they arrive the list is empty, so the text under the name starts out blank.
  const { data: units = [] } = useQuery(documentUnitsQuery('transfer', transfer.id))
  // Serves both ways of removing a line: the cross at the end of the row, and saving an empty or
  // zero quantity.
  const removing = useSave(
    stepOf((id: string) => deleteRow('transfer_lines', id)),
    { refresh: REFRESH },
  )
  // Reached only with a quantity other than 0. Saving 2.5 changes the line, while saving 0 or
  // nothing goes to removing, so a draft line is not set to zero from here.
  const changing = useSave(
    stepOf((quantity: number) => setQuantitySent(line, quantity)),
    { refresh: REFRESH },
  )
  const name = line.products?.name ?? '—'
  // Only products tracked by serial number have units to choose or list. The row for choosing
  // spans four columns, which matches a draft's table: product, SKU, quantity sent and the remove
  // button.
  const hasUnits = line.products?.tracking_mode === 'serial'
  return (
    <>
      <TableRow>
        <TableCell>
          {name}
          {hasUnits && !isDraft && (
            <p className="text-muted-foreground text-xs">
              {units
                .filter(({ doc_line_id }) => doc_line_id === line.id)
                .map(({ label, quantity }) => (quantity > 0 ? label : `${label} (not received)`))
                .join(', ')}
            </p>
          )}
        </TableCell>
        <TableCell className="max-sm:hidden">{line.products?.sku ?? '—'}</TableCell>
        <TableCell numeric>
          {isDraft ? (
            <SavedFigure
              label={`Qty Sent of ${name}`}
              className="ml-auto w-24"
              value={line.quantity_sent}
              onSave={(quantity) => (quantity ? changing.attempt(quantity) : removing.attempt(line.id))}
            />
          ) : (
            figure(line.quantity_sent ?? 0)
          )}
        </TableCell>
        {!isDraft && <TableCell numeric>{figure(line.quantity_received ?? 0)}</TableCell>}
        {isDraft && (
          <TableCell className="w-px">
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Remove ${name}`}
              disabled={removing.isPending}
              onClick={() => removing.mutate(line.id)}
            >
              <X />
            </Button>
          </TableCell>
        )}
      </TableRow>
      {hasUnits && isSender && (
        <tr>
          <td colSpan={4} className="border-b py-2">
            <LineUnits
              line={{
                type: 'transfer',
                tenantId: transfer.tenant_id,
                documentId: transfer.id,
                lineId: line.id,
              }}
              from={{ branchId: transfer.from_branch_id, productId: line.product_id, status: 'in_stock' }}
              wanted={line.quantity_sent ?? 0}
            />
          </td>
        </tr>
      )}
    </>
  )
}
