import { useState } from 'react'
import { storedJson } from '@/shared/stored'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import {
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { EFT_LAYOUTS, exportPayRunEft } from './bankFile'
import type { EftLayout } from './eftExport'
import type { PayRun } from './payRuns'

/** A company pays from one bank, whose form of the file holds the next time too. */
const LAYOUT_KEY = 'payroll_eft_layout'

/** The file by which the bank pays the people of a run. */
export function BankFileDialog({ run, onClose }: { run: PayRun | null; onClose: () => void }) {
  const [layout, setLayout] = useState(() => storedJson<EftLayout>(LAYOUT_KEY, 'generic'))
  const [missing, setMissing] = useState<readonly string[]>([])
  const exporting = useSave((from: PayRun) => exportPayRunEft(from, layout), {
    refresh: ['hr_pay_runs', 'hr_payslips'],
    onSaved(taken) {
      if (!taken) return
      if (taken.payments > 0)
        notify.success(`Downloaded EFT file for ${taken.payments} payment${taken.payments === 1 ? '' : 's'}`)
      setMissing(taken.missing)
      if (taken.missing.length === 0) onClose()
    },
  })

  function choose(next: EftLayout) {
    setLayout(next)
    try {
      localStorage.setItem(LAYOUT_KEY, JSON.stringify(next))
    } catch {
      // It holds until the page is closed.
    }
  }
  function close() {
    setMissing([])
    onClose()
  }
  return (
    <Dialog open={run !== null} onOpenChange={(open) => open || close()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Bank File{run && ` of ${run.run_number}`}</DialogTitle>
          <DialogDescription>
            Everybody who is paid by EFT. The run counts as paid from then on, and can’t be worked out anew.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-4">
          <Field label="Bank that pays">
            {(field) => <Select {...field} value={layout} onValueChange={choose} options={EFT_LAYOUTS} />}
          </Field>
          {missing.length > 0 && (
            <Alert variant="warning" title="Not in the file, for want of a bank account">
              <p className="max-h-32 overflow-y-auto">{missing.join(', ')}</p>
              <p>Once they have one, they come with the next file of this run.</p>
            </Alert>
          )}
        </DialogBody>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">Close</Button>
          </DialogClose>
          <Button disabled={exporting.isPending} onClick={() => run && exporting.mutate(run)}>
            {exporting.isPending ? 'Downloading...' : 'Download'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
