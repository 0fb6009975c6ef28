import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useAddress } from '@/ui/useAddress'
import { accountLabel } from '../ledger/accounts'
import type { BookProps } from '../ledger/books'
import { accountPath } from '../ledger/ledgerLinks'
import { MovementForm, NewBoxForm } from './PettyCashForms'
import {
  changeOf,
  isLow,
  MOVEMENT_TYPES,
  type Movement,
  movementsOf,
  type PettyCashBox,
  pettyCashOf,
} from './pettyCash'

const COLUMNS: DataColumn<Movement>[] = [
  {
    key: 'transaction_date',
    header: 'Date',
    width: 120,
    hideOnPhone: true,
    cell: ({ transaction_date }) => day(transaction_date),
  },
  {
    key: 'description',
    header: 'Description',
    searchable: true,
    sortable: false,
    cell: ({ description }) => description || '—',
  },
  {
    key: 'account',
    header: 'Account',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ account }) => (account ? accountLabel(account) : '—'),
  },
  {
    key: 'receipt_number',
    header: 'Receipt',
    width: 130,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ receipt_number }) => receipt_number || '—',
  },
  {
    key: 'transaction_type',
    header: 'Type',
    width: 130,
    sortable: false,
    hideOnPhone: true,
    cell: ({ transaction_type }) =>
      MOVEMENT_TYPES.find(({ value }) => value === transaction_type)?.label ?? transaction_type,
  },
  {
    key: 'amount',
    header: 'Amount (R)',
    width: 130,
    numeric: true,
    sortable: false,
    cell: (movement) => `${changeOf(movement) > 0 ? '+' : ''}${money(changeOf(movement))}`,
  },
]

/** The cash boxes of a book: what each holds, and what went in and out. */
export default function PettyCashPanel({ bookId }: BookProps) {
  const [params, change] = useAddress()
  const [opened, open] = useState<'box' | 'movement' | null>(null)
  const { data: boxes, error, refetch } = useQuery(pettyCashOf(bookId))
  const box = boxes?.find(({ id }) => id === params.get('box')) ?? boxes?.[0]
  const choose = (id: string) => change((now) => now.set('box', id))

  if (!boxes) {
    return error ? (
      <LoadError what="The petty cash" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center justify-end gap-2">
        {box && (
          <Select
            aria-label="Petty cash account"
            className="mr-auto w-60"
            options={boxes.map(({ id, name }) => ({ value: id, label: name }))}
            value={box.id}
            onValueChange={choose}
          />
        )}
        <Button variant="outline" onClick={() => open('box')}>
          <Plus />
          New Float
        </Button>
        <Button disabled={!box} onClick={() => open('movement')}>
          Record Transaction
        </Button>
      </div>
      {box ? (
        <Box key={box.id} bookId={bookId} box={box} />
      ) : (
        <EmptyState
          title="No petty cash yet"
          description="A float is cash that the office or a store keeps for small expenses."
        />
      )}
      <FormDialog open={opened === 'box'} onClose={() => open(null)}>
        <NewBoxForm bookId={bookId} />
      </FormDialog>
      <FormDialog open={opened === 'movement'} onClose={() => open(null)}>
        {box && <MovementForm bookId={bookId} box={box} />}
      </FormDialog>
    </div>
  )
}

function Box({ bookId, box }: { bookId: string; box: PettyCashBox }) {
  const { float_amount, current_balance, linked_gl_account_id } = box
  const spent = roundCents(float_amount - current_balance)
  return (
    <>
      <StatRow>
        <StatCard label="Float Amount" value={money(float_amount)} sub="What the box holds when it is full" />
        <StatCard
          label="Current Balance"
          value={
            isLow(box) ? (
              <span className="text-destructive">{money(current_balance)}</span>
            ) : (
              money(current_balance)
            )
          }
          sub={
            current_balance < 0
              ? 'More is written down than it held'
              : spent > 0
                ? `${isLow(box) ? 'Nearly empty: ' : ''}${money(spent)} below the float`
                : 'The float is complete'
          }
          to={linked_gl_account_id ? accountPath(bookId, linked_gl_account_id) : undefined}
        />
      </StatRow>
      <DataTable
        label="Transactions"
        named
        source={useMemo(() => movementsOf(box.id), [box.id])}
        columns={COLUMNS}
        defaultSort={{ key: 'transaction_date', direction: 'desc' }}
        empty={{ title: 'No transactions yet' }}
      />
    </>
  )
}
