import { useQuery } from '@tanstack/react-query'
import type { Row } from '@/core/writes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormPart } from '@/ui/record/FormPart'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { SetupGuide } from './SetupGuide'
import { siteDomain } from './siteDomain'
import { saveTrackingSettings, trackingSchema, trackingSettingsQuery } from './trackingSettings'

/** The counting services and advertisers that the public site tells of its visits. */
export function TrackingSettingsForm() {
  const { data, error, refetch } = useQuery(trackingSettingsQuery)
  return (
    <div className="grid gap-4">
      <SetupGuide />
      {data !== undefined ? (
        <FormPart>
          <SettingsForm settings={data} />
        </FormPart>
      ) : error ? (
        <LoadError what="The tracking settings" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-96" />
      )}
    </div>
  )
}

function SettingsForm({ settings }: { settings: Row<'analytics_settings'> | null }) {
  const form = useRecordForm({
    schema: trackingSchema,
    record: settings ?? {},
    save: saveTrackingSettings,
    success: {
      title: 'Settings saved',
      description: 'Tracking IDs updated. Reload the public site to load loaders.',
    },
    failure: 'Save failed',
    refresh: ['analytics_settings'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Tracking IDs"
      subtitle="Paste your IDs here. The site loads them asynchronously — no rebuild, leave blank to add later."
      saveLabel="Save tracking settings"
    >
      <FormField
        control={control}
        name="meta_pixel_id"
        label="Meta Pixel ID"
        hint="Meta Events Manager → Data Sources → your Pixel → 15–16 digit ID."
      >
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. 1234567890123456" />}
      </FormField>
      <FormSwitch
        control={control}
        name="meta_capi_enabled"
        label="Meta Conversions API (server-side)"
        hint="Requires META_ACCESS_TOKEN secret. Improves attribution against ad-blockers/iOS. Kept on record only: the backend sends Meta no events."
      />
      <FormField
        control={control}
        name="ga4_measurement_id"
        label="Google Analytics 4 Measurement ID"
        hint="GA4 → Admin → Data Streams → Web → Measurement ID."
      >
        {(field) => <Input {...field} autoComplete="off" placeholder="G-XXXXXXXXXX" />}
      </FormField>
      <FormField
        control={control}
        name="google_ads_conversion_id"
        label="Google Ads Conversion ID"
        hint="Google Ads → Tools → Conversions → your action → Tag setup. It starts with “AW-”."
      >
        {(field) => <Input {...field} autoComplete="off" placeholder="AW-1234567890" />}
      </FormField>
      <FormField
        control={control}
        name="google_ads_conversion_label"
        label="Google Ads Conversion Label"
        hint="Same screen as the Conversion ID — the value after the “/”. Kept on record only: the site reports no conversions."
      >
        {(field) => <Input {...field} autoComplete="off" placeholder="abcDEFghIJ123" />}
      </FormField>
      <FormField control={control} name="plausible_domain" label="Plausible domain (optional)">
        {(field) => <Input {...field} autoComplete="off" placeholder={siteDomain()} />}
      </FormField>
      <p className="text-muted-foreground">
        <Badge variant="info">Tip</Badge> Tag Facebook ads with{' '}
        <code className="wrap-anywhere text-xs">
          ?utm_source=facebook&utm_medium=cpc&utm_campaign=YOUR_CAMPAIGN
        </code>{' '}
        for clean reporting.
      </p>
      <p className="text-muted-foreground">
        The built-in tracker captures every visit, source, geo, page and device automatically — even if no IDs
        are set.
      </p>
    </RecordForm>
  )
}
