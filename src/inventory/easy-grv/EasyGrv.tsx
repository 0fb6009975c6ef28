/*
 * Captures the goods of one delivery and saves them as a draft voucher. Scanning, photo and typing
 * all go through add, which extends the same lines and notes the way of capture. Supplier and
 * reference together drive a lookup for an earlier voucher, which must be confirmed as another
 * delivery before save starts the request. Header, lines and a record of the capture go to the
 * backend together, after which the leave guard is released and the parent learns the id.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type BranchChoice, branchOptions } from '@/core/companyBranches'
import { newId, timeDocumentNumber } from '@/shared/ids'
import { sastDateString } from '@/shared/tradingDay'
import { SupplierPicker } from '@/suppliers/SupplierPicker'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { Select } from '@/ui/fields/Select'
import { DialogBody, DialogFooter } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { type CloseGuard, useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { useSettled } from '@/ui/useSettled'
import { DraftLines } from './DraftLines'
import { addGoods, type Capture, type DraftLine, type Goods, isCostFlagged } from './delivery'
import { askAtDesk, type DeliveryDesk, goodsInQuery, suppliersAtDesk } from './deliveryDesk'
import { PhotoGoods } from './PhotoGoods'
import { ScanGoods } from './ScanGoods'
import { TypeGoods } from './TypeGoods'

export interface EasyGrvProps {
  desk: DeliveryDesk
  /** Where more than one branch may receive. */
  branches?: readonly BranchChoice[]
  /**
   * Belongs with branches: the branch lives in the parent, and the picker shows a new one only
   * once desk has changed.
   */
  onBranch?: (branchId: string) => void
  /**
   * Made by the parent, which asks it when the dialog is closed by other ways than Cancel.
   */
  guard: CloseGuard
  onCancel: () => void
  /** A draft stands, which moves no stock until it is received. */
  onCreated: (grvId: string) => void
}

const NO_ORDER = ''

interface ReceivingBranchProps {
  branches: readonly BranchChoice[]
  value: string
  onValueChange?: (branchId: string) => void
  hint?: string
}

/**
 * Stands on its own too, for asking the branch before there is a desk. The remaining props, value
 * and onValueChange, go straight to the select.
 */
export function ReceivingBranch({ branches, hint, ...props }: ReceivingBranchProps) {
  return (
    <Field label="Branch" hint={hint}>
      {(aria) => (
        <Select {...aria} {...props} placeholder="Select branch" options={branchOptions(branches)} />
      )}
    </Field>
  )
}

