import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { accountPath, useOpenEntry } from '../ledger/ledgerLinks'
import { AssetForm, DisposalForm } from './AssetForms'
import { DepreciationRuns } from './DepreciationRuns'
import {
  assetAccountsOf,
  assetsText,
  type FixedAsset,
  fixedAssetsOf,
  mayRemove,
  monthlyDepreciation,
  netValue,
  removeAsset,
  totalsOf,
} from './fixedAssets'

const COLUMNS: DataColumn<FixedAsset>[] = [
  { key: 'asset_code', header: 'Code', width: 84, searchable: true, hideOnPhone: true },
  {
    key: 'name',
    header: 'Name',
    searchable: true,
    cell: ({ name, description }) => [name, description].filter(Boolean).join(' · '),
  },
  {
    key: 'purchase_date',
    header: 'Purchase Date',
    width: 124,
    hideOnPhone: 'entirely',
    cell: ({ purchase_date }) => day(purchase_date),
  },
  {
    key: 'purchase_cost',
    header: 'Cost',
    width: 110,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ purchase_cost }) => money(purchase_cost),
  },
  {
    key: 'accumulated_depreciation',
    header: 'Acc. Dep.',
    width: 110,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ accumulated_depreciation }) => money(accumulated_depreciation),
  },
  {
    key: 'net',
    header: 'NBV',
    hint: 'Net book value: what it cost, less what was taken off it',
    width: 110,
    numeric: true,
    value: netValue,
    cell: (asset) => money(netValue(asset)),
  },
  {
    key: 'monthly',
    header: 'Monthly Dep.',
    width: 118,
    numeric: true,
    hideOnPhone: 'entirely',
    value: monthlyDepreciation,
    cell: (asset) => money(monthlyDepreciation(asset)),
  },
  {
    key: 'is_disposed',
    header: 'Status',
    width: 88,
    hideOnPhone: true,
    cell: ({ is_disposed }) => <State>{is_disposed ? 'Disposed' : 'Active'}</State>,
  },
]

const isSure = ({ name }: FixedAsset) =>
  confirm({
    title: `Remove ${name}?`,
    consequence:
      'It leaves the register as if it had never stood there. What was paid for it stays in the books.',
    action: 'Remove',
    destructive: true,
  })

/** What the company owns for years: what it cost, and what is left of that. */
export default function FixedAssetsPanel({ bookId }: BookProps) {
  const [isAdding, setAdding] = useState(false)
  const [disposed, dispose] = useState<FixedAsset | null>(null)
  const openEntry = useOpenEntry()
  const removing = useSave(removeAsset, {
    success: 'Asset removed',
    refresh: ['fixed_assets'],
  })
  const { data: assets, error, refetch } = useQuery(fixedAssetsOf(bookId))
  const { data: accounts } = useQuery(assetAccountsOf(bookId))
  const totals = assets && totalsOf(assets)
  const inBooks = (account: { id: string; balance: number } | undefined, sign = 1) =>
    account && {
      sub: `${money(account.balance * sign)} in the books`,
      to: accountPath(bookId, account.id),
    }
  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        <StatCard label="Total Cost" value={money(totals?.cost)} sub="" {...inBooks(accounts?.cost)} />
        <StatCard
          label="Accumulated Depreciation"
          value={money(totals?.depreciation)}
          sub=""
          {...inBooks(accounts?.depreciation, -1)}
        />
        <StatCard
          label="Net Book Value"
          value={money(totals?.net)}
          sub={totals && `${assetsText(totals.count)} in use`}
        />
      </StatRow>
      <DepreciationRuns bookId={bookId} />
      <DataTable
        label="Asset Register"
        named
        rows={assets}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            Add Asset
          </Button>
        }
        rowButtons={['Dispose']}
        rowMenu={(asset) => [
          mayRemove(asset) && {
            label: 'Remove',
            destructive: true,
            onSelect: async () => (await isSure(asset)) && removing.mutate(asset),
          },
          asset.is_disposed
            ? { label: 'Open journal entry', onSelect: () => openEntry(asset.id) }
            : { label: 'Dispose', inRow: true, destructive: true, onSelect: () => dispose(asset) },
        ]}
        empty={{ title: 'No assets registered' }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <AssetForm bookId={bookId} />
      </FormDialog>
      <FormDialog open={disposed !== null} onClose={() => dispose(null)}>
        {disposed && <DisposalForm asset={disposed} />}
      </FormDialog>
    </div>
  )
}
