/*
 * Asks for confirmation and then deletes all the demo requests it was given, showing progress
 * meanwhile. The requests are split only for display, into demo companies that go and clients who
 * stay; the deletion receives the whole list. The request list is read again whether the deletion
 * succeeds or fails, and the dialog closes only on success.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { LISTS_OF_CLIENTS } from '@/platform-admin/clients/clients'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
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
import { useSave } from '@/ui/record/useSave'
import { deleteDemoRequests } from './deleteDemoRequests'
import { type DemoRequest, demoRequests } from './errorLog'

/**
 * Gives "1 store", but "0 stores" and "2 stores".
 */
const storesText = (stores: number) => `${count(stores)} ${stores === 1 ? 'store' : 'stores'}`

export function DeleteDemos({
  requests,
  onClose,
}: {
  requests: readonly DemoRequest[]
  onClose: () => void
}) {
  // Handed to `deleteDemoRequests` as its callback for progress. With 3 of 12 done the bar stands
  // at 25.
  const [done, setDone] = useState(0)
  const demos = requests.filter(({ is_demo }) => is_demo)
  // The exact complement of `demos`, so each request is named in one of the two sections and none
  // is deleted unseen.
  const clients = requests.filter(({ is_demo }) => !is_demo)
  const client = useQueryClient()
  // Some may have gone although others couldn't.
  const readAgain = () => client.invalidateQueries({ queryKey: demoRequests.queryKey })
  // `finally` also waits for the promise that `readAgain` returns, so the dialog stays pending
  // until the list has been read again. After a failure the error is still passed on, and
  // `onClose` is not called.
  const deletion = useSave(() => deleteDemoRequests(requests, setDone).finally(readAgain), {
    // Counts all requests, including those of clients who stay and only lose a link.
    success: () => `${count(requests.length)} demo request${requests.length === 1 ? '' : 's'} deleted`,
    failure: 'Failed to delete demo requests',
    refresh: [...LISTS_OF_CLIENTS, 'error_logs'],
    onSaved: onClose,
  })
  const { isPending } = deletion
  return (
    <Dialog open onOpenChange={() => isPending || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Delete all demo creation requests?</DialogTitle>
          <DialogDescription>
            Demo companies go with all that is in them: stores, sales, people and terminals. This cannot be
            undone.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-4">
          {demos.length > 0 && (
            <section>
              <h3 className="font-medium">To be deleted</h3>
              <ul>
                {demos.map(({ id, name, stores }) => (
                  <li key={id} className="flex justify-between gap-4">
                    {name} <span className="text-muted-foreground">{storesText(stores)}</span>
                  </li>
                ))}
              </ul>
            </section>
          )}
          {clients.length > 0 && (
            <section>
              <h3 className="font-medium">Clients who stay, and only lose the link to their demo</h3>
              <p>{clients.map(({ name }) => name).join(', ')}</p>
            </section>
          )}
          {isPending && <Progress label="Deleting demo requests" value={(done / requests.length) * 100} />}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="destructive" disabled={isPending} onClick={() => deletion.mutate()}>
            {isPending ? 'Deleting...' : 'Delete All'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
