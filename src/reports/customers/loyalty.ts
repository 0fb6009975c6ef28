import { amount, number, perUnit } from '../report/columns'
import type { Report } from '../report/report'

interface TierMembers {
  tier: string
  members: number
  new_members: number
  active_30d: number
  total_points: number
  lifetime_points: number
  spend: number
}

export const LOYALTY_MEMBERS: Report<TierMembers> = {
  id: 'loyalty-members',
  title: 'Loyalty membership by tier',
  period: 'last-30',
  // Members are the same ones in each month.
  isWhole: true,
  fileName: 'loyalty_members',
  rowKey: (row) => row.tier,
  columns: [
    { key: 'tier', label: 'Tier', accessor: (row) => row.tier.toUpperCase() },
    { ...number('members', 'Members'), width: 110 },
    { ...number('new_members', 'New (period)'), width: 130 },
    number(
      'active_30d',
      'Active 30d',
      'Members with at least one points transaction, or a purchase, in the last 30 days.',
    ),
    number('total_points', 'Points Balance'),
    number('lifetime_points', 'Lifetime Pts'),
    perUnit(
      {
        key: 'avg_spend',
        label: 'Avg Lifetime Spend',
        tooltip: 'Lifetime spend ÷ member count for this tier.',
      },
      'spend',
      'members',
    ),
  ],
  chart: (rows) => ({
    title: 'Membership composition by tier',
    type: 'bar',
    xKey: 'tier',
    data: rows.map((row) => ({ ...row })),
    series: [
      { key: 'members', label: 'Members' },
      { key: 'new_members', label: 'New' },
      { key: 'active_30d', label: 'Active 30d' },
    ],
  }),
}

interface PointsMoved {
  type: string
  count: number
  points_in: number
  points_out: number
}

const ACTIVITIES: Record<string, string> = {
  earn: 'Earned',
  redeem: 'Redeemed',
  expire: 'Expired',
  adjust: 'Adjustments',
  bonus: 'Bonus',
}

const activityOf = ({ type }: PointsMoved) => ACTIVITIES[type] ?? type

export const POINTS_ACTIVITY: Report<PointsMoved> = {
  id: 'points-activity',
  title: 'Loyalty points activity',
  period: 'last-30',
  fileName: 'points_activity',
  rowKey: (row) => row.type,
  sort: (one, other) => other.count - one.count,
  columns: [
    { key: 'type', label: 'Activity', accessor: activityOf },
    number('count', 'Transactions'),
    number('points_in', 'Points In', 'Loyalty points earned by members for this activity.'),
    number('points_out', 'Points Out', 'Loyalty points redeemed/burnt by members for this activity.'),
    {
      key: 'net',
      label: 'Net Change',
      numeric: true,
      total: true,
      tooltip: 'Points In − Points Out for the period.',
      accessor: (row) => row.points_in - row.points_out,
    },
  ],
  chart: (rows) => ({
    title: 'Points flow by activity',
    type: 'bar',
    xKey: 'type',
    data: rows.map((row) => ({ ...row, type: activityOf(row) })),
    series: [
      { key: 'points_in', label: 'Points In' },
      { key: 'points_out', label: 'Points Out' },
    ],
  }),
}

interface CreditAccount {
  id: string
  account: string | null
  customer: string | null
  credit_limit: number
  balance: number
  terms: number
  status: string
}

export const CUSTOMER_CREDIT: Report<CreditAccount> = {
  id: 'ar-statements',
  title: 'Customer credit (AR) — open accounts',
  fileName: 'ar_statements',
  rowKey: (row) => row.id,
  empty: 'No customer has an account.',
  columns: [
    { key: 'account', label: 'Account #', accessor: (row) => row.account || '—' },
    { key: 'customer', label: 'Customer', accessor: (row) => row.customer || '—' },
    amount('credit_limit', 'Credit Limit'),
    amount('balance', 'Balance Owing'),
    {
      key: 'available',
      label: 'Available',
      currency: true,
      tooltip: 'Credit Limit − Balance Owing. How much the customer can still charge.',
      accessor: (row) => row.credit_limit - row.balance,
    },
    {
      key: 'terms',
      label: 'Terms (days)',
      numeric: true,
      tooltip: 'Number of days the customer has to settle their balance.',
      accessor: (row) => row.terms,
    },
    { key: 'status', label: 'Status', accessor: (row) => row.status },
  ],
}
