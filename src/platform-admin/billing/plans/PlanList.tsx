import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { planOffer } from '@/shared/planOffer'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { PlanForm } from './PlanForm'
import { deactivatePlan, type Plan, plansQuery, withVat } from './plans'

/** A plan without a price says why. */
const price = (plan: Plan, amount: number | null) => (planOffer(plan, 'monthly') ? money(amount) : 'Custom')

const COLUMNS: DataColumn<Plan>[] = [
  {
    key: 'name',
    header: 'Plan',
    searchable: true,
    cell: ({ name, is_active }) => (
      <span className={cn('truncate', !is_active && 'text-muted-foreground')}>{name}</span>
    ),
  },
  { key: 'slug', header: 'Slug', width: 140, searchable: true, hideOnPhone: 'entirely' },
  {
    key: 'monthly_price',
    header: 'Monthly (excl)',
    width: 140,
    numeric: true,
    cell: (plan) => price(plan, plan.monthly_price),
  },
  {
    key: 'with_vat',
    header: 'Monthly (incl)',
    width: 140,
    numeric: true,
    hideOnPhone: 'entirely',
    value: ({ monthly_price }) => withVat(monthly_price),
    cell: (plan) => price(plan, withVat(plan.monthly_price)),
  },
  {
    key: 'yearly_price',
    header: 'Annual (excl)',
    width: 140,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: (plan) => price(plan, plan.yearly_price),
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 130,
    hideOnPhone: true,
    cell: ({ is_active, is_hidden }) => (
      <State>{is_active ? (is_hidden ? 'Active, hidden' : 'Active') : 'Off'}</State>
    ),
  },
]

/** The platform's price list. */
export default function PlanList() {
  const { data: plans, error, refetch } = useQuery(plansQuery)
  const [edited, edit] = useState<Plan | number | null>(null)
  const deactivating = useSave(deactivatePlan, {
    success: 'Plan deactivated',
    refresh: ['subscription_plans'],
  })
  return (
    <>
      <DataTable
        label="Subscription Plans & Packages"
        named
        note="All prices excl. VAT (15%). Annual = Monthly × 10."
        name="plans"
        rows={plans}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        onRowClick={edit}
        rowMenu={(plan) => [
          { label: 'Edit', onSelect: () => edit(plan) },
          plan.is_active && {
            label: 'Deactivate',
            destructive: true,
            onSelect: () => deactivating.mutate(plan),
          },
        ]}
        actions={
          plans && (
            <Button size="sm" onClick={() => edit(plans.length)}>
              <Plus />
              Add Plan
            </Button>
          )
        }
        empty={{ title: 'No plans configured' }}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        {edited !== null && <PlanForm plan={edited} />}
      </FormDialog>
    </>
  )
}
