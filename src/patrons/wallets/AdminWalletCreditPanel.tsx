/*
 * Finds a loyalty member of one customer and opens the manual credit form for whoever is picked.
 * Text goes from the input into typed, and submit copies it into search, which is part of the
 * query key, so the members are read on submit and not on each keystroke. The rows found set
 * member, and MemberCredit is mounted for that member with its id as key. MemberCredit reports
 * back through onLoading while a credit is on its way, and the search and the member list are
 * locked for that time.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { MemberCredit } from './MemberCredit'
import { type AppMember, foundMembers, SHORTEST_SEARCH } from './memberWallets'

interface AdminWalletCreditPanelProps {
  customerId: string
  customerName: string
}

export function AdminWalletCreditPanel({ customerId, customerName }: AdminWalletCreditPanelProps) {
  // Raw text of the input, spaces included. It is trimmed where its length is checked and where it
  // becomes the search.
  const [typed, setTyped] = useState('')
  // Empty until the first submit, which is shorter than SHORTEST_SEARCH and so keeps the query
  // switched off.
  const [search, setSearch] = useState('')
  // A copy of the chosen row, held apart from the result list: a new search leaves the open form
  // as it is until another row is chosen.
  const [member, setMember] = useState<AppMember>()
  // True while a credit is being sent, not while members are searched; that is isFetching.
  // Choosing another member then would unmount the form that waits for the answer.
  const [isLoading, setLoading] = useState(false)
  const { data: members, error, refetch, isFetching } = useQuery(foundMembers(customerId, search))
  const isTooShort = typed.trim().length < SHORTEST_SEARCH

  function submit() {
    // Enter in the input calls this directly, past the disabled state of the button, so both
    // conditions are tested here again.
    if (!isTooShort && !isLoading) setSearch(typed.trim())
  }

  return (
    <Section
      title="Load Credits"
      note="Temporary manual top-ups performed by a Tillora Global Admin. No card, gateway or payment provider is charged — each credit is posted straight to the wallet ledger and fully audited."
      action={<State>Global Admin only</State>}
    >
      <div className="grid grid-cols-1 gap-4">
        <p>
          <span className="text-muted-foreground">Customer:</span> {customerName}
        </p>
        <div className="flex max-w-[40rem] items-end gap-2">
          <Field label="Find loyalty member — member code, name or mobile number" className="grow">
            {(aria) => (
              <Input
                {...aria}
                value={typed}
                disabled={isLoading}
                placeholder="PAT-XXXXXXXX, name, 0821234567 or +27821234567"
                onValueChange={setTyped}
                onEnter={submit}
              />
            )}
          </Field>
          <Button variant="outline" disabled={isLoading || isTooShort} onClick={submit}>
            {isFetching ? 'Searching...' : 'Search'}
          </Button>
        </div>
        {error && <LoadError what="The members" error={error} onRetry={refetch} />}
        {members?.length === 0 && (
          <p className="text-muted-foreground">No members found for this customer.</p>
        )}
        {members && members.length > 0 && (
          <ul className="max-w-[40rem] divide-y divide-hairline border-y" aria-label="Members found">
            {members.map((each) => (
              <li key={each.id}>
                <FoundMember
                  member={each}
                  isChosen={each.id === member?.id}
                  disabled={isLoading}
                  onChoose={() => setMember(each)}
                />
              </li>
            ))}
          </ul>
        )}
        {member && (
          // What was typed for one member must not reach the next.
          <MemberCredit key={member.id} member={member} customerName={customerName} onLoading={setLoading} />
        )}
      </div>
    </Section>
  )
}

interface FoundMemberProps {
  member: AppMember
  isChosen: boolean
  disabled: boolean
  onChoose: () => void
}

/**
 * One row of the result, built as a toggle button whose aria-pressed tells which member is chosen.
 * It keeps no state: the panel compares ids and passes isChosen. A status other than active is
 * shown as a mark, yet the row can still be chosen.
 */
function FoundMember({ member, isChosen, disabled, onChoose }: FoundMemberProps) {
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      disabled={disabled}
      onClick={onChoose}
      className={cn(
        'focus-ring flex min-h-control w-full items-center gap-x-4 px-2 text-left hover:bg-muted',
        isChosen && 'bg-muted font-medium',
      )}
    >
      <span className="min-w-0 grow truncate">
        {member.full_name || 'Unnamed member'}{' '}
        <span className="text-muted-foreground">{member.member_code}</span>
      </span>
      <span className="truncate tabular-nums">{member.phone || member.email}</span>
      {member.status !== 'active' && <State needs="now">{member.status}</State>}
    </button>
  )
}
