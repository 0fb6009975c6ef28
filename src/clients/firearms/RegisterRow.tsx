/*
 * Shows one register row in full, read-only, in a dialog. The entry comes complete from the parent
 * and nothing is fetched here; helpers of the registers module put its subject, counterparty, note
 * and signature into words. Closing and correcting are both handed back to the parent through
 * callbacks.
 */
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { DIRECTIONS, noteOf, partyOf, type RegisterEntry, signatureOf, subjectOf } from './registers'

interface RegisterRowProps {
  /**
   * Firearms and ammunition rows share this type but fill different columns, hence the fallback
   * from calibre to ammo_calibre.
   */
  entry: RegisterEntry
  /** Absent for who may not, and for a row that was corrected before. */
  onCorrect?: () => void
  /**
   * Has to stop rendering the dialog, which is open for as long as it is mounted.
   */
  onClose: () => void
}

/** All that a row says. */
export function RegisterRow({ entry, onCorrect, onClose }: RegisterRowProps) {
  // The dashes hang on || rather than ??, because an empty text must give one too. A row with an
  // empty list of serial numbers joins to an empty text and so also shows a dash. The ID number
  // goes before the registration number where a row has both.
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>
            Row {entry.entry_seq}, page {entry.page_no}
          </DialogTitle>
        </DialogHeader>
        <DialogBody>
          <Facts
            facts={[
              { label: 'Date', value: day(entry.entry_date) },
              { label: 'Direction', value: DIRECTIONS.find(({ value }) => value === entry.direction)?.label },
              { label: 'Subject', value: subjectOf(entry) },
              { label: 'Calibre', value: entry.calibre || entry.ammo_calibre || '—' },
              { label: 'Serial numbers', value: entry.serial_numbers?.join(', ') || '—' },
              { label: 'Counterparty', value: partyOf(entry) },
              {
                label: 'ID / registration',
                value: entry.party_id_number || entry.party_registration_no || '—',
              },
              { label: 'Note', value: noteOf(entry) || '—' },
              { label: 'Signature', value: signatureOf(entry.signature_mode) },
              { label: 'Recorded by', value: entry.recorded_by_name || '—' },
              { label: 'Recorded at', value: dateTime(entry.created_at) },
            ]}
          />
          <p className="mt-3 break-all text-muted-foreground text-xs">Hash {entry.row_hash}</p>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Close
          </Button>
          {onCorrect && <Button onClick={onCorrect}>Correct</Button>}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
