import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'

const text = z.string().check(z.trim())

export const trackingSchema = z.object({
  meta_pixel_id: text,
  meta_capi_enabled: z.boolean(),
  ga4_measurement_id: text,
  google_ads_conversion_id: text,
  google_ads_conversion_label: text,
  plausible_domain: text,
})

/** The row of the public site has no company, and there is one of it. */
export const trackingSettingsQuery = queryOptions({
  queryKey: ['analytics_settings'],
  async queryFn() {
    const { data } = await backendClient
      .from('analytics_settings')
      .select()
      .is('tenant_id', null)
      .maybeSingle()
      .throwOnError()
    return data
  },
})

export const saveTrackingSettings = saveRow('analytics_settings', { tenant_id: null })
