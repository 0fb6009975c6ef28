/*
 * Edits the receipt design of a branch or of the company. DesignerPage supplies the owner,
 * RecordPage reads the design with the shop's details, and DesignForm puts both into a form whose
 * single control is shared by the fields and the preview. What is typed therefore reaches the
 * preview without being saved.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { ReceiptTemplate } from '../receiptTemplate'
import { DesignerPage, type DesignPlace, reachOfDesign } from './DesignerPage'
import { ReceiptFields } from './ReceiptFields'
import { ReceiptPreview } from './ReceiptPreview'
import { type FoundDesign, readReceiptDesign, receiptSchema, saveReceiptDesign } from './receiptDesign'

const TITLE = 'Receipt Designer'

export default function ReceiptDesigner() {
  return (
    <DesignerPage title={TITLE} nowhere="Please select a customer to manage receipt templates">
      {(place) => {
        const { owner, branchId, userId } = place
        // The opened branch is in the key beside the owner's id because the read depends on it
        // too: the company's design comes with the details of the branch it is viewed from.
        return (
          <RecordPage
            id={owner.branchId ?? 'company'}
            name="receipt design"
            title={TITLE}
            queryKey={['receipt_templates', owner.tenantId, branchId]}
            read={() => readReceiptDesign(owner, branchId, userId)}
          >
            {(found) => found && <DesignForm found={found} place={place} />}
          </RecordPage>
        )
      }}
    </DesignerPage>
  )
}

function DesignForm({ found, place }: { found: FoundDesign; place: DesignPlace }) {
  const { owner, branchName } = place
  const { design, shop, mayChange } = found
  // Governs the preview beside the fields. The one on the Preview tab doesn't depend on it.
  const [isPreviewOpen, setPreviewOpen] = useState(false)
  const form = useRecordForm({
    schema: receiptSchema,
    record: design as ReceiptTemplate,
    save: saveReceiptDesign(owner, branchName),
    success: 'Receipt template saved',
    failure: 'Failed to save template',
    // A till in this browser prints by it at once.
    refresh: ['receipt_templates', 'receipt-template', 'terminal-bootstrap'],
  })
  // A function, since the preview can stand in two places, on a tab and beside the form. Each call
  // makes an element of its own, and both follow the same control, so they can't show different
  // texts.
  const preview = () => <ReceiptPreview control={form.control} design={design} shop={shop} />
  return (
    <RecordForm
      form={form}
      title={TITLE}
      subtitle={
        <>
          Design 80mm thermal printer receipts with custom business details and VAT information.{' '}
          <strong>{reachOfDesign(place, found)}</strong>
        </>
      }
      readOnly={!mayChange}
      saveLabel="Save Template"
    >
      <section className="grid grid-cols-1 gap-x-12 gap-y-6 py-5 lg:grid-cols-[minmax(0,40rem)_minmax(0,22rem)]">
        <div className="min-w-0">
          <ReceiptFields
            control={form.control}
            shop={shop}
            showsLogo={form.watch('show_logo')}
            preview={preview}
          />
          <div className="mt-6 flex justify-end">
            <Button variant="outline" onClick={() => setPreviewOpen(!isPreviewOpen)}>
              {isPreviewOpen ? <EyeOff /> : <Eye />} {isPreviewOpen ? 'Hide' : 'Show'} Preview
            </Button>
          </div>
        </div>
        {isPreviewOpen && preview()}
      </section>
    </RecordForm>
  )
}
