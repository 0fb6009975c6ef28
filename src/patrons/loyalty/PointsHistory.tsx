import { useMemo } from 'react'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { type Member, movementsOf, type PointsMovement } from './members'

const signed = (change: number) => `${change > 0 ? '+' : ''}${count(change)}`

const COLUMNS: DataColumn<PointsMovement>[] = [
  { key: 'created_at', header: 'Date', width: 175, cell: ({ created_at }) => dateTime(created_at) },
  {
    key: 'transaction_type',
    header: 'Type',
    width: 80,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ transaction_type }) => (
      <State>
        <span className="capitalize">{transaction_type}</span>
      </State>
    ),
  },
  {
    key: 'description',
    header: 'Description',
    sortable: false,
    hideOnPhone: true,
    cell: ({ description, author }) => [description, author?.full_name].filter(Boolean).join(' · '),
  },
  {
    key: 'points_change',
    header: 'Change',
    width: 110,
    numeric: true,
    sortable: false,
    cell: ({ points_change, stamps_change }) =>
      stamps_change ? `${signed(stamps_change)} stamps` : signed(points_change),
  },
  {
    key: 'points_balance_after',
    header: 'Balance',
    width: 90,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ points_balance_after }) => count(points_balance_after),
  },
]

export function PointsHistory({ member, onClose }: { member: Member; onClose: () => void }) {
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>Transaction History</DialogTitle>
          <DialogDescription>History for {member.name || member.phone_number}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <DataTable
            label="Transaction History"
            inAddress={false}
            source={useMemo(() => movementsOf(member.id), [member.id])}
            columns={COLUMNS}
            defaultSort={{ key: 'created_at', direction: 'desc' }}
            empty={{ title: 'No transactions yet' }}
          />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
