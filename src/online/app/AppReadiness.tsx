/*
 * Judges whether a branch can take orders in the app and shows what the verdict rests on. Three
 * queries feed it: the branch's scheduling, its app menu and the company's app settings. The
 * sections below call the same query options again instead of getting data passed down, and equal
 * query keys let them share one cached result. Nothing here writes; the page only reads and
 * summarises.
 */
import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { type Fact, Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { type AppMenuItem, appMenuOf, isBlocked, issuesOf, nameOf, summariseAppMenu } from './appMenu'
import { NOT_CONFIGURED, SchedulingFindings, schedulingFacts } from './SchedulingFindings'
import { schedulingOf } from './schedulingReadiness'

/**
 * Scheduling needs both ids, the menu only the branch and the company's services only the tenant.
 */
interface Place {
  tenantId: string
  branchId: string
}

/** What the company has switched on in its members' app; null where it has none. */
const companyAppOf = (tenantId: string) => ({
  queryKey: ['customer_app_settings', tenantId, 'services'],
  // maybeSingle() gives null where there is no row, and throwOnError() makes a failed read reject.
  // So null reliably means "no app set up" and is never a hidden error.
  queryFn: async () => {
    const { data } = await backendClient
      .from('customer_app_settings')
      .select('enabled_branch_ids, wallet_enabled, payments_enabled, push_notifications_enabled')
      .eq('customer_id', tenantId)
      .maybeSingle()
      .throwOnError()
    return data
  },
})

/** Whether members can order at the branch in the app, and why not. */
export function AppReadiness(place: Place) {
  return (
    <div className="grid grid-cols-1 gap-4">
      <Readiness {...place} />
      <div className="grid grid-cols-1 items-start gap-x-10 gap-y-8 xl:grid-cols-[minmax(0,1fr)_22rem]">
        <Offered branchId={place.branchId} />
        {/* Beneath, it would lie behind the whole menu. */}
        <div className="max-xl:order-first">
          <CompanyServices tenantId={place.tenantId} />
        </div>
      </div>
    </div>
  )
}

/**
 * Only "No" is marked as needing something; "Yes" stays plain text.
 */
const yesOrNo = (isSo: boolean) => (isSo ? 'Yes' : <State needs="now">No</State>)

/**
 * Joins the three queries into one verdict. Errors of scheduling and of the company's app are
 * shown before anything else, then the skeleton, and only with a loaded branch the alert, the
 * checks and the findings.
 */
function Readiness({ tenantId, branchId }: Place) {
  const scheduling = useQuery(schedulingOf(tenantId, [branchId]))
  const menu = useQuery(appMenuOf(branchId))
  const app = useQuery(companyAppOf(tenantId))
  // schedulingOf takes a list of branches; it was asked for this one alone, so the first entry is
  // the one wanted.
  const branch = scheduling.data?.[0]
  // Stays undefined until the menu is there, and the catalogue check then has no figures to show.
  const catalogue = menu.data && summariseAppMenu(menu.data)
  // No settings row, no list of branches and a list without this branch all come out as false.
  const isEnabled = app.data?.enabled_branch_ids?.includes(branchId) ?? false
  // All three must hold: an enabled branch with ready scheduling is still "Not ready" if its
  // catalogue isn't. Data that hasn't arrived counts as false as well, which is why the badge and
  // the alerts wait for loading to end.
  const isReady = isEnabled && branch?.ready === true && catalogue?.ready === true
  // True only while a query loads with nothing to show yet. A later refetch in the background
  // leaves the checks on the screen.
  const isLoading = scheduling.isLoading || menu.isLoading || app.isLoading

  // The badge tests app.data against undefined and not for truth: null is a real answer, a company
  // without an app, and earns "Not ready", whereas a failed first read leaves undefined and shows
  // no badge.
  return (
    <Section
      title="Mobile app readiness"
      note="What is actually saved for this branch. Anything not saved is shown as “Not configured” — no assumed trading hours, prices or defaults."
      action={
        branch &&
        app.data !== undefined &&
        !isLoading && <State needs={isReady ? undefined : 'now'}>{isReady ? 'Ready' : 'Not ready'}</State>
      }
    >
      {scheduling.error ? (
        <LoadError what="Scheduling" error={scheduling.error} onRetry={scheduling.refetch} />
      ) : app.error ? (
        // "Not ready" would send somebody to look for a fault that there is none.
        <LoadError what="The company's app" error={app.error} onRetry={app.refetch} />
      ) : isLoading || !branch ? (
        <Skeleton className="h-56" />
      ) : (
        <div className="grid grid-cols-1 gap-3">
          {isReady ? (
            <Alert variant="success">
              This branch is enabled on the app with saved trading hours, an enabled collection window and a
              priced, visible catalogue.
            </Alert>
          ) : (
            <Alert variant="destructive">
              This branch is not ready for live app orders yet — see the checks below.
            </Alert>
          )}
          <Checks
            facts={[
              { label: 'Enabled on app', value: yesOrNo(isEnabled) },
              { label: 'Accepting orders', value: yesOrNo(branch.acceptsOnlineOrders) },
              ...schedulingFacts(branch, 'Orders per slot'),
              {
                label: 'Catalogue',
                value: catalogue ? (
                  <State needs={catalogue.ready ? undefined : 'now'}>
                    {count(catalogue.live)} live of {count(catalogue.items.length)}
                    {catalogue.unpriced > 0 && ` · ${count(catalogue.unpriced)} without a price`}
                  </State>
                ) : (
                  NOT_CONFIGURED
                ),
              },
            ]}
          />
          <SchedulingFindings {...branch} />
        </div>
      )}
    </Section>
  )
}

/** In two columns where there is room, read downwards. */
function Checks({ facts }: { facts: Fact[] }) {
  // Rounding up puts an odd fact into the first column. Readiness passes 8 (two of its own, five
  // from schedulingFacts and the catalogue), so each column gets 4; 7 would be split into 4 and 3.
  const half = Math.ceil(facts.length / 2)
  return (
    <div className="grid grid-cols-1 border-y max-lg:divide-y max-lg:divide-hairline lg:grid-cols-2 lg:gap-x-10">
      <Facts facts={facts.slice(0, half)} />
      <Facts facts={facts.slice(half)} />
    </div>
  )
}

/**
 * The rows carry product_id again as `id`, added in Offered.
 */
const COLUMNS: DataColumn<AppMenuItem & { id: string }>[] = [
  { key: 'name', header: 'Product', value: nameOf },
  {
    key: 'price',
    header: 'Branch price',
    numeric: true,
    width: 130,
    // A price of 0 counts as a price here; only null is marked.
    cell: ({ price }) => (price === null ? <State needs="now">No branch price</State> : money(price)),
  },
  {
    key: 'modifiers',
    header: 'Modifier groups',
    width: 170,
    hideOnPhone: true,
    // The number comes first, then the names: the groups Milk and Size give "2 · Milk, Size", and
    // an empty list gives "None".
    value: ({ modifier_groups: groups }) =>
      groups.length > 0 ? `${groups.length} · ${groups.join(', ')}` : 'None',
  },
  {
    key: 'status',
    header: 'Status',
    width: 150,
    hideOnPhone: true,
    // Without issues the join gives an empty string, which `||` turns into "Live". With several,
    // all are listed with a dot between them.
    value: (item) => issuesOf(item).join(' · ') || 'Live',
    // Hidden is what somebody wanted.
    cell: (item) => (
      <State needs={isBlocked(item) ? 'now' : undefined}>{issuesOf(item).join(' · ') || 'Live'}</State>
    ),
  },
]

/**
 * Shows the branch's menu without any way to change it. The totals in the toolbar and the rows
 * come from the same summary, so they can't disagree.
 */
function Offered({ branchId }: { branchId: string }) {
  const { data, error, refetch } = useQuery(appMenuOf(branchId))
  // Until the data is there this is undefined and so are the rows, which keeps "not loaded" apart
  // from a loaded menu with no products.
  const menu = data && summariseAppMenu(data)
  return (
    <Section
      title="App catalogue"
      note="Read-only snapshot of what this branch offers in the app, with the effective branch price and linked modifier groups. Catalogue changes are made in Products."
    >
      <DataTable
        label="App catalogue"
        rows={menu?.items.map((item) => ({ ...item, id: item.product_id }))}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        toolbar={
          menu && (
            <p className="text-muted-foreground tabular-nums">
              {counted(menu.items.length, 'item')} · {count(menu.visible)} visible · {count(menu.live)} live
              {menu.unpriced > 0 && (
                <span className="text-destructive"> · {count(menu.unpriced)} without a branch price</span>
              )}
            </p>
          )
        }
        empty={{ title: "No products have been added to this branch's app catalogue yet." }}
      />
    </Section>
  )
}

/**
 * A setting that was never filled in (null) reads the same as one switched off.
 */
const available = (isOn: boolean | null) => (isOn ? 'Enabled' : 'Unavailable')

/**
 * Tells four cases apart, in this order: loading, failed, settings found, and no row for the
 * company. The last is reached only after a successful read that gave null. Branding is a fixed
 * text and isn't read from the settings.
 */
function CompanyServices({ tenantId }: Pick<Place, 'tenantId'>) {
  const { data: app, error, isLoading, refetch } = useQuery(companyAppOf(tenantId))
  return (
    <Section
      title="Head-office managed app services"
      note="These are set centrally for the whole company and cannot be changed from a store."
    >
      {isLoading ? (
        <Skeleton className="h-32" />
      ) : error ? (
        <LoadError what="The app's services" error={error} onRetry={refetch} />
      ) : app ? (
        <Facts
          className="border-y"
          facts={[
            { label: 'Branding', value: 'Managed by head office' },
            { label: 'Wallet & top-up', value: available(app.wallet_enabled) },
            { label: 'Online payments', value: available(app.payments_enabled) },
            { label: 'Push notifications', value: available(app.push_notifications_enabled) },
          ]}
        />
      ) : (
        <p>No company app is configured yet. Head office sets this up.</p>
      )}
      <p className="mt-2 text-muted-foreground text-xs">Contact head office to change any of these.</p>
    </Section>
  )
}
