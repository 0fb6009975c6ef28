/*
 * Draws a sample receipt from the unsaved fields and can print the same commands as a test. The
 * typed values are laid over the stored design, sampleReceipt turns them into a receipt, and that
 * becomes printer commands with the logo in front. PaperPreview and the test print get the same
 * string.
 */
import { useQuery } from '@tanstack/react-query'
import { Printer } from 'lucide-react'
import { useDeferredValue, useMemo } from 'react'
import { type Control, useWatch } from 'react-hook-form'
import { columnsOnPaper } from '@/device/settings/terminalSettings'
import type { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import type { FormValues } from '@/ui/record/formValues'
import { useSave } from '@/ui/record/useSave'
import { buildEscposLogoRaster } from '../escpos/escposRaster'
import { generateReceiptCommands } from '../receipts/receiptCommands'
import { LOGO_WIDTH } from '../transports/sendToPrinter'
import { PaperPreview } from './PaperPreview'
import { printSample } from './printSample'
import { type FoundDesign, type receiptSchema, sampleReceipt } from './receiptDesign'

export type ReceiptFormValues = FormValues<typeof receiptSchema>
export type ReceiptControl = Control<ReceiptFormValues, unknown, z.output<typeof receiptSchema>>

interface ReceiptPreviewProps extends Pick<FoundDesign, 'design' | 'shop'> {
  control: ReceiptControl
}

/** The receipt that the next customer gets, once what stands in the fields is saved. */
export function ReceiptPreview({ control, design, shop }: ReceiptPreviewProps) {
  // Deferred, so that typing doesn't wait for the receipt to be drawn.
  const typed = useDeferredValue(useWatch({ control }))
  const receipt = useMemo(
    () => sampleReceipt({ ...design, ...(typed as ReceiptFormValues) }, shop),
    [design, typed, shop],
  )
  // While the logo loads it is an empty string, as it is when the picture can't be read.
  // `isSuccess` tells the two apart, so the note about an unreadable logo doesn't appear during
  // loading.
  const { logoUrl } = receipt
  const { data: logo = '', isSuccess } = useQuery({
    queryKey: ['receipt-logo', logoUrl],
    queryFn: () => buildEscposLogoRaster(logoUrl, LOGO_WIDTH),
    enabled: logoUrl !== undefined,
  })
  // An empty width or 0 is drawn as 80mm.
  const paperWidth = typed.paper_width || 80
  const columns = columnsOnPaper(paperWidth)
  // The check on logoUrl leaves the raster out when the receipt has no logo.
  const commands = (logoUrl ? logo : '') + generateReceiptCommands(receipt, columns)
  const print = useSave(() => printSample(shop.branchId!, receipt, commands), { onSaved: notify.success })
  return (
    <PaperPreview
      title="Receipt Preview"
      commands={commands}
      columns={columns}
      note={
        logoUrl && isSuccess && !logo
          ? 'The logo can’t be read: receipts print without it'
          : `${paperWidth}mm thermal receipt preview`
      }
      action={
        <Button size="sm" variant="outline" disabled={print.isPending} onClick={() => print.mutate()}>
          <Printer /> {print.isPending ? 'Printing...' : 'Print Test'}
        </Button>
      }
    />
  )
}
