import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { type DataColumn, DataTable, type RowOf } from '@/ui/DataTable'
import { FactRow, Facts } from '@/ui/Facts'
import { Field } from '@/ui/Field'
import { Input } from '@/ui/Input'
import { LoadError } from '@/ui/LoadError'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import { Textarea } from '@/ui/Textarea'
import { notify } from '@/ui/toast'
import {
  CREDIT_REASON_MAX,
  CREDIT_REFERENCE_MAX,
  type CreditRequest,
  createCreditKeys,
  MAX_ADMIN_CREDIT,
  validateAdminCreditInput,
} from './creditInput'
import { type AppMember, creditsOf, loadCredit, walletOf } from './memberWallets'

interface MemberCreditProps {
  member: AppMember
  customerName: string
  onLoading: (isLoading: boolean) => void
}

const NOTHING_TYPED = { amount: '', reason: '', reference: '' }

/** One member's wallet, and credit for it that is loaded by hand. */
export function MemberCredit({ member, customerName, onLoading }: MemberCreditProps) {
  const { data: wallet, error, refetch } = useQuery(walletOf(member))
  const [typed, setTyped] = useState(NOTHING_TYPED)
  const [keys] = useState(createCreditKeys)
  const loading = useSave(loadCredit, {
    success: ({ replayed, balance }) =>
      `${replayed ? 'Credit already loaded' : 'Credits loaded'}. ${member.full_name || member.member_code}: new balance ${money(balance)}. No card or gateway was charged.`,
    failure: 'Could not load credits',
    refresh: ['patron_wallets', 'patron_wallet_transactions'],
    onSaved() {
      setTyped(NOTHING_TYPED)
      keys.forget()
    },
  })
  const { isPending } = loading
  useEffect(() => {
    onLoading(isPending)
    return () => onLoading(false)
  }, [isPending, onLoading])

  async function load() {
    const request = { customerId: member.customer_id, profileId: member.id, ...typed }
    const checked = validateAdminCreditInput(request)
    if (!checked.ok) {
      notify.error('Check the details', { description: checked.error })
    } else if (await askToLoad(request, checked.amount, member, customerName)) {
      loading.mutate({ ...request, key: keys.keyFor(request) })
    }
  }

  const field = (name: keyof typeof NOTHING_TYPED) => ({
    value: typed[name],
    disabled: isPending,
    onValueChange: (text: string) => setTyped((now) => ({ ...now, [name]: text })),
  })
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
          {
            label: `Balance (${wallet?.currency ?? 'ZAR'})`,
            value: wallet === undefined ? '…' : money(wallet?.balance ?? 0),
          },
        ]}
      />
      {error && <LoadError what="The wallet" error={error} onRetry={refetch} />}
      {wallet === null && <p className="text-muted-foreground">Wallet is created on the first credit.</p>}
      {isBlocked && <State needs="now">Wallet {wallet?.status} — credits blocked</State>}
      <div className="grid max-w-[40rem] gap-4 sm:grid-cols-2">
        <Field label="Amount (ZAR)" required>
          {(aria) => (
            <Input
              {...aria}
              {...field('amount')}
              inputMode="decimal"
              autoComplete="off"
              placeholder={`Max ${MAX_ADMIN_CREDIT}`}
            />
          )}
        </Field>
        <Field
          label="External reference (optional)"
          hint="With one it counts as paid, and without one as a gift."
        >
          {(aria) => (
            <Input
              {...aria}
              {...field('reference')}
              maxLength={CREDIT_REFERENCE_MAX}
              autoComplete="off"
              placeholder="EFT / receipt no."
            />
          )}
        </Field>
        <Field label="Reason" required className="sm:col-span-2">
          {(aria) => (
            <Textarea
              {...aria}
              {...field('reason')}
              rows={2}
              maxLength={CREDIT_REASON_MAX}
              placeholder="e.g. EFT received 8 Aug — manual load"
            />
          )}
        </Field>
      </div>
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

const askToLoad = (request: CreditRequest, amount: number, member: AppMember, customerName: string) => {
  const reference = request.reference?.trim()
  return confirm({
    title: 'Confirm manual credit',
    consequence: (
      <>
        <Facts
          facts={[
            { label: 'Customer', value: customerName },
            { label: 'Member', value: `${member.full_name || 'Unnamed'} (${member.member_code ?? '—'})` },
            { label: 'Amount', value: money(amount) },
            { label: 'Reason', value: request.reason.trim() },
            ...(reference ? [{ label: 'Reference', value: reference }] : []),
          ]}
        />
        <p className="mt-3 font-medium text-foreground">
          {reference
            ? 'It was paid: the books expect this amount on the bank statement.'
            : 'It is a gift of the company: without a reference nobody has paid for it.'}
        </p>
        <p className="mt-1">
          This is a manual load by Tillora Global Admin. No card or payment gateway is charged.
        </p>
      </>
    ),
    action: 'Confirm and load',
  })
}

type Credit = RowOf<ReturnType<typeof creditsOf>>

const COLUMNS: DataColumn<Credit>[] = [
  { key: 'created_at', header: 'Date', width: 180, cell: ({ created_at }) => dateTime(created_at) },
  { key: 'reason', header: 'Reason', sortable: false, cell: ({ reason }) => reason || '—' },
  {
    key: 'reference',
    header: 'Reference',
    sortable: false,
    hideOnPhone: true,
    cell: ({ metadata }) => (metadata as { external_reference?: string } | null)?.external_reference ?? '—',
  },
  {
    key: 'author',
    header: 'Loaded by',
    sortable: false,
    hideOnPhone: true,
    cell: ({ author }) => author?.full_name ?? '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 90,
    sortable: false,
    cell: ({ status }) => <State>{status}</State>,
  },
  {
    key: 'amount',
    header: 'Amount',
    width: 130,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => money(amount),
  },
]

function RecentCredits({ walletId }: { walletId: string }) {
  return (
    <Section title="Recent manual credits">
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
