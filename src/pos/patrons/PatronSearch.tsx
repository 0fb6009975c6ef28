/*
 * Finds the patron for a sale in three ways: a member search that runs on submit, a client list
 * that follows the typing after a pause, and a loyalty card code recognised in the same box. The
 * text belongs to the caller, while a hook for each way holds the state of its requests.
 * Submitting takes either the card path or both searches, and whoever is chosen or read leaves
 * through the callbacks.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { QrCode, UserPlus } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import type { Place } from '@/core/place'
import type { SelectedPatron } from '@/sale/saleSnapshot'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { DialogBody, DialogFooter } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Skeleton } from '@/ui/page/Skeleton'
import { SearchBox } from '../grid/SearchRow'
import { isLoyaltyCardToken, LoyaltyCardError, resolveLoyaltyCard } from './loyaltyCard'
import { SHORTEST_SEARCH, searchClients, searchMembers } from './members'
import { ClientCard, MemberCard } from './PatronCards'
import { hasNumber } from './RegisterMember'
import { SelfRegistration } from './SelfRegistration'

interface PatronSearchProps {
  /**
   * Null keeps the queries disabled, makes a card read return at once and hides the
   * self-registration button.
   */
  place: Place | null
  text: string
  onTextChange: (text: string) => void
  onSelect: (patron: SelectedPatron) => void
  onCardRead: (patron: SelectedPatron) => void
  /** With what was looked for, or without it to go on with the form as it was left. */
  onRegister: (text?: string) => void
}

export function PatronSearch({ place, text, onTextChange, ...props }: PatronSearchProps) {
  const { onSelect, onRegister } = props
  const [showsCode, setShowsCode] = useState(false)
  const members = useMembers(place, text)
  const clients = useClients(place, text)
  const card = useLoyaltyCard(place, props.onCardRead)

  function search() {
    // A card code is tested first, so a submitted one is not looked up as a name or number. `read`
    // reports its own failures, which is why its promise can be dropped.
    if (isLoyaltyCardToken(text)) return void card.read(text)
    if (text.length < 2) return showProblem('Please enter at least 2 characters')
    clearProblem()
    // The results and the self-registration code share one place on the screen, so an open code
    // would hide what is found.
    setShowsCode(false)
    members.search()
    // `refetch` runs even when the query is disabled, so the connection has to be checked here
    // again. It repeats the settled text; text typed since then is asked for by `useClients` after
    // its pause.
    if (navigator.onLine) void clients.refetch()
  }

  // `found` is undefined before a search, during it and once the text changes, so only a finished,
  // empty answer counts. The length matters too: "ab" passes the check in `search`, but
  // `searchMembers` returns an empty list for it without looking, which must not read as "No
  // member found".
  const hasNobody = members.found?.length === 0 && text.trim().length >= SHORTEST_SEARCH
  return (
    <>
      <div className="px-4 pb-3 sm:px-6">
        <Field label="Search — phone, name, email or client code">
          {(aria) => (
            <div className="flex gap-2">
              <SearchBox
                {...aria}
                aria-label={undefined}
                placeholder="Enter phone, name, email or client code..."
                value={text}
                onChange={onTextChange}
                tellsEachKey
                keyboardTitle="Search Members"
                onSubmit={search}
              />
              <Button
                variant={hasNobody ? 'outline' : 'default'}
                className="px-6"
                disabled={members.isSearching || clients.isLoading || card.isReading}
                onClick={search}
              >
                Search
              </Button>
            </div>
          )}
        </Field>
      </div>
      {showsCode && place ? (
        <SelfRegistration tenantId={place.tenantId} />
      ) : (
        <DialogBody className="grid grid-cols-1 content-start gap-4">
          {members.isSearching && (
            <Results title="Searching...">
              <Skeleton className="h-18" />
            </Results>
          )}
          {members.found && members.found.length > 0 && (
            <Results title="Search Results">
              {members.found.map((member) => (
                <MemberCard key={member.id} member={member} onClick={() => onSelect(member)} />
              ))}
            </Results>
          )}
          {hasNobody && (
            <div className="flex flex-wrap items-center justify-between gap-3 py-3">
              <p>
                {hasNumber(text)
                  ? 'No member found with this phone number'
                  : `No member found for "${text.trim()}"`}
              </p>
              <Button onClick={() => onRegister(text)}>
                <UserPlus />
                Register New Member
              </Button>
            </div>
          )}
          {clients.data && clients.data.length > 0 && (
            <Results
              title={`${text.trim().length >= 2 ? 'Matching clients' : 'All clients'} (${clients.data.length})`}
            >
              {clients.data.map((client) => (
                <ClientCard key={client.id} client={client} onClick={() => onSelect(client)} />
              ))}
            </Results>
          )}
        </DialogBody>
      )}
      <DialogFooter className="flex-wrap sm:justify-between">
        {place ? (
          <Button variant="outline" aria-pressed={showsCode} onClick={() => setShowsCode(!showsCode)}>
            <QrCode />
            {showsCode ? 'Hide QR Code' : 'Show QR Code for Customer Self-Registration'}
          </Button>
        ) : (
          <span />
        )}
        <Button variant="outline" onClick={() => onRegister()}>
          <UserPlus />
          Register New Member
        </Button>
      </DialogFooter>
    </>
  )
}

