/*
 * Reads a photo of a delivery note into an editable table and saves the result as a voucher. It
 * runs in two steps: reading sends the photo to the ocr-grv function and fills note and items,
 * then creating sends the items as they stand after any corrections. The note decides which step
 * is on screen, the photo chooser while it is null and the table after that. Supplier, document
 * number and date come from the note and can't be changed here, while name, quantity and cost of
 * each item can.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { type BranchChoice, branchOptions } from '@/core/companyBranches'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { toBase64 } from '@/shared/base64'
import { newId, timeDocumentNumber } from '@/shared/ids'
import { multiplyMoney } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { useSave } from '@/ui/record/useSave'
import { askAtDesk, goodsInQuery } from '../easy-grv/deliveryDesk'
import { PhotoChooser } from '../easy-grv/PhotoChooser'

interface ScanInvoiceProps {
  tenantId: string
  branches: readonly BranchChoice[]
  onClose: () => void
  /**
   * Gets the id from the reply to the save, not the one made on opening.
   */
  onCreated: (grvId: string) => void
}

/**
 * Taken from the type of the function's reply, so a change to that reply shows up here when types
 * are checked.
 */
type Note = FunctionReply<'ocr-grv'>

/**
 * One row of the table, with the gaps of the reply already filled, so that the fields and the line
 * total have no nulls to deal with.
 */
interface Item {
  /**
   * Made here for React and for finding the row again on an edit. It isn't sent with the voucher.
   */
  key: string
  name: string
  quantity: number
  /**
   * Shown in the table but not sent, as a saved line has just name, quantity and cost.
   */
  unit: string
  unitCost: number
  /**
   * Marks a row with "Check this line". It doesn't hold up the save, and the mark stays after an
   * edit.
   */
  uncertain: boolean
}

