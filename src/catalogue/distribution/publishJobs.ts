/*
 * Reads, creates and publishes the jobs that bring a menu to a set of stores. `targetsQuery`
 * supplies the stores, `storesOf` narrows them to a scope, and `createPublishJob` writes the job
 * with a pending target for each store id it is given. `publishNow` marks the targets applied and
 * then the job published. A job with a time begins as scheduled and one without as draft; both
 * count as open.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { insertWithLines, type Row, updateExpected } from '@/core/writes'

export type PublishJob = Row<'menu_publish_jobs'>

export const jobsQuery = (tenantId: string) =>
  queryOptions({
    queryKey: ['menu_publish_jobs', tenantId],
    // Newest first; the id settles the order of jobs created at the same moment.
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('menu_publish_jobs')
          .select()
          .eq('tenant_id', tenantId)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

/** The open stores and the regions that they lie in. */
export const targetsQuery = (tenantId: string) =>
  queryOptions({
    queryKey: ['branches', tenantId, 'publisher'],
    async queryFn() {
      // The two reads don't depend on each other, and if either fails the query fails as a whole.
      const [stores, { data: regions }] = await Promise.all([
        readAllPages((from, to) =>
          backendClient
            .from('branches')
            .select('id, name, code, region_id')
            .eq('customer_id', tenantId)
            .eq('is_active', true)
            .order('name')
            .order('id')
            .range(from, to),
        ),
        backendClient
          .from('regions')
          .select('id, name, code')
          .eq('tenant_id', tenantId)
          .eq('is_active', true)
          .order('name')
          .throwOnError(),
      ])
      return { stores, regions }
    },
  })

/**
 * Derived from the query, so a column added to its select shows up here by itself.
 */
export type Targets = Awaited<ReturnType<NonNullable<ReturnType<typeof targetsQuery>['queryFn']>>>

export interface Scope {
  publish_scope: string
  region_id: string
  store_id: string
}

/**
 * Only the id that belongs to the scope counts: under 'store' a leftover `region_id` is ignored. A
 * scope other than these three finds no store.
 */
export const storesOf = ({ stores }: Pick<Targets, 'stores'>, scope: Scope) =>
  stores.filter(
    ({ id, region_id }) =>
      scope.publish_scope === 'all' ||
      (scope.publish_scope === 'region' && region_id !== null && region_id === scope.region_id) ||
      (scope.publish_scope === 'store' && id === scope.store_id),
  )

interface NewJob {
  id: string
  menu_name: string
  description: string | null
  publish_scope: string
  /** As it was typed, by the clock of the stores: "2027-01-16T08:00". */
  scheduled_at: string | null
}

/** The job with its stores, or neither. */
export const createPublishJob = (tenantId: string, job: NewJob, storeIds: readonly string[]) =>
  insertWithLines(
    {
      table: 'menu_publish_jobs',
      row: {
        ...job,
        tenant_id: tenantId,
        scheduled_at: job.scheduled_at && new Date(`${job.scheduled_at}+02:00`).toISOString(),
        status: job.scheduled_at ? 'scheduled' : 'draft',
      },
    },
    {
      table: 'menu_publish_targets',
      rows: storeIds.map((store_id) => ({ job_id: job.id, store_id, status: 'pending' })),
    },
  )

export const isOpen = ({ status }: Pick<PublishJob, 'status'>) => status === 'draft' || status === 'scheduled'

/** The job comes last: as long as a store is missing, it can be published again. */
export async function publishNow({ id, status }: Pick<PublishJob, 'id' | 'status'>): Promise<void> {
  // One moment for the targets and the job.
  const now = new Date().toISOString()
  // Takes in all targets of the job whatever their status, so publishing again also renews
  // `applied_at` on those already applied.
  await backendClient
    .from('menu_publish_targets')
    .update({ status: 'applied', applied_at: now })
    .eq('job_id', id)
    .select('id')
    .throwOnError()
  await updateExpected('menu_publish_jobs', id, { status }, { status: 'published', published_at: now })
}
