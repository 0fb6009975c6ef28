import { backendClient } from '@/core/backendClient'
import type { PlatformCounts } from '../console/platformCounts'

interface Slice {
  name: string
  value: number
}

export interface NewestError {
  id: string
  error_type: string
  error_message: string | null
  severity: string
  is_resolved: boolean
  user_email: string | null
  timestamp: string
}

export interface PlatformActivity {
  size: PlatformCounts
  approvals: number
  errors_open: number
  errors_critical: number
  /** Of 30 days, with VAT. */
  revenue: number
  invoices: number
  signups: number
  emails: number
  days: { day: string; revenue: number; invoices: number; signups: number; errors: number }[]
  /** Of 7 days. */
  severities: Slice[]
  mails: Slice[]
  largest: { id: string; name: string; stores: number; people: number }[]
  newest_errors: NewestError[]
}

export const platformActivity = {
  queryKey: ['platform-activity'],
  async queryFn() {
    const { data } = await backendClient.rpc('platform_activity').throwOnError()
    return data as unknown as PlatformActivity
  },
}
