/*
 * Shows one member's wallet and loads credit into it by hand. walletOf supplies the wallet and its
 * balance, useCreditForm the form and its load function, and RecentCredits lists earlier manual
 * loads once a wallet exists. The wallet is undefined until it has been read, null when the member
 * has none, and a row otherwise, and the balance, the notes and the button each depend on that
 * difference. The pending state of a load is passed up through onLoading so that the parent can
 * lock its member list.
 */
import { useQuery } from '@tanstack/react-query'
import { type ComponentProps, useEffect, useMemo } from 'react'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FactRow } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { CreditFields, useCreditForm } from './CreditFields'
import { MAX_ADMIN_CREDIT } from './creditInput'
import { type AppMember, creditsOf, walletOf } from './memberWallets'

/**
 * Pairs of label and example for each field; the type comes from the props of CreditFields, so a
 * field added there must get its words here.
 */
const WORDS: ComponentProps<typeof CreditFields>['words'] = {
  amount: ['Amount (ZAR)', `Max ${MAX_ADMIN_CREDIT}`],
  reason: ['Reason (required)', 'e.g. EFT received 8 Aug — manual load'],
  reference: ['External reference (optional)', 'EFT / receipt no.'],
}

interface MemberCreditProps {
  member: AppMember
  customerName: string
  /**
   * Should keep its identity between renders, as a state setter does: it is a dependency of the
   * effect below, which runs again when it changes.
   */
  onLoading: (isLoading: boolean) => void
}

/** One member's wallet, and credit for it that is loaded by hand. */
export function MemberCredit({ member, customerName, onLoading }: MemberCreditProps) {
  const { data: wallet, error, refetch } = useQuery(walletOf(member))
  // Only load is taken out for the button; typed, setTyped and isPending go on to CreditFields.
  // Since facts are given, each load is confirmed first. The names fall back from full name to
  // member code, and an empty one becomes undefined so that the success message leaves it out.
  const { load, ...form } = useCreditForm({
    customerId: member.customer_id,
    profileId: member.id,
    facts: [
      { label: 'Customer', value: customerName },
      { label: 'Member', value: `${member.full_name || 'Unnamed'} (${member.member_code ?? '—'})` },
    ],
    memberName: member.full_name || member.member_code || undefined,
    done: 'Credits loaded',
    failure: 'Could not load credits',
    refusal: 'Check the details',
    refresh: ['patron_wallets', 'patron_wallet_transactions'],
  })
  const { isPending } = form
  useEffect(() => {
    onLoading(isPending)
    // Runs before the next report and on unmount. Without it, a form that disappears during a load
    // would leave the parent locked.
    return () => onLoading(false)
  }, [isPending, onLoading])
  // False for undefined and for null as well. A missing wallet must not block, because the first
  // credit creates it; one not read yet is held back by the button's own test for undefined.
  const isBlocked = wallet ? wallet.status !== 'active' : false

  return (
    <>
      <FactRow
        facts={[
          { label: 'Member', value: member.full_name || 'Unnamed member' },
          { label: 'Member code', value: member.member_code || '—' },
          { label: 'Phone', value: member.phone || '—' },
          { label: 'E-mail', value: member.email || '—' },
          { label: 'Status', value: member.status },
          { label: 'Wallet currency', value: wallet?.currency ?? 'ZAR' },
          {
            label: 'Balance (all posted ledger entries)',
            value: wallet === undefined ? '…' : money(wallet?.balance ?? 0),
          },
        ]}
      />
      {error && <LoadError what="The wallet" error={error} onRetry={refetch} />}
      {wallet === null && <p className="text-muted-foreground">Wallet is created on the first credit.</p>}
      {isBlocked && <State needs="now">Wallet {wallet?.status} — credits blocked</State>}
      <CreditFields {...form} words={WORDS} />
      <div className="flex flex-wrap items-center gap-4">
        <Button disabled={isPending || isBlocked || wallet === undefined} onClick={load}>
          {isPending ? 'Loading...' : 'Load credits'}
        </Button>
        <p className="text-muted-foreground">
          Positive ZAR credits only. Posted once, immutably, to the wallet ledger.
        </p>
      </div>
      {wallet && <RecentCredits walletId={wallet.id} />}
    </>
  )
}

/**
 * Derived from the select in creditsOf, so a column dropped there shows up as a type error in the
 * cells below.
 */
type Credit = RowOf<ReturnType<typeof creditsOf>>

const COLUMNS: DataColumn<Credit>[] = [
  { key: 'created_at', header: 'Date', width: 180, cell: ({ created_at }) => dateTime(created_at) },
  {
    key: 'amount',
    header: 'Amount',
    width: 130,
    numeric: true,
    sortable: false,
    // Ledger amounts are in rand already, unlike the top-ups, which are kept in cents and divided
    // before they are shown.
    cell: ({ amount }) => money(amount),
  },
  {
    key: 'reason',
    header: 'Reason',
    sortable: false,
    hideOnPhone: true,
    // An empty reason gets the dash too, not just null.
    cell: ({ reason }) => reason || '—',
  },
  {
    key: 'reference',
    header: 'Reference',
    sortable: false,
    hideOnPhone: true,
    // The reference has no column of its own but sits in the metadata JSON, whose shape is
    // asserted here. Null metadata and a missing entry both end in the dash.
    cell: ({ metadata }) => (metadata as { external_reference?: string } | null)?.external_reference ?? '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 90,
    sortable: false,
    hideOnPhone: true,
    // Shown because creditsOf does not filter by status, while the balance above counts posted
    // rows alone.
    cell: ({ status }) => <State>{status}</State>,
  },
  {
    key: 'author',
    header: 'Loaded by',
    sortable: false,
    hideOnPhone: true,
    cell: ({ author }) => author?.full_name ?? '—',
  },
]

/**
 * Mounted only with a wallet, as the rows are found by its id. creditsOf makes a new function on
 * each call, so useMemo keeps the source the same until the wallet changes.
 */
function RecentCredits({ walletId }: { walletId: string }) {
  return (
    <Section
      title="Recent manual credits"
      note="Manual Global Admin loads for this member, the newest first."
    >
      <DataTable
        label="Recent manual credits"
        name="credits"
        source={useMemo(() => creditsOf(walletId), [walletId])}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        empty={{ title: 'No manual credits loaded yet' }}
      />
    </Section>
  )
}
