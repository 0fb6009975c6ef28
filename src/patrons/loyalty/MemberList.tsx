import { useQuery } from '@tanstack/react-query'
import { PartyPopper } from 'lucide-react'
import { useMemo, useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { count, day } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Progress } from '@/ui/figures/Progress'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { AdjustForm } from './AdjustForm'
import { type LoyaltySettings, settingsQuery } from './loyalty'
import { isReady, itemReward, spendReward, stampBalance, wholeRand } from './memberBalance'
import { type Member, membersOf } from './members'
import { PointsHistory } from './PointsHistory'
import { TierBadge } from './TierBadge'

const POINTS: DataColumn<Member>[] = [
  {
    key: 'loyalty_points',
    header: 'Current Points',
    width: 150,
    numeric: true,
    sortable: false,
    cell: ({ loyalty_points }) => count(loyalty_points),
  },
  {
    key: 'lifetime_points',
    header: 'Lifetime Points',
    under: 'loyalty_points',
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ lifetime_points }) => count(lifetime_points),
  },
]

/** What a member has, in the words of his company's programme. */
function balanceColumns(settings: LoyaltySettings | null): DataColumn<Member>[] {
  const reward = (under: string, textOf: (member: Member) => string): DataColumn<Member> => ({
    key: 'reward',
    header: 'Reward',
    under,
    value: textOf,
    cell: (member) => <Reward text={textOf(member)} />,
    hideOnPhone: true,
  })
  switch (settings?.program_type) {
    case 'stamp_card':
      return [
        {
          key: 'stamps',
          header: 'Stamps',
          width: 160,
          numeric: true,
          value: ({ cards }) => stampBalance(cards[0], settings).balance,
          cell: ({ cards }) => <Stamps {...stampBalance(cards[0], settings)} />,
        },
        reward('stamps', ({ cards }) => stampBalance(cards[0], settings).reward),
      ]
    case 'item_points':
      return [
        { ...POINTS[0]!, header: 'Item Points', width: 180 },
        reward('loyalty_points', ({ loyalty_points }) => itemReward(loyalty_points, settings)),
      ]
    case 'bucket_spend':
      return [
        {
          key: 'cumulative_spend',
          header: 'Total Spent',
          width: 230,
          numeric: true,
          sortable: false,
          cell: ({ cumulative_spend }) => wholeRand(cumulative_spend),
        },
        reward('cumulative_spend', ({ cumulative_spend }) => spendReward(cumulative_spend, settings)),
      ]
    default:
      return POINTS
  }
}

const columnsFor = (settings: LoyaltySettings | null): DataColumn<Member>[] => [
  { key: 'name', header: 'Name', searchable: true, sortable: false, cell: ({ name }) => name || '—' },
  {
    key: 'phone_number',
    header: 'Phone',
    under: 'name',
    searchable: 'phone',
    sortable: false,
    hideOnPhone: true,
  },
  { key: 'email', header: 'Email', under: 'name', sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'tier',
    header: 'Tier',
    width: 108,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ tier }) => tier && <TierBadge tier={tier} />,
  },
  ...balanceColumns(settings),
  {
    key: 'created_at',
    header: 'Member since',
    width: 132,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'last_visit',
    header: 'Last visit',
    width: 114,
    hideOnPhone: 'entirely',
    cell: ({ last_visit }) => day(last_visit),
  },
]

const Reward = ({ text }: { text: string }) =>
  isReady(text) ? (
    <span className="font-medium">
      <PartyPopper aria-hidden className="mr-1 inline size-3.5 align-text-bottom text-primary" />
      {text}
    </span>
  ) : (
    text
  )

const Stamps = ({ balance, part }: { balance: string; part: number }) => (
  <span className="flex items-center justify-end gap-2">
    <Progress label="Stamps collected" value={part} max={1} className="h-1.5 w-16" />
    {balance}
  </span>
)

type Opened = { what: 'adjust' | 'history'; member: Member }

/** The company's members with what they have earned. */
export function MemberList({ tenantId, mayAdjust }: { tenantId: string; mayAdjust: boolean }) {
  const { data: settings, error, refetch } = useQuery(settingsQuery(tenantId))
  const [opened, open] = useState<Opened | null>(null)
  const source = useMemo(() => membersOf(tenantId), [tenantId])
  const columns = useMemo(() => columnsFor(settings ?? null), [settings])
  if (settings === undefined) {
    return error ? (
      <LoadError what="The loyalty programme" error={error} onRetry={refetch} />
    ) : (
      <Skeleton aria-label="Loading patrons..." className="h-96" />
    )
  }
  const unit = settings?.program_type === 'stamp_card' ? 'stamps' : 'points'
  const adjust = unit === 'stamps' ? 'Adjust Stamps' : 'Adjust Points'
  const hasRewards = columns.some(({ key }) => key === 'reward')
  return (
    <>
      <DataTable
        label="Patrons"
        fill
        source={source}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search by name or phone..."
        file={false}
        toolbar={hasRewards && <p className="text-muted-foreground">Rewards: {ONLY_ON_RECORD}</p>}
        empty={{ title: 'No patrons registered yet' }}
        onRowClick={(member) => open({ what: 'history', member })}
        rowButtons={mayAdjust ? [adjust, 'History'] : ['History']}
        rowMenu={(member) => [
          mayAdjust && {
            label: adjust,
            inRow: true,
            onSelect: () => open({ what: 'adjust', member }),
          },
          { label: 'History', inRow: true, onSelect: () => open({ what: 'history', member }) },
        ]}
      />
      <FormDialog open={opened?.what === 'adjust'} onClose={() => open(null)}>
        {opened && <AdjustForm member={opened.member} unit={unit} />}
      </FormDialog>
      {opened?.what === 'history' && <PointsHistory member={opened.member} onClose={() => open(null)} />}
    </>
  )
}
