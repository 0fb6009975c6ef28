/*
 * Creates register entries from the stock movements between two dates, and lists the movements
 * that still need a buyer filled in by hand. Generating sends only the store and the two dates.
 * The open matters come from a query of their own, so the list is there before anything is
 * generated and isn't narrowed by the dates. Choosing a movement from it opens the entry form on
 * top, for that movement's own register.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { day } from '@/shared/officeText'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { OpenMattersNotice } from './OpenMattersNotice'
import { RegisterEntryForm } from './RegisterEntryForm'
import {
  generateEntries,
  type Movement,
  openMattersQuery,
  partyOf,
  SHOWS_ENTRIES,
  type Store,
  subjectOf,
} from './registers'

/** Enters what has come and gone, and asks for the buyers whom no document names. */
export function GenerateEntries({ store, onClose }: { store: Store; onClose: () => void }) {
  // The range covers the last 30 days and today: on 2024-03-31 it starts at 2024-03-01. Passing a
  // function means it is worked out only when the dialog opens.
  const [from, setFrom] = useState(() => addDays(sastDateString(), -30))
  const [to, setTo] = useState(sastDateString)
  // Holds the whole movement and not just its id, since the form needs its register and details.
  // Null keeps the second dialog closed.
  const [movement, setMovement] = useState<Movement | null>(null)
  // The same query as in the certification dialog, asked by branch, so its answer covers all
  // registers of the store.
  const { data: matters, error, refetch } = useQuery(openMattersQuery(store.branchId))
  // Runs with the dates as they stand at the click; the button is disabled while either is empty
  // or a run is still going. A count of 0 is a success too and reads "Nothing was new", as when
  // the same range is generated twice.
  const generating = useSave(() => generateEntries(store, from, to), {
    success: (entered) => ({
      title: 'Entries generated from movements',
      description: entered ? `${entered} new` : 'Nothing was new',
    }),
    refresh: SHOWS_ENTRIES,
    // Stays open while movements wait for a buyer, so that they can be filled in straight away.
    // With none waiting, or when the open matters never loaded, there is nothing left to do here
    // and the dialog closes.
    onSaved: () => (matters?.movements.length ? undefined : onClose()),
  })
  // The entry form sits beside the first dialog and not inside it, so closing the form clears only
  // the chosen movement and returns to the list. In the list a party of '—' means that none is
  // known, and it is left out of the line together with its comma. The notice below follows the
  // end date as it is changed.
  return (
    <>
      <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
        <DialogContent className="sm:max-w-xl">
          <DialogHeader>
            <DialogTitle>Generate entries from movements</DialogTitle>
            <DialogDescription>
              Reads received/sold events from stock movements and creates register rows. Idempotent — existing
              rows are not duplicated.
            </DialogDescription>
          </DialogHeader>
          <DialogBody className="grid gap-4">
            <div className="grid gap-4 sm:grid-cols-2">
              <Field label="From">
                {(field) => <DateField {...field} value={from} onValueChange={setFrom} />}
              </Field>
              <Field label="To">{(field) => <DateField {...field} value={to} onValueChange={setTo} />}</Field>
            </div>
            {error && <LoadError what="What the registers wait for" error={error} onRetry={refetch} />}
            {matters && matters.movements.length > 0 && (
              <Section
                title="The buyer is not on record"
                note="A till knows no identity numbers. Fill in who it was: each of these is entered once."
              >
                <ul className="divide-y divide-hairline border-y">
                  {matters.movements.map((each) => (
                    <li key={each.source_event_id} className="flex items-center gap-4 py-1.5">
                      <span className="min-w-0 grow">
                        {subjectOf(each)} {each.serial_numbers?.join(', ')}
                        <span className="block text-muted-foreground text-xs">
                          {day(each.happened_on)}, {each.direction === 'debit' ? 'came back' : 'sold'}
                          {partyOf(each) === '—' ? '' : `, ${partyOf(each)}`}
                        </span>
                      </span>
                      <Button size="sm" variant="outline" onClick={() => setMovement(each)}>
                        Fill in
                      </Button>
                    </li>
                  ))}
                </ul>
              </Section>
            )}
            <OpenMattersNotice matters={matters} until={to} />
          </DialogBody>
          <DialogFooter>
            <Button variant="outline" onClick={onClose}>
              Cancel
            </Button>
            <Button disabled={generating.isPending || !from || !to} onClick={() => generating.mutate()}>
              Generate
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <FormDialog open={movement !== null} onClose={() => setMovement(null)} className="sm:max-w-2xl">
        {movement && <RegisterEntryForm store={store} type={movement.register_type} movement={movement} />}
      </FormDialog>
    </>
  )
}
