import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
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
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import {
  entryOf,
  GOES_ALONG,
  type JournalEntry,
  mayReverse,
  moduleName,
  reverseEntry,
  sourceOf,
} from './entries'
import { accountPath, useOpenEntry } from './ledgerLinks'

/** The journal entry that the address names, over whatever is open. */
export function JournalEntryDialog() {
  const [params, change] = useAddress()
  const id = params.get('entry')
  const { data: entry, error, refetch } = useQuery({ ...entryOf(id ?? ''), enabled: id !== null })
  const close = () => change((now) => now.delete('entry'))
  return (
    <Dialog open={id !== null} onOpenChange={(isOpen) => isOpen || close()}>
      <DialogContent className="sm:max-w-3xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Journal Entry — {entry?.reference || entry?.entry_number}</DialogTitle>
        </DialogHeader>
        {entry ? (
          <Entry key={entry.id} entry={entry} />
        ) : (
          <DialogBody>
            {error ? (
              <LoadError what="The entry" error={error} onRetry={refetch} />
            ) : entry === null ? (
              <p>This entry is not in the books that you keep.</p>
            ) : (
              <Skeleton className="h-60" />
            )}
          </DialogBody>
        )}
      </DialogContent>
    </Dialog>
  )
}

function Entry({ entry }: { entry: JournalEntry }) {
  const openEntry = useOpenEntry()
  const [reason, setReason] = useState<string | null>(null)
  const reversing = useSave(reverseEntry, {
    success: 'Entry reversed',
    refresh: [
      ...['journal_entries', 'accounts', 'bank_transactions'],
      ...['purchase_invoices', 'creditor_payments', 'grv_headers'],
    ],
    onSaved: () => setReason(null),
  })
  const source = sourceOf(entry)
  const { lines, reversal, reverses_id } = entry
  const total = lines.reduce((sum, { debit }) => sum + debit, 0)
  const other = reversal?.id ?? reverses_id
  const isReversible = mayReverse(entry)
  return (
    <>
      <DialogBody className="grid grid-cols-1 gap-4">
        <Facts
          facts={[
            { label: 'Date', value: day(entry.entry_date) },
            { label: 'Entry #', value: entry.entry_number },
            { label: 'Description', value: entry.description || '—' },
            { label: 'Store', value: entry.branch?.name ?? '—' },
            {
              label: 'Source',
              value: source ? (
                <Link to={source.path} className="underline underline-offset-4">
                  {source.label}
                </Link>
              ) : (
                moduleName(entry.source_module)
              ),
            },
            { label: 'Posted by', value: entry.author?.full_name ?? '—' },
          ]}
        />
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Account</TableHead>
              <TableHead className="max-sm:hidden">Tax Code</TableHead>
              <TableHead numeric>Debit</TableHead>
              <TableHead numeric>Credit</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {lines.map((line) => (
              <TableRow key={line.id}>
                <TableCell>
                  <Link
                    to={accountPath(entry.book_id, line.account_id)}
                    className="underline-offset-4 hover:underline"
                  >
                    {line.account?.account_code} - {line.account?.name}
                  </Link>
                  <span className="block text-muted-foreground text-xs">
                    {[line.description, line.class?.name, line.project?.name].filter(Boolean).join(' · ')}
                  </span>
                </TableCell>
                <TableCell className="max-sm:hidden">{line.tax_code}</TableCell>
                <TableCell numeric>{line.debit ? money(line.debit) : ''}</TableCell>
                <TableCell numeric>{line.credit ? money(line.credit) : ''}</TableCell>
              </TableRow>
            ))}
          </TableBody>
          <TableFooter>
            <TableRow>
              <TableCell>Totals</TableCell>
              <TableCell className="max-sm:hidden" />
              <TableCell numeric>{money(total)}</TableCell>
              <TableCell numeric>{money(total)}</TableCell>
            </TableRow>
          </TableFooter>
        </Table>
        {reason !== null && (
          <Field label="Why is it reversed?" hint={GOES_ALONG[entry.source_type ?? '']} required>
            {(field) => (
              <Input
                {...field}
                value={reason}
                onChange={(event) => setReason(event.target.value)}
                autoComplete="off"
                autoFocus
              />
            )}
          </Field>
        )}
      </DialogBody>
      {(other || isReversible) && (
        <DialogFooter>
          {other && (
            <Button variant="outline" onClick={() => openEntry(other)}>
              {reversal ? `Reversed by ${reversal.entry_number}` : 'Open the reversed entry'}
            </Button>
          )}
          {isReversible &&
            (reason === null ? (
              <Button variant="outline" onClick={() => setReason('')}>
                Reverse
              </Button>
            ) : (
              <Button
                disabled={!reason.trim() || reversing.isPending}
                onClick={() => reversing.mutate({ id: entry.id, reason })}
              >
                Post Reversal
              </Button>
            ))}
        </DialogFooter>
      )}
    </>
  )
}