/** The inside of a dialog. Captures a delivery while it is carried in: by scanning, from the photo of its note, or by typing. */
export function EasyGrv({ desk, branches, onBranch, guard, onCancel, onCreated }: EasyGrvProps) {
  // Undefined until loaded, which leaves the list of purchase orders empty; the other fields can
  // be filled meanwhile.
  const { data: setup } = useQuery(goodsInQuery(desk))
  // Kept until an answer is there, so that a repeat makes no second voucher.
  const [voucher] = useState(() => ({ id: newId(), number: timeDocumentNumber('GRV') }))
  const [supplierId, setSupplierId] = useState('')
  // A number read from a photo fills this only while it is empty, so what somebody typed is not
  // overwritten.
  const [reference, setReference] = useState('')
  // Starts with the day on which the form is first shown, and does not move on at midnight.
  const [receivedDate, setReceivedDate] = useState(sastDateString())
  // The choice as made. What is shown and sent is order further down, so a choice that no longer
  // fits the supplier lapses, and returns if the supplier is changed back.
  const [orderId, setOrderId] = useState(NO_ORDER)
  /** The voucher of which somebody has said that it is another delivery. */
  const [confirmed, setConfirmed] = useState<string | null>(null)
  const [lines, setLines] = useState<readonly DraftLine[]>([])
  // Each way of capture once, in the order of first use: scan, ocr, scan is noted as "scan + ocr".
  // Removing lines takes none away.
  const [modes, setModes] = useState<readonly Capture[]>([])
  // Only the size and time of the latest photo, not the picture itself: 204800 bytes are kept as
  // 200 KB, and a second photo replaces the first.
  const [photo, setPhoto] = useState<{ size_kb: number; at: string } | null>(null)
  // There is something to lose from the first line on; a supplier or reference alone does not
  // count.
  const { mayLeave, letGo } = useLeaveGuard(lines.length > 0, guard)

  // The one way in for the three tabs. Both setters work from the latest state, so two quick scans
  // do not overwrite each other. Scanning gives no unitCost, which then reaches addGoods as
  // undefined.
  function add(source: Capture, goods: Goods, quantity: number, unitCost?: number | null) {
    setLines((now) => addGoods(now, goods, { quantity, unitCost, source }))
    setModes((now) => (now.includes(source) ? now : [...now, source]))
  }

  // Reads order, same and isDuplicate, which are declared further down, so this function must not
  // run while the component renders. It is started from save, when they have their values.
  const saving = useSave(
    () =>
      askAtDesk(desk, 'save_goods_in', {
        ...voucher,
        supplierId,
        reference,
        receivedDate,
        purchaseOrderId: order || null,
        notes: `Easy GRV — captured via ${modes.join(' + ') || 'manual'}`,
        lines: lines.map(({ goods, quantity, unitCost, source }) => ({
          productId: goods.id,
          name: goods.name,
          quantity,
          unitCost,
          note: `Easy GRV (${source})`,
        })),
        capture: {
          modes: [...modes],
          duplicate_reference_override: isDuplicate ? (same?.number ?? null) : null,
          cost_flags: lines.filter(isCostFlagged).length,
          capture_photos: photo ? [photo] : [],
        },
      }),
    {
      success: ({ number }) => ({
        title: `Draft ${number} created`,
        description: lines.some(({ goods }) => goods.tracking_mode === 'serial')
          ? 'Capture serial numbers before receiving.'
          : 'Check the lines and press Receive to post stock.',
      }),
      failure: 'Could not create GRV',
      refresh: ['grv_headers'],
      // The lines are still in state after saving, so the guard is let go before onCreated, which
      // may close the dialog.
      onSaved({ id }) {
        letGo()
        onCreated(id)
      },
    },
  )

  const wanted = useSettled(reference.trim())
  // Asks once there are both a supplier and a reference. Both are in the key, so a change of
  // either starts a lookup of its own instead of reusing the answer for another supplier.
  const { data: same } = useQuery({
    queryKey: ['grv_headers', 'same-delivery', voucher.id, supplierId, wanted],
    queryFn: async () =>
      (await askAtDesk(desk, 'find_same_delivery', { id: voucher.id, supplierId, reference: wanted })).same,
    enabled: Boolean(supplierId && wanted),
  })
  // Looks at the field itself besides the answer: wanted may lag behind it, and clearing the
  // reference ends the warning at once.
  const isDuplicate = Boolean(same && supplierId && reference.trim())

  function save() {
    if (!supplierId) return notify.error('Supplier required', { description: 'Choose the supplier.' })
    // The tick is compared by number. Somebody who confirmed a voucher GRV-1 and then enters a
    // reference found on GRV-2 has to confirm again.
    if (isDuplicate && confirmed !== same?.number) {
      return notify.error(`Reference already on ${same?.number}. Tick the confirmation to continue.`)
    }
    saving.mutate()
  }

  const serials = lines.filter(({ goods }) => goods.tracking_mode === 'serial').length
  // Before a supplier is chosen, orders of any supplier are offered; afterwards his own and those
  // that name none.
  const orders = (setup?.orders ?? []).filter(
    ({ supplier_id }) => !supplierId || !supplier_id || supplier_id === supplierId,
  )
  // Chosen for another supplier, it is no longer offered.
  const order = orders.some(({ id }) => id === orderId) ? orderId : NO_ORDER
  return (
    <>
      <DialogBody className="grid content-start gap-5">
        <div className="grid gap-3 sm:grid-cols-2 lg:grid-cols-5">
          {branches && <ReceivingBranch branches={branches} value={desk.branchId} onValueChange={onBranch} />}
          <Field label="Supplier">
            {(aria) => (
              <SupplierPicker
                {...aria}
                source={suppliersAtDesk(desk)}
                value={supplierId}
                onValueChange={setSupplierId}
              />
            )}
          </Field>
          <Field label="Supplier ref / invoice #">
            {(aria) => (
              <Input
                {...aria}
                autoComplete="off"
                placeholder="DN-12345"
                value={reference}
                onValueChange={setReference}
              />
            )}
          </Field>
          <Field label="Received date">
            {(aria) => <DateField {...aria} value={receivedDate} onValueChange={setReceivedDate} />}
          </Field>
          <Field label="Against PO (optional)">
            {(aria) => (
              <Select
                {...aria}
                options={[
                  { value: NO_ORDER, label: 'No PO' },
                  ...orders.map(({ id, po_number }) => ({ value: id, label: po_number ?? 'No number' })),
                ]}
                value={order}
                onValueChange={setOrderId}
              />
            )}
          </Field>
        </div>

        {isDuplicate && (
          <Alert variant="warning" title="Possible duplicate delivery">
            {`Reference “${reference.trim()}” is already on ${same?.number} (${same?.status}) for this supplier.`}
            <Label className="mt-2 flex items-center gap-2">
              <Checkbox
                checked={confirmed === same?.number}
                onCheckedChange={(checked) => setConfirmed(checked === true ? (same?.number ?? null) : null)}
              />
              I have checked — this is a separate delivery, continue anyway
            </Label>
          </Alert>
        )}

        <Tabs defaultValue="scan">
          <TabsList>
            <TabsTrigger value="scan">Scan &amp; Go</TabsTrigger>
            <TabsTrigger value="photo">Photo / Paste</TabsTrigger>
            <TabsTrigger value="manual">Quick manual</TabsTrigger>
          </TabsList>
          <TabsContent value="scan">
            <ScanGoods desk={desk} onGoods={(goods, quantity) => add('scan', goods, quantity)} />
          </TabsContent>
          <TabsContent value="photo">
            <PhotoGoods
              desk={desk}
              onNumber={(number) => setReference((now) => now || number)}
              onPhoto={({ size }) =>
                setPhoto({ size_kb: Math.round(size / 1024), at: new Date().toISOString() })
              }
              onGoods={(goods, quantity, unitCost) => add('ocr', goods, quantity, unitCost)}
            />
          </TabsContent>
          <TabsContent value="manual">
            <TypeGoods
              desk={desk}
              onGoods={(goods, quantity, unitCost) => add('manual', goods, quantity, unitCost)}
            />
          </TabsContent>
        </Tabs>
        <DraftLines lines={lines} onChange={setLines} />
      </DialogBody>
      <DialogFooter className="sm:items-center">
        <p className="mr-auto text-muted-foreground text-xs">
          {serials > 0
            ? 'Serial-tracked lines still require serial capture before Receive.'
            : 'Saving creates a draft — stock only moves when you press Receive.'}
        </p>
        <Button variant="outline" onClick={async () => (await mayLeave()) && onCancel()}>
          Cancel
        </Button>
        <Button disabled={saving.isPending || lines.length === 0} onClick={save}>
          {saving.isPending ? 'Creating…' : 'Create draft GRV'}
        </Button>
      </DialogFooter>
    </>
  )
}
