/*
 * Settles one line of the bank against the books. A reconciled line shows the entries it stands
 * for and can be opened again. An open line first loads its matches, and both ways of settling it
 * work from that one answer: MatchEntries ties it to ledger lines that exist, PostLine writes a
 * new entry. Saving in either of them, or reopening, refreshes what AFTER_POSTING names and then
 * closes the dialog through onClose. The caller owns the line, so setting it to null is what
 * closes the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Label } from '@/ui/fields/Label'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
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
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { accountOptions, postingAccountsOf } from '../ledger/accounts'
import { storesOfBook } from '../ledger/books'
import { useOpenEntry } from '../ledger/ledgerLinks'
import {
  AFTER_POSTING,
  type BankLine,
  type Clearing,
  entriesOfLine,
  isClearing,
  type LineMatches,
  matchesOf,
  matchLine,
  postBankTransaction,
  reopenLine,
} from './banking'

/**
 * A null line means that the dialog is closed; there is no separate flag for it.
 */
interface ReconcileDialogProps {
  bookId: string
  line: BankLine | null
  onClose: () => void
}

/** One line of the bank's: what the books have for it, or else where it shall be posted. */
export function ReconcileDialog({ bookId, line, onClose }: ReconcileDialogProps) {
  // Openness is derived from the line, so the dialog can only ask to be closed: onOpenChange
  // passes a false on to onClose and ignores a true. Pending is keyed by the line's id, which
  // drops the ticks, account, store and fee of one line when another takes its place.
  return (
    <Dialog open={line !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        {line && (
          <>
            <DialogHeader>
              <DialogTitle>{line.description}</DialogTitle>
            </DialogHeader>
            {line.is_reconciled ? (
              <Reconciled line={line} onClose={onClose} />
            ) : (
              <Pending key={line.id} bookId={bookId} line={line} onClose={onClose} />
            )}
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}

/**
 * The sign picks the label: -250 reads "Money out", while 250 and also 0 read "Money in". A
 * missing or empty reference leaves its row out instead of showing a blank one.
 */
function LineFacts({ line }: { line: BankLine }) {
  return (
    <Facts
      facts={[
        { label: 'Date', value: day(line.transaction_date) },
        { label: line.amount < 0 ? 'Money out' : 'Money in', value: money(line.amount) },
        ...(line.reference ? [{ label: 'Reference', value: line.reference }] : []),
      ]}
    />
  )
}

/**
 * Rendered for reconciled lines alone, so its button, whatever the label says, goes one way: it
 * reopens the line.
 */
function Reconciled({ line, onClose }: { line: BankLine; onClose: () => void }) {
  const openEntry = useOpenEntry()
  const { data: entries, error, refetch } = useQuery(entriesOfLine(line.id))
  const reopening = useSave(reopenLine, {
    success: 'The line is open again',
    refresh: AFTER_POSTING,
    onSaved: onClose,
  })
  // While the entries load, the section stands empty under its title. The figure is debit less
  // credit, so a debit of 1000 shows as 1000 and a credit of 800 as -800, the same signs that the
  // bank's line uses for money in and out.
  return (
    <>
      <DialogBody className="grid grid-cols-1 gap-4">
        <LineFacts line={line} />
        <Section title="In the books">
          {error ? (
            <LoadError what="The entries" error={error} onRetry={refetch} />
          ) : (
            entries?.map(({ id, entry, debit, credit }) => (
              <button
                key={id}
                type="button"
                className="focus-ring flex min-h-9 w-full items-center justify-between gap-4 rounded-sm text-left hover:underline"
                onClick={() => {
                  // Closing is asked for first, so the dialog is on its way out when the entry is
                  // opened.
                  onClose()
                  openEntry(entry!.id)
                }}
              >
                <span>
                  {entry?.entry_number} · {day(entry?.entry_date)} · {entry?.description}
                </span>
                <span className="tabular-nums">{money(debit - credit)}</span>
              </button>
            ))
          )}
        </Section>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={reopening.isPending} onClick={() => reopening.mutate(line)}>
          Toggle reconciled
        </Button>
      </DialogFooter>
    </>
  )
}

interface PendingProps {
  bookId: string
  line: BankLine
  onClose: () => void
}

/**
 * Loaded matches are looked at before the error, so a later fetch that fails doesn't take away
 * what is already on the screen. MatchEntries is keyed by the suggested ids: when a refetch brings
 * other suggestions, its ticks start over from them. PostLine has no such key and keeps the
 * account, store and fee that were entered.
 */
function Pending({ bookId, line, onClose }: PendingProps) {
  const { data: matches, error, refetch } = useQuery(matchesOf(line.id))
  return (
    <DialogBody className="grid grid-cols-1 gap-6">
      <LineFacts line={line} />
      {matches ? (
        <>
          <MatchEntries key={matches.entries.join()} line={line} matches={matches} onClose={onClose} />
          <PostLine bookId={bookId} line={line} matches={matches} onClose={onClose} />
        </>
      ) : error ? (
        <LoadError what="The entries of the books" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-60" />
      )}
    </DialogBody>
  )
}

/**
 * Shared by the two ways to settle a line, which both work from the same matches.
 */
interface ChoiceProps {
  line: BankLine
  matches: LineMatches
  onClose: () => void
}

function MatchEntries({ line, matches: { entries, unmatched }, onClose }: ChoiceProps) {
  // The index of the suggestion last offered. It stays put while boxes are ticked by hand; what is
  // sent comes from the chosen ids, not from this.
  const [suggestion, suggest] = useState(0)
  // Starts with the first suggestion ticked, or with nothing where there is none.
  const [chosen, choose] = useState<readonly string[]>(entries[0] ?? [])
  const matching = useSave(matchLine, {
    success: { title: 'Matched', description: 'Nothing was posted.' },
    refresh: AFTER_POSTING,
    onSaved: onClose,
  })
  // Rounded because the sum is compared exactly with the line's amount below: 0.1 + 0.2 gives
  // 0.30000000000000004 in floating point and would never equal 0.3. Ids that aren't among the
  // unmatched lines add nothing.
  const sum = roundCents(
    unmatched.filter(({ id }) => chosen.includes(id)).reduce((sum, { amount }) => sum + amount, 0),
  )
  // Wraps around: with three suggestions, index 2 leads back to 0. Without suggestions this is
  // NaN, which goes unused because the button needs at least two.
  const next = (suggestion + 1) % entries.length

  // A line of zero is matched with an empty list, which the Match button further down would
  // refuse. The return stands after the hooks, since React needs them called in the same order on
  // each render.
  if (line.amount === 0) {
    return (
      <Section title="This line moved no money" note="Nothing has to be posted for it.">
        <Button
          variant="outline"
          disabled={matching.isPending}
          onClick={() => matching.mutate({ id: line.id, entries: [] })}
        >
          Mark as reconciled
        </Button>
      </Section>
    )
  }
  // The list is copied before sorting, because sort works in place and the array belongs to the
  // query's cached answer. Offered lines come first and the rest keep their order, as the sort is
  // stable. Order goes by the suggestion and not by the ticks, so a row doesn't jump away when it
  // is clicked. Match opens up once something is chosen and the sum equals the amount to the cent,
  // sign included.
  return (
    <Section
      title="In the books already"
      note={
        unmatched.length === 0
          ? 'Nothing near this day is without its line of the bank.'
          : entries.length > 0
            ? 'These entries come to the amount.'
            : 'Nothing comes to the amount by itself. Choose what belongs together.'
      }
      action={
        entries.length > 1 && (
          <Button
            size="sm"
            variant="ghost"
            onClick={() => {
              // Both are set together: the index moves on and its entries replace the whole
              // choice, ticks made by hand included.
              suggest(next)
              choose(entries[next]!)
            }}
          >
            Suggestion {suggestion + 1} of {entries.length}
          </Button>
        )
      }
    >
      {unmatched.length > 0 && (
        <>
          <div className="grid max-h-44 grid-cols-1 overflow-auto">
            {[...unmatched]
              .sort((one, other) => Number(isOffered(other.id)) - Number(isOffered(one.id)))
              .map(({ id, entry_date, entry_number, description, branch, amount }) => (
                <Label key={id} className="flex items-center gap-2 py-2 font-normal">
                  <Checkbox
                    checked={chosen.includes(id)}
                    onCheckedChange={(on) =>
                      choose(on ? [...chosen, id] : chosen.filter((each) => each !== id))
                    }
                  />
                  <span className="min-w-0 grow">
                    {[day(entry_date), description || entry_number, branch].filter(Boolean).join(' · ')}
                  </span>
                  <span className="tabular-nums">{money(amount)}</span>
                </Label>
              ))}
          </div>
          <div className="flex items-center justify-end gap-3 pt-2">
            <span className="text-muted-foreground tabular-nums">
              {money(sum)} of {money(line.amount)}
            </span>
            <Button
              disabled={chosen.length === 0 || sum !== line.amount || matching.isPending}
              onClick={() => matching.mutate({ id: line.id, entries: [...chosen] })}
            >
              Match
            </Button>
          </div>
        </>
      )}
    </Section>
  )

  // With no suggestions the lookup gives undefined, which counts as not offered.
  function isOffered(id: string) {
    return entries[suggestion]?.includes(id) ?? false
  }
}

/**
 * Posts the line as a new entry. It starts from the account suggested for the line, and from a
 * store and fee too where the clearing accounts leave no choice; the user can change them all
 * before posting.
 */
function PostLine({ bookId, line, matches, onClose }: ChoiceProps & { bookId: string }) {
  const { data: accounts = [] } = useQuery(postingAccountsOf(bookId))
  const { data: stores = [] } = useQuery(storesOfBook(bookId))
  // Null where nothing was suggested; Post then stays disabled until an account is chosen.
  const [accountId, setAccount] = useState(line.suggested_gl_account_id)
  // A rule knows the processor. Whose takings he paid out is clear where one store alone waits for them.
  const [waiting, ...others] = matches.clearing.filter(
    ({ account_id }) => account_id === line.suggested_gl_account_id,
  )
  // One balance on the suggested account is taken as found. With two stores waiting on it nothing
  // is, and the user picks a button instead. With none, waiting is undefined itself.
  const found = others.length === 0 ? waiting : undefined
  const [branchId, setBranch] = useState(found?.branch_id ?? '')
  // The fee is what is missing from the gross: 1000 taken and 971.50 paid out gives 28.50. Null
  // leaves the field empty where no balance was found.
  const [fee, setFee] = useState(found ? roundCents(found.gross - line.amount) : null)
  const account = accounts.find(({ id }) => id === accountId)
  // A fee makes sense where money comes in from a clearing account. isClearing goes by the code:
  // 1110, 1120 and so on to 1160 pass, 1100 doesn't. Until the accounts have loaded, account is
  // undefined and the field stays hidden.
  const takesFee = line.amount > 0 && isClearing(account)
  // At least one suggestion comes to the amount, so a posting might double it. This asks for a
  // confirmation in post and also makes the Post button less prominent.
  const isBooked = matches.entries.length > 0
  // The answer is the day that the entry got. Where it differs from the line's own day, the
  // message names both.
  const posting = useSave(postBankTransaction, {
    success: (postedOn) => ({
      title: 'Posted',
      description:
        postedOn === line.transaction_date
          ? 'Journal entry created and transaction reconciled.'
          : `On ${day(postedOn)}, the first open day after ${day(line.transaction_date)}.`,
    }),
    failure: 'Error',
    refresh: AFTER_POSTING,
    onSaved: onClose,
  })
  // Gives undefined for no store or while stores load; the button's label filters that out.
  const storeName = (id: string | null) => stores.find((store) => store.id === id)?.name

  // Fills account, store and fee from one clearing balance, so the three belong together. All can
  // still be changed afterwards.
  function take({ account_id, branch_id, gross }: Clearing) {
    setAccount(account_id)
    setBranch(branch_id ?? '')
    setFee(roundCents(gross - line.amount))
  }

  // Insist is false where the books have no such amount, and true once the user has confirmed that
  // this is another payment. The disabled button sees to it that an account is set before this
  // runs.
  async function post() {
    const insist =
      isBooked &&
      (await confirm({
        title: 'Is this another payment?',
        consequence: `The books have ${money(line.amount)} already, without a line of the bank. Posted too, the money would be there twice.`,
        action: 'Post it too',
      }))
    // Declining ends here with nothing sent; the dialog stays open with its fields as they were.
    if (isBooked && !insist) return
    // The fee in the state can outlive its field: take a balance with a fee of 28.50, then choose
    // an ordinary account, and the field is gone but the number isn't. So 0 is sent whenever the
    // account takes no fee.
    posting.mutate({
      ...{ id: line.id, accountId: accountId!, branchId, insist },
      fee: takesFee ? (fee ?? 0) : 0,
    })
  }

  // MatchEntries offers the one thing to do with a line of zero. This too has to stand below the
  // hooks.
  if (line.amount === 0) return null
  return (
    <Section title="Not in the books yet" note="Post it against the account that says what it was for.">
      <div className="grid grid-cols-1 gap-4">
        {matches.clearing.length > 0 && (
          <div className="flex flex-wrap gap-2">
            {matches.clearing.map((clearing) => (
              <Button
                key={`${clearing.account_id} ${clearing.branch_id}`}
                size="sm"
                variant="outline"
                onClick={() => take(clearing)}
              >
                {[
                  accounts.find(({ id }) => id === clearing.account_id)?.name,
                  storeName(clearing.branch_id),
                  `${money(clearing.open)} open`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </Button>
            ))}
          </div>
        )}
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Account" required>
            {(field) => (
              <SearchSelect
                {...field}
                placeholder="Select an account"
                options={accountOptions(accounts)}
                value={accountId}
                onValueChange={setAccount}
              />
            )}
          </Field>
          <Field label="Store">
            {(field) => (
              <Select
                {...field}
                options={[
                  { value: '', label: 'No store' },
                  ...stores.map(({ id, name }) => ({ value: id, label: name })),
                ]}
                value={branchId}
                onValueChange={setBranch}
              />
            )}
          </Field>
          {takesFee && (
            <Field label="Processor Fee (R)" hint="What was kept of the takings, to 5300">
              {(field) => (
                <NumberField {...field} min={0} placeholder="0.00" value={fee} onValueChange={setFee} />
              )}
            </Field>
          )}
        </div>
        <Button
          variant={isBooked ? 'outline' : 'default'}
          className="justify-self-end"
          disabled={!accountId || posting.isPending}
          onClick={() => void post()}
        >
          Post
        </Button>
      </div>
    </Section>
  )
}