function Results({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="grid grid-cols-1 gap-2">
      <h3 className="font-medium text-muted-foreground text-sm">{title}</h3>
      {children}
    </section>
  )
}

/** Members are looked for when asked, and shown only for the text that was searched. */
function useMembers(place: Place | null, text: string) {
  // Null means that nothing has been searched yet. An empty string would equal the untouched text
  // and count as a search.
  const [searched, setSearched] = useState<string | null>(null)
  const isCurrent = searched === text
  // The searched text is part of the key, so a late answer for an earlier text is stored under
  // that text and not shown for this one.
  const { data, isFetching, refetch } = useQuery({
    queryKey: ['patron-search', place?.tenantId, searched],
    queryFn: () => searchMembers(place!, searched!),
    enabled: place !== null && searched !== null,
  })
  // Both values depend on `isCurrent`: one more key hides the results at once, and going back to
  // the searched text brings them up again.
  return {
    found: isCurrent && !isFetching ? data : undefined,
    isSearching: isCurrent && isFetching,
    // Setting the same text again would change neither state nor key and send nothing, so a
    // repeated search has to refetch. A new text starts its request through the changed key.
    search: () => (isCurrent ? void refetch() : setSearched(text)),
  }
}

/** A number is typed in one go; only what stands at the end of it is worth a request. */
const TYPING_PAUSE_MS = 200

function useClients(place: Place | null, text: string) {
  // Starting from the given text lets the first list load without a pause. Empty text is asked for
  // as well, which fills the "All clients" list.
  const [settled, settle] = useState(text)
  // Each change cancels the timer before it. Ten digits typed less than 200 ms apart settle once,
  // after the last one.
  useEffect(() => {
    const timer = setTimeout(settle, TYPING_PAUSE_MS, text)
    return () => clearTimeout(timer)
  }, [text])
  // While the next text loads, the previous list stays as placeholder data, so `isLoading` is true
  // only when there is no list to show yet. That keeps the Search button usable during typing.
  const { data, isLoading, refetch } = useQuery({
    queryKey: ['debtor-search', place?.tenantId, settled.trim()],
    queryFn: () => searchClients(place!, settled),
    enabled: place !== null && navigator.onLine && !isLoyaltyCardToken(settled),
    placeholderData: keepPreviousData,
    retry: false,
  })
  // A list fetched earlier stays in the cache, so it is held back here when the device is offline.
  return { data: navigator.onLine ? data : undefined, isLoading, refetch }
}

function useLoyaltyCard(place: Place | null, onRead: (patron: SelectedPatron) => void) {
  const [isReading, setReading] = useState(false)
  async function read(text: string) {
    // One code is resolved at a time; a second read is ignored until the first has ended.
    if (!place || isReading) return
    setReading(true)
    try {
      onRead(await resolveLoyaltyCard(place, text))
    } catch (error) {
      // A `LoyaltyCardError` carries words meant for the cashier. Other failures, such as a
      // timeout, get the general message and leave their details in the console.
      console.warn('[patrons] loyalty card not read:', error)
      notify.error(
        error instanceof LoyaltyCardError
          ? error.message
          : 'Could not read that loyalty code. Please try again.',
      )
    } finally {
      setReading(false)
    }
  }
  return { isReading, read }
}