/** A voucher from the photo of its paper, with the supplier's own words for the goods. */
export function ScanInvoice({ tenantId, branches, onClose, onCreated }: ScanInvoiceProps) {
  // Made once for as long as the dialog is mounted. A second press after a failed save sends the
  // same id and number again, not a new pair, and so does a save after a re-scan.
  const [voucher] = useState(() => ({ id: newId(), number: timeDocumentNumber('GRV') }))
  // "Re-scan" sets this back to null, which hides the table and its button. The old items stay in
  // state until the next successful reading replaces them.
  const [note, setNote] = useState<Note | null>(null)
  const [items, setItems] = useState<readonly Item[]>([])
  // A single branch is taken without asking, and its picker isn't shown. With several, this stays
  // empty and "Create GRV" is disabled until one is chosen.
  const [branchId, setBranchId] = useState(branches.length === 1 ? branches[0]!.id : '')

  // The function takes the image as base64 text, so the whole file is read into memory first. The
  // MIME type goes along separately because the text doesn't carry it.
  const reading = useSave(
    async (photo: File) =>
      callServerFunction('ocr-grv', {
        imageBase64: toBase64(new Uint8Array(await photo.arrayBuffer())),
        mimeType: photo.type,
        tenant_id: tenantId,
      }),
    {
      // The parts are joined by a full stop and an empty note is dropped: "3 items extracted.
      // Second page is blurred", or just "3 items extracted".
      success: ({ line_items, note }) => ({
        title: 'Scan complete',
        description: [`${line_items.length} items extracted`, note].filter(Boolean).join('. '),
      }),
      failure: 'Scan failed',
      // Replaces the rows as a whole, so nothing from an earlier scan is mixed in. A row without a
      // product name takes its description, a missing quantity or cost becomes 0, and a missing
      // unit becomes "each".
      onSaved(read) {
        setNote(read)
        setItems(
          read.line_items.map(({ product_name, description, quantity, unit, unit_cost, uncertain }) => ({
            key: newId(),
            name: product_name || description || '',
            quantity: quantity || 0,
            unit: unit || 'each',
            unitCost: unit_cost || 0,
            uncertain: Boolean(uncertain),
          })),
        )
      },
    },
  )

  // Looks up the supplier first and then saves, as the voucher needs the supplier's id and the
  // paper gives just a name.
  const creating = useSave(
    async () => {
      // The lookup and the save use the same desk, so the supplier is looked for in the branch
      // that the voucher goes to.
      const desk = { branchId, staffId: null }
      // Lower case on both sides of the comparison, so a name printed in capitals still matches.
      const wanted = note?.supplier_name?.toLowerCase()
      // Calls the query function directly, so the list is fetched anew and not taken from the
      // query cache. Without a name on the paper nothing is fetched, and the empty list leads to a
      // null supplier.
      const { suppliers } = wanted ? await goodsInQuery(desk).queryFn() : { suppliers: [] }
      // The first supplier whose name contains the words on the paper is taken: "hill farm" finds
      // "Hill Farm Dairy". It doesn't work the other way round, so "Hill Farm Dairy" on the paper
      // doesn't find a supplier called "Hill Farm", and supplierId is then null.
      return askAtDesk(desk, 'save_goods_in', {
        ...voucher,
        supplierId: suppliers.find(({ name }) => name.toLowerCase().includes(wanted ?? ''))?.id ?? null,
        reference: note?.document_number,
        notes: note?.document_number
          ? `Scanned from invoice ${note.document_number}${note.document_date ? ` dated ${note.document_date}` : ''}`
          : 'Created via OCR scan',
        lines: items.map(({ name, quantity, unitCost }) => ({ name, quantity, unitCost })),
      })
    },
    {
      // The number is the one in the reply, and the count is that of the rows left in the table.
      success: ({ number }) => ({
        title: 'GRV created',
        description: `${number} with ${items.length} line items from scan`,
      }),
      failure: 'Could not create GRV',
      refresh: ['grv_headers'],
      // Closing is left to the caller, as nothing in here unmounts the dialog after a save.
      onSaved: ({ id }) => onCreated(id),
    },
  )

  // Finds the row by its key and not by identity, because each edit puts a new object in its
  // place. Working from the latest rows lets two edits made before a render both count.
  const change = (item: Item, changes: Partial<Item>) =>
    setItems((now) => now.map((other) => (other.key === item.key ? { ...other, ...changes } : other)))

  // Open for as long as it is mounted, so onClose has to make the caller take it away. Escape and
  // "Cancel" both end there.
  return (
    <Dialog open onOpenChange={(open) => open || onClose()}>
      <DialogContent className="sm:max-w-4xl">
        <DialogHeader>
          <DialogTitle>Scan Delivery Note / Invoice</DialogTitle>
          <DialogDescription>
            Upload, take a photo, or paste an image of a delivery note or supplier invoice. AI will extract
            the line items automatically.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-5">
          {!note && (
            <PhotoChooser
              isReading={reading.isPending}
              onPhoto={reading.mutate}
              words={['Take Photo', 'Upload File']}
              reading={
                <>
                  <span className="font-medium">Scanning document...</span>
                  <span className="text-muted-foreground text-xs">
                    AI is extracting line items from your image
                  </span>
                </>
              }
            >
              <span className="font-medium">Drop an image here, click to upload, or paste (Ctrl+V)</span>
              <span className="text-muted-foreground text-xs">Supports JPG, PNG — max 10MB</span>
            </PhotoChooser>
          )}
          {note && (
            <>
              <Facts
                facts={[
                  { label: 'Supplier', value: note.supplier_name },
                  { label: 'Invoice #', value: note.document_number },
                  { label: 'Date', value: note.document_date },
                ].filter(({ value }) => value)}
              />
              {branches.length > 1 && (
                <Field label="Assign to Branch" className="max-w-80">
                  {(aria) => (
                    <Select
                      {...aria}
                      placeholder="Select branch"
                      options={branchOptions(branches)}
                      value={branchId}
                      onValueChange={setBranchId}
                    />
                  )}
                </Field>
              )}
              <Table>
                <TableHeader>
                  <TableRow>
                    <TableHead>{`Extracted Line Items (${items.length})`}</TableHead>
                    <TableHead numeric>Qty</TableHead>
                    <TableHead>Unit</TableHead>
                    <TableHead numeric>Unit Cost</TableHead>
                    <TableHead numeric>Line Total</TableHead>
                    <TableHead className="w-10" />
                  </TableRow>
                </TableHeader>
                <TableBody>
                  {items.map((item) => (
                    <TableRow key={item.key}>
                      <TableCell>
                        <Input
                          aria-label="Product"
                          value={item.name}
                          onValueChange={(name) => change(item, { name })}
                        />
                        {item.uncertain && <span className="text-warning text-xs">Check this line</span>}
                      </TableCell>
                      <TableCell numeric>
                        <NumberField
                          aria-label={`Quantity of ${item.name}`}
                          className="w-20"
                          decimals={3}
                          trimZeros
                          value={item.quantity}
                          onValueChange={(quantity) => change(item, { quantity: quantity ?? 0 })}
                        />
                      </TableCell>
                      <TableCell>{item.unit}</TableCell>
                      <TableCell numeric>
                        <NumberField
                          aria-label={`Unit cost of ${item.name}`}
                          className="w-24"
                          min={0}
                          value={item.unitCost}
                          onValueChange={(unitCost) => change(item, { unitCost: unitCost ?? 0 })}
                        />
                      </TableCell>
                      <TableCell numeric>{money(multiplyMoney(item.unitCost, item.quantity))}</TableCell>
                      <TableCell>
                        <Button
                          size="icon"
                          variant="ghost"
                          aria-label={`Remove ${item.name}`}
                          onClick={() => setItems(items.filter((other) => other !== item))}
                        >
                          <X />
                        </Button>
                      </TableCell>
                    </TableRow>
                  ))}
                </TableBody>
              </Table>
              <p className="flex flex-wrap justify-end gap-x-6 tabular-nums">
                {note.subtotal && <span>{`Subtotal: ${money(note.subtotal)}`}</span>}
                {note.vat_total && <span>{`VAT: ${money(note.vat_total)}`}</span>}
                {note.grand_total && <b>{`Total: ${money(note.grand_total)}`}</b>}
              </p>
            </>
          )}
        </DialogBody>
        <DialogFooter>
          {note && (
            <Button variant="ghost" className="sm:mr-auto" onClick={() => setNote(null)}>
              Re-scan
            </Button>
          )}
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          {note && (
            <Button
              disabled={creating.isPending || !branchId || items.length === 0}
              onClick={() => creating.mutate()}
            >
              Create GRV
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
