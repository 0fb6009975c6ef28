import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { callServerFunction } from '@/core/serverFunctions'
import { toBase64 } from '@/shared/base64'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { buildReportPdf } from './buildReportPdf'
import { signedInEmail } from './signedInEmail'

interface EmailReportDialogProps {
  containerId: string | undefined
  title: string
  onClose: () => void
}

/** Sends a report to one address, drawn as it is now. */
export function EmailReportDialog({ containerId, title, onClose }: EmailReportDialogProps) {
  const [to, setTo] = useState('')
  const { tenantId } = usePortalContext().context
  const sending = useSave(
    async () => {
      if (!to.trim()) throw new Error('Please enter an email address')
      if (!containerId) throw new Error('No report container specified')
      const { blob, period } = await buildReportPdf({
        containerId,
        title,
        generatedBy: await signedInEmail(),
      })
      const pdfBase64 = toBase64(new Uint8Array(await blob.arrayBuffer()))
      // The mail's own date is that of today, whatever days the report is of.
      const reportTitle = [title, period].filter(Boolean).join(', ').slice(0, 200)
      await callServerFunction('send-report-email', { to: to.trim(), tenantId, reportTitle, pdfBase64 })
    },
    { success: () => `Report emailed to ${to.trim()}`, onSaved: onClose },
  )
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <form
          noValidate
          onSubmit={(event) => {
            event.preventDefault()
            sending.mutate()
          }}
        >
          <DialogHeader>
            <DialogTitle>Email Report</DialogTitle>
          </DialogHeader>
          <DialogBody>
            <Field label="Email address" hint={`Send "${title}" to an email address.`}>
              {(field) => (
                <Input
                  {...field}
                  type="email"
                  autoFocus
                  placeholder="owner@example.com"
                  value={to}
                  onChange={(event) => setTo(event.target.value)}
                />
              )}
            </Field>
          </DialogBody>
          <DialogFooter>
            <Button type="button" variant="outline" onClick={onClose}>
              Cancel
            </Button>
            <Button type="submit" disabled={sending.isPending}>
              {sending.isPending ? 'Sending…' : 'Send'}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
