import { Copy, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { saveRow } from '@/core/writes'
import { copyText } from '@/shared/files'
import { dateTime, day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ONLY_ON_RECORD } from '../governance/onlyOnRecord'
import { useHqEditGuard } from '../governance/useHqEditGuard'
import {
  campaignSchema,
  campaignsOf,
  createVoucher,
  NEW_VOUCHER,
  redemptionsOf,
  VOUCHER_TYPES,
  voucherSchema,
  vouchersOf,
} from './discountVouchers'

type Voucher = RowOf<ReturnType<typeof vouchersOf>>
type Campaign = RowOf<ReturnType<typeof campaignsOf>>
type Redemption = RowOf<ReturnType<typeof redemptionsOf>>

const period = (from: string | null, until: string | null) =>
  [day(from), until && day(until)].filter(Boolean).join(' — ')

const STATUS = { ...ACTIVE_COLUMN, sortable: false }

const VOUCHERS: DataColumn<Voucher>[] = [
  { key: 'code', header: 'Code', searchable: true, sortable: false, width: 160 },
  {
    key: 'voucher_type',
    header: 'Type',
    width: 80,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ voucher_type }) => (voucher_type === 'fixed' ? 'Fixed' : '%'),
  },
  {
    key: 'value',
    header: 'Value',
    numeric: true,
    width: 120,
    sortable: false,
    cell: ({ voucher_type, value }) => (voucher_type === 'fixed' ? money(value) : `${value ?? 0}%`),
  },
  {
    key: 'uses',
    header: 'Uses',
    width: 90,
    hideOnPhone: 'entirely',
    value: ({ times_used, max_uses }) => `${times_used ?? 0}/${max_uses}`,
  },
  {
    key: 'valid',
    header: 'Valid',
    hideOnPhone: true,
    value: (row) => period(row.valid_from, row.valid_until),
  },
  STATUS,
  {
    key: 'created_at',
    header: 'Created',
    width: 120,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
]

const CAMPAIGNS: DataColumn<Campaign>[] = [
  { key: 'name', header: 'Name', searchable: true, sortable: false },
  { key: 'campaign_type', header: 'Type', width: 120, sortable: false, hideOnPhone: true },
  {
    key: 'period',
    header: 'Period',
    hideOnPhone: true,
    value: (row) => period(row.start_date, row.end_date),
  },
  STATUS,
  { key: 'created_at', header: 'Created', width: 120, cell: ({ created_at }) => day(created_at) },
]

const REDEMPTIONS: DataColumn<Redemption>[] = [
  { key: 'redeemed_at', header: 'Date', cell: ({ redeemed_at }) => dateTime(redeemed_at) },
  {
    key: 'discount_amount',
    header: 'Discount',
    numeric: true,
    width: 140,
    sortable: false,
    cell: ({ discount_amount }) => money(discount_amount),
  },
]

const NEWEST = { key: 'created_at', direction: 'desc' } as const

export default function VouchersPage() {
  const { tenantId, branchId } = usePortalContext().context
  return tenantId ? <Vouchers tenantId={tenantId} branchId={branchId} /> : null
}

