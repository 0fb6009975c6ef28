import { titled } from '@/shared/capitals'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { type Opportunity, opportunities, settleOpportunity, urgencyOf } from './upsell'

const COLUMNS: DataColumn<Opportunity>[] = [
  { key: 'client', header: 'Client', width: 200, searchable: true },
  {
    key: 'reason',
    header: 'Reason',
    width: 130,
    searchable: true,
    hideOnPhone: true,
    cell: ({ reason }) => titled(reason),
  },
  { key: 'reason_text', header: 'Why', sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'plan',
    header: 'Recommended',
    width: 200,
    searchable: true,
    hideOnPhone: true,
    cell: ({ plan, monthly_price }) =>
      monthly_price ? `${plan} — ${money(monthly_price)}/mo` : (plan ?? '—'),
  },
  {
    key: 'urgency_score',
    header: 'Urgency',
    width: 100,
    hideOnPhone: true,
    cell: ({ urgency_score }) => {
      const { label, needs } = urgencyOf(urgency_score)
      return <State needs={needs}>{label}</State>
    },
  },
]

const ACTIONS = [
  { label: 'Action', status: 'actioned' },
  { label: 'Dismiss', status: 'dismissed' },
] as const

/** Who could do with a larger plan, the most urgent first. */
export function UpgradeRecommendations() {
  const settling = useSave(settleOpportunity, {
    success: (_, { status }) => (status === 'actioned' ? 'Marked as actioned' : 'Recommendation dismissed'),
    refresh: ['upsell_opportunities'],
  })
  const isPhone = useMediaQuery(PHONE)
  const actionsOf = ({ id }: Opportunity) =>
    ACTIONS.map(({ label, status }) => ({ label, onSelect: () => settling.mutate({ id, status }) }))
  const buttons: DataColumn<Opportunity> = {
    key: 'buttons',
    header: '',
    width: 176,
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    cell: (opportunity) => (
      <span className="flex gap-2">
        {actionsOf(opportunity).map(({ label, onSelect }, place) => (
          <Button
            key={label}
            size="sm"
            variant={place === 0 ? 'outline' : 'ghost'}
            aria-label={`${label}: ${opportunity.client}, ${titled(opportunity.reason)}`}
            onClick={onSelect}
          >
            {label}
          </Button>
        ))}
      </span>
    ),
  }
  return (
    <DataTable
      label="Recommendations"
      name="recommendations"
      source={opportunities}
      columns={[...COLUMNS, buttons]}
      rowMenu={isPhone ? actionsOf : undefined}
      defaultSort={{ key: 'urgency_score', direction: 'desc' }}
      searchPlaceholder="Search client, reason or plan…"
      empty={{
        title: 'No pending recommendations',
        description: "The upsell engine hasn't detected any upgrade opportunities at this time.",
      }}
    />
  )
}
