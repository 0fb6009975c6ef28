import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { centreKey, invokeAppOperations } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'
import {
  CAMPAIGN_STATES,
  COHORTS,
  campaignSchema,
  type PushCampaign,
  saveCampaign,
  TIERS,
  targetOf,
} from './campaigns'

const figure = (key: 'targeted_count' | 'sent_count' | 'failed_count' | 'opened_count', header: string) =>
  ({ key, header, numeric: true, width: 100, hideOnPhone: true }) satisfies DataColumn<PushCampaign>

const COLUMNS: DataColumn<PushCampaign>[] = [
  { key: 'title', header: 'Campaign', searchable: true },
  { key: 'message_class', header: 'Class', under: 'title', hideOnPhone: 'entirely' },
  {
    key: 'status',
    header: 'Status',
    width: 180,
    cell: ({ status }) => (
      <State needs={status === 'missed' ? 'soon' : undefined}>{CAMPAIGN_STATES[status]}</State>
    ),
  },
  {
    key: 'scheduled_at',
    header: 'Scheduled',
    width: 172,
    hideOnPhone: true,
    cell: ({ scheduled_at }) => (scheduled_at ? dateTime(scheduled_at) : '—'),
  },
  figure('targeted_count', 'Targeted'),
  figure('sent_count', 'Sent'),
  figure('failed_count', 'Failed'),
  figure('opened_count', 'Opened'),
]

const REFRESHED = ['app-operations']

/** Messages to the phones of members who agreed to get them. */
export default function PushCampaigns({ customerId, overview }: CentreProps) {
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('campaign_list', customerId),
    queryFn: () => invokeAppOperations('campaign_list', customerId, {}),
  })
  const [isAdding, setAdding] = useState(false)
  const cancelling = useSave(
    (campaignId: string) => invokeAppOperations('campaign_cancel', customerId, { campaignId }),
    { failure: 'Cancel failed', refresh: REFRESHED },
  )
  return (
    <>
      <DataTable
        named
        label="Marketing push campaigns"
        note={`${
          overview.capabilities.marketingPush
            ? 'Marketing push is enabled for this organisation.'
            : 'Marketing push delivery is OFF — campaigns can be prepared and audience-tested, but nothing is delivered.'
        } Only members with current marketing consent and an active device are ever targeted.`}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus /> New campaign
          </Button>
        }
        fill
        columns={COLUMNS}
        rows={data?.campaigns}
        error={error}
        onRetry={refetch}
        rowMenu={({ id, status }) => [
          (status === 'draft' || status === 'scheduled') && {
            label: 'Cancel',
            onSelect: () => cancelling.mutate(id),
          },
        ]}
        empty={{
          title: 'No campaigns yet.',
          action: { label: 'New campaign', onClick: () => setAdding(true) },
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} refresh={REFRESHED}>
        <CampaignForm customerId={customerId} isPushOn={overview.capabilities.marketingPush} />
      </FormDialog>
    </>
  )
}

function CampaignForm({ customerId, isPushOn }: { customerId: string; isPushOn: boolean }) {
  const form = useRecordForm({
    schema: campaignSchema,
    record: { cohort: 'all' as const, tier: 'all' as const },
    save: saveCampaign(customerId),
    success: isPushOn
      ? 'Campaign saved'
      : { title: 'Campaign saved', description: 'Nothing is sent until push delivery is enabled.' },
    failure: 'Could not save campaign',
  })
  const { control } = form
  const { data } = useQuery({
    queryKey: centreKey('community_list', customerId),
    queryFn: () => invokeAppOperations('community_list', customerId, {}),
  })
  return (
    <RecordForm
      form={form}
      title="New campaign"
      subtitle="With a time it is sent then, if push delivery is on. Without one it stays a draft."
      saveLabel="Save campaign"
    >
      <FormField control={control} name="title" label="Title" required>
        {(field) => <Input {...field} maxLength={120} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="body" label="Message" required>
        {(field) => <Textarea {...field} rows={3} maxLength={500} />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="cohort" label="Cohort">
          {(field) => <Select {...field} options={COHORTS} />}
        </FormField>
        <FormField control={control} name="tier" label="Loyalty tier">
          {(field) => <Select {...field} options={TIERS} />}
        </FormField>
        <FormField control={control} name="scheduled_at" label="Schedule (optional)">
          {(field) => <Input {...field} type="datetime-local" />}
        </FormField>
        <FormField control={control} name="post_id" label="Linked community post (optional)">
          {(field) => (
            <SearchSelect
              {...field}
              options={[
                { value: '', label: 'None' },
                ...(data?.posts ?? []).map(({ id, title }) => ({ value: id, label: title })),
              ]}
            />
          )}
        </FormField>
      </div>
      <Audience
        customerId={customerId}
        {...targetOf({ cohort: form.watch('cohort'), tier: form.watch('tier') })}
      />
    </RecordForm>
  )
}

/** Follows what is chosen above, so that nobody sends to more people than he thinks. */
function Audience({ customerId, cohort, tiers }: { customerId: string } & ReturnType<typeof targetOf>) {
  const { data, error } = useQuery({
    queryKey: centreKey('campaign_preview', customerId, cohort, tiers),
    queryFn: () => invokeAppOperations('campaign_preview', customerId, { campaign: { cohort, tiers } }),
  })
  if (error) return <p className="text-destructive">Preview failed: {failureText(error)}</p>
  const audience = data?.audience
  return (
    <p className="text-muted-foreground" aria-live="polite">
      Consent-filtered audience:{' '}
      {audience
        ? `${count(audience.patrons)} members, ${count(audience.devices)} active devices, ${count(audience.suppressed)} suppressed (no consent)`
        : '…'}
    </p>
  )
}