function Vouchers({ tenantId, branchId }: { tenantId: string; branchId: string | undefined }) {
  const { canEdit, guard, banner } = useHqEditGuard('Vouchers')
  const [creating, create] = useState<'voucher' | 'campaign' | null>(null)
  const vouchers = useMemo(() => vouchersOf(tenantId), [tenantId])
  const campaigns = useMemo(() => campaignsOf(tenantId), [tenantId])
  const redemptions = useMemo(() => redemptionsOf({ tenantId, branchId }), [tenantId, branchId])

  async function copy({ code }: Voucher) {
    if (await copyText(code)) notify.success('Code copied')
    else notify.error('The browser keeps its clipboard to itself. Mark the code and copy it.')
  }

  return (
    <>
      <PageHeader
        title="Vouchers"
        subtitle={ONLY_ON_RECORD}
        className="gap-y-2 max-sm:flex-wrap"
        actions={
          canEdit && (
            <>
              <Button variant="outline" onClick={() => guard('New Campaign', () => create('campaign'))}>
                <Plus /> New Campaign
              </Button>
              <Button onClick={() => guard('New Voucher', () => create('voucher'))}>
                <Plus /> New Voucher
              </Button>
            </>
          )
        }
      />
      {banner}
      <TabbedSections
        tabs={[
          {
            value: 'vouchers',
            label: 'Vouchers',
            content: (
              <DataTable
                label="Vouchers"
                source={vouchers}
                columns={VOUCHERS}
                defaultSort={NEWEST}
                rowMenu={(voucher) => [{ label: 'Copy code', icon: Copy, onSelect: () => copy(voucher) }]}
                empty={{ title: 'No vouchers created yet.' }}
              />
            ),
          },
          {
            value: 'campaigns',
            label: 'Campaigns',
            content: (
              <DataTable
                label="Campaigns"
                source={campaigns}
                columns={CAMPAIGNS}
                defaultSort={NEWEST}
                empty={{ title: 'No campaigns yet.' }}
              />
            ),
          },
          {
            value: 'redemptions',
            label: 'Redemptions',
            content: (
              <DataTable
                label="Recent Redemptions"
                source={redemptions}
                columns={REDEMPTIONS}
                defaultSort={{ key: 'redeemed_at', direction: 'desc' }}
                empty={{ title: 'No redemptions yet.' }}
              />
            ),
          },
        ]}
      />
      <FormDialog open={creating === 'voucher'} onClose={() => create(null)} refresh={['vouchers']}>
        <VoucherForm tenantId={tenantId} />
      </FormDialog>
      <FormDialog open={creating === 'campaign'} onClose={() => create(null)} refresh={['loyalty_campaigns']}>
        <CampaignForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}

function VoucherForm({ tenantId }: { tenantId: string }) {
  const form = useRecordForm({
    schema: voucherSchema,
    record: NEW_VOUCHER(),
    save: createVoucher(tenantId, useAuth().user?.id),
    success: ({ code }) => `Voucher ${code} created`,
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Voucher" saveLabel="Create">
      <FormField control={control} name="code" label="Code (leave blank to auto-generate)">
        {(field) => <Input {...field} autoComplete="off" placeholder="AUTO" className="uppercase" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="voucher_type" label="Type">
          {(field) => <Select {...field} options={VOUCHER_TYPES} />}
        </FormField>
        <FormField control={control} name="value" label="Value">
          {(field) => (
            <NumberField
              {...field}
              min={0}
              max={form.watch('voucher_type') === 'percentage' ? 100 : undefined}
            />
          )}
        </FormField>
        <FormField control={control} name="valid_from" label="Valid From">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="valid_until" label="Valid Until (optional)">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="max_uses" label="Max Uses">
          {(field) => <NumberField {...field} min={1} decimals={0} />}
        </FormField>
        <FormField control={control} name="min_order_amount" label="Min Order Amount">
          {(field) => <NumberField {...field} min={0} />}
        </FormField>
      </div>
    </RecordForm>
  )
}

function CampaignForm({ tenantId }: { tenantId: string }) {
  const form = useRecordForm({
    schema: campaignSchema,
    record: { start_date: sastDateString() },
    save: saveRow('loyalty_campaigns', { tenant_id: tenantId, created_by: useAuth().user?.id }),
    success: 'Campaign created',
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Campaign" saveLabel="Create">
      <FormField control={control} name="name" label="Campaign Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="Summer Special" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <FormField control={control} name="start_date" label="Start Date">
        {(field) => <DateField {...field} />}
      </FormField>
      <FormField control={control} name="end_date" label="End Date (optional)">
        {(field) => <DateField {...field} />}
      </FormField>
    </RecordForm>
  )
}
