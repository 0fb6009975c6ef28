import { backendClient } from '@/core/backendClient'
import {
  CHANGED_UNDER_FORM,
  type Insert,
  type Row,
  RowChangedError,
  saveRow,
  updateExpected,
} from '@/core/writes'
import { momentOf } from '@/shared/typedMoment'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { RecordChange } from '@/ui/record/useRecordForm'

type OfCompany = { company: { name: string } | null }
export type DataRequest = Row<'dsar_requests'> & OfCompany
export type Breach = Row<'breach_notifications'> & OfCompany

const OPEN = ['pending', 'in_progress']

/** One company's requests, or all that any company still has to answer. */
export const requestsOf = (tenantId?: string): RowSource<DataRequest> => {
  const requests = () => backendClient.from('dsar_requests').select('*, company:customers(name)')
  return (() =>
    tenantId
      ? requests().eq('tenant_id', tenantId)
      : requests().in('status', OPEN)) as unknown as RowSource<DataRequest>
}

export const breachesOf = (tenantId?: string): RowSource<Breach> => {
  const breaches = () => backendClient.from('breach_notifications').select('*, company:customers(name)')
  return (() =>
    tenantId
      ? breaches().eq('tenant_id', tenantId)
      : breaches().eq('status', 'open')) as unknown as RowSource<Breach>
}

export interface PrivacyFigures {
  requests: { open: number; next_due: string | null }
  breaches: { open: number; to_report: number }
  consents: number
  /** Of one company; null before its first save. */
  config: { is_published: boolean; has_text: boolean | null } | null
  companies: { all: number; published: number }
}

/** Under a table's name, so that they are read again with its list. */
export const privacyFigures = (tenantId?: string) => ({
  queryKey: ['dsar_requests', 'figures', tenantId],
  async queryFn() {
    const { data } = await backendClient.rpc('privacy_figures', { _tenant_id: tenantId }).throwOnError()
    return data as unknown as PrivacyFigures
  },
})

export const REQUEST_TYPES = [
  { value: 'access', label: 'Access (view my data)' },
  { value: 'correction', label: 'Correction (fix my data)' },
  { value: 'deletion', label: 'Deletion (delete my data)' },
  { value: 'objection', label: 'Objection (stop processing)' },
]

export const requestSchema = z.object({
  requester_name: z.string().check(z.trim(), z.minLength(1)),
  requester_email: z.email('Enter an e-mail address'),
  request_type: z.string(),
  description: z.string(),
})

/** From each state the next ones; what is completed or rejected stays so. */
const NEXT: Record<string, readonly string[]> = {
  pending: ['in_progress', 'rejected'],
  in_progress: ['completed'],
}

export const mayBecome = ({ status }: Pick<DataRequest, 'status'>, next: string) =>
  NEXT[status]?.includes(next) ?? false

interface Decision {
  request: Pick<DataRequest, 'id' | 'status'>
  status: string
}

export const decideRequest = ({ request, status }: Decision) =>
  updateExpected(
    'dsar_requests',
    request.id,
    { status: request.status },
    { status, ...(status === 'completed' && { completed_at: new Date().toISOString() }) },
  )

export const SEVERITIES = [
  { value: 'low', label: 'Low' },
  { value: 'medium', label: 'Medium' },
  { value: 'high', label: 'High' },
  { value: 'critical', label: 'Critical' },
]

export const breachSchema = z.object({
  breach_date: z.string().check(z.minLength(1)),
  description: z.string().check(z.trim(), z.minLength(1)),
  severity: z.string(),
  data_subjects_affected: z.nullable(
    z.number().check(z.int('Enter a whole number'), z.gte(0, 'Enter 0 or more')),
  ),
  data_types_affected: z.string(),
})

const typedList = (text: string) =>
  text
    .split(',')
    .map((each) => each.trim())
    .filter(Boolean)

/** Whoever reports it signs it. */
export const logBreach =
  (tenantId: string, userId: string | undefined) =>
  ({ id, values }: Pick<RecordChange<z.output<typeof breachSchema>>, 'id' | 'values'>) => {
    const breach: Insert<'breach_notifications'> = {
      ...values,
      tenant_id: tenantId,
      reported_by: userId,
      breach_date: momentOf(values.breach_date),
      data_subjects_affected: values.data_subjects_affected ?? 0,
      data_types_affected: typedList(values.data_types_affected),
    }
    return saveRow('breach_notifications')({ id, isNew: true, changes: breach, seen: {} })
  }

export const noteRegulatorTold = (id: string) =>
  updateExpected('breach_notifications', id, { regulator_notified: false }, { regulator_notified: true })

export const closeBreach = (id: string) =>
  updateExpected('breach_notifications', id, { status: 'open' }, { status: 'closed' })

export const retentionOf = (tenantId: string): RowSource<Row<'data_retention_policies'>> =>
  (() =>
    backendClient
      .from('data_retention_policies')
      .select('*')
      .eq('tenant_id', tenantId)) as unknown as RowSource<Row<'data_retention_policies'>>

export type PrivacyConfig = Row<'popia_config'>

export const configSchema = z.object({
  information_officer_name: z.string(),
  information_officer_email: z.union([z.literal(''), z.email('Enter an e-mail address')]),
  information_officer_phone: z.string(),
  company_registration: z.string(),
  is_published: z.boolean(),
  privacy_policy_text: z.string(),
  cookie_policy_text: z.string(),
  terms_of_service_text: z.string(),
})

export const privacyConfig = (tenantId: string) => ({
  queryKey: ['popia_config', tenantId],
  async queryFn(): Promise<PrivacyConfig | null> {
    const { data } = await backendClient
      .from('popia_config')
      .select()
      .eq('tenant_id', tenantId)
      .maybeSingle()
      .throwOnError()
    return data
  },
})

const TAKEN = '23505'

/** A company has one such record, and two operators may begin it at once. `read` is the one that the form shows. */
export const savePrivacyConfig =
  (tenantId: string, read: PrivacyConfig | null) =>
  async (change: Pick<RecordChange, 'id' | 'changes' | 'seen'>): Promise<PrivacyConfig> => {
    const save = saveRow('popia_config', { tenant_id: tenantId })
    // The texts are too long to be compared one by one, so the time of the last change speaks for them.
    if (read) {
      const seen = { ...change.seen, updated_at: read.updated_at }
      return save({ ...change, id: read.id, isNew: false, seen })
    }
    try {
      return await save({ ...change, isNew: true })
    } catch (error) {
      if ((error as { code?: string }).code === TAKEN) throw new RowChangedError(CHANGED_UNDER_FORM)
      throw error
    }
  }
