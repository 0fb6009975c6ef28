/*
 * Deletes a company for good after its name has been typed, and stays open to tell how it went.
 * The dialog has three faces: the name field, the same with progress below it while deleteClient
 * runs, and the report once there is one. Which one is drawn follows from the state of the save
 * alone. While the deletion runs, neither the buttons nor the dialog's own ways of closing have
 * any effect.
 */
import { CircleCheck, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Progress } from '@/ui/figures/Progress'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { type Client, LISTS_OF_CLIENTS } from './clients'
import { type DeletionProgress, type DeletionReport, deleteClient, isConfirmedBy } from './deletion'

/**
 * The dialog has no closed state of its own: the parent mounts it to open it and takes it away in
 * onClose.
 */
interface DeleteClientDialogProps {
  client: Client
  onClose: () => void
}

export function DeleteClientDialog({ client: { id, name }, onClose }: DeleteClientDialogProps) {
  const [typed, setTyped] = useState('')
  // Stays null until a pass has ended with work left, so a deletion that is done in the first pass
  // never sets it.
  const [progress, setProgress] = useState<DeletionProgress | null>(null)
  // setProgress is called by deleteClient after each unfinished pass with a fresh copy of the log,
  // which is what makes React draw the new lines.
  const deletion = useSave(() => deleteClient(id, setProgress), {
    refresh: LISTS_OF_CLIENTS,
    // The deletion went through in both cases. is_clean tells only whether the server's check
    // found nothing left over, which decides the tone of the message.
    onSaved({ verification }) {
      if (verification.is_clean) {
        notify.success(`Customer "${name}" and all related data deleted successfully`)
      } else {
        notify.warning('Customer deleted but some orphan records may remain. Check the report.')
      }
    },
  })
  // The report is the result of the save, so it is undefined before the end and also when a run
  // fails. The name field then remains, with its text, for another try.
  const { data: report, isPending } = deletion
  // Both sides are normalised first, so " karoo deli " confirms "Karoo  Deli", since both become
  // "karoo deli".
  const isConfirmed = isConfirmedBy(typed, name)
  // Enter in the field calls this directly and passes by the disabled button, so both conditions
  // are tested here as well.
  const begin = () => isConfirmed && !isPending && deletion.mutate()

  // Requests to close are swallowed while the deletion runs, because the loop that asks the server
  // for the next pass lives in this window.
  return (
    <Dialog open onOpenChange={() => isPending || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Delete Customer Permanently</DialogTitle>
          <DialogDescription>
            This will permanently delete <strong className="text-foreground">{name.trim()}</strong> and ALL
            related data including branches, products, sales, stock, finance records, users, terminals, and
            subscriptions. This cannot be undone.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-4">
          {report ? (
            <Report {...report} />
          ) : (
            <>
              <Field label={`Type ${name.trim()} to confirm:`}>
                {(aria) => (
                  <Input
                    {...aria}
                    value={typed}
                    onValueChange={setTyped}
                    onEnter={begin}
                    disabled={isPending}
                    autoComplete="off"
                    placeholder="Type customer name to confirm"
                  />
                )}
              </Field>
              {isPending && <Under progress={progress} name={name} />}
            </>
          )}
        </DialogBody>
        <DialogFooter>
          {report ? (
            <Button onClick={onClose}>Close</Button>
          ) : (
            <>
              <Button variant="outline" disabled={isPending} onClick={onClose}>
                Cancel
              </Button>
              <Button variant="destructive" disabled={!isConfirmed || isPending} onClick={begin}>
                {isPending ? 'Deleting...' : 'Delete Everything'}
              </Button>
            </>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The total is not known, only the sales that are left, so the bar gets no value. With no progress
 * yet, or with 0 sales left, the sentence about sales is left out.
 */
function Under({ progress, name }: { progress: DeletionProgress | null; name: string }) {
  return (
    <div className="grid gap-2" aria-live="polite">
      <Progress label={`Deleting ${name}`} value={null} />
      <p className="text-muted-foreground text-xs">
        {progress?.salesLeft ? `${count(progress.salesLeft)} sales left. ` : ''}
        Leave this window open. If it closes, delete the customer once more to go on.
      </p>
      <Lines lines={progress?.log ?? []} />
    </div>
  )
}

/**
 * Shows the outcome of a finished deletion: the joined log of all passes, then the errors and the
 * leftovers that the last reply named.
 */
function Report({ verification: { is_clean, remaining_records }, log, errors }: DeletionReport) {
  // Turns the record of table names and row counts into pairs, so { sales: 2 } is shown as "sales:
  // 2 rows". With no entries the heading is left out too.
  const remaining = Object.entries(remaining_records)
  const Mark = is_clean ? CircleCheck : TriangleAlert
  return (
    <div className="grid gap-3">
      <p className="flex items-center gap-2 font-medium">
        <Mark aria-hidden className="size-4 shrink-0" />
        {is_clean ? 'All data cleaned' : 'Some records may remain'}
      </p>
      <Lines lines={log} />
      <Lines lines={errors.map((error) => `⚠ ${error}`)} />
      {remaining.length > 0 && (
        <div>
          <p className="font-medium">Remaining:</p>
          <Lines lines={remaining.map(([table, rows]) => `${table}: ${rows} rows`)} />
        </div>
      )}
    </div>
  )
}

/**
 * With no lines it gives false, which React draws as nothing, so callers can pass an empty log
 * without a check.
 */
const Lines = ({ lines }: { lines: readonly string[] }) =>
  lines.length > 0 && (
    <ul className="max-h-60 overflow-y-auto text-muted-foreground text-xs">
      {lines.map((line, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two branches may have the same name, and lines are only added
        <li key={place}>{line}</li>
      ))}
    </ul>
  )
