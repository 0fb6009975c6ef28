import { backendClient } from '@/core/backendClient'

export interface DemoTenantInsight {
  tenantId: string
  tenantName: string
  contactEmail: string
  totalActions: number
  /** The latest first. */
  uniqueModules: string[]
  mostUsedModule: string
  lastActive: string
  readyToConvert: boolean
}

interface Activity {
  tenant_id: string | null
  module: string | null
  created_at: string
}

interface Company {
  name: string
  contact_email: string | null
  demo_tenant_id: string | null
}

const READY_ACTIONS = 20
const READY_MODULES = 3

/** What the rows, newest first, say of each company that trains; the busiest comes first. */
export function insightsOf(rows: readonly Activity[], companies: readonly Company[]): DemoTenantInsight[] {
  const byTenant = new Map<string, Activity[]>()
  for (const row of rows) {
    if (row.tenant_id) byTenant.set(row.tenant_id, [...(byTenant.get(row.tenant_id) ?? []), row])
  }
  return [...byTenant]
    .map(([tenantId, actions]) => {
      const company = companies.find(({ demo_tenant_id }) => demo_tenant_id === tenantId)
      const uses = new Map<string, number>()
      for (const { module } of actions) if (module) uses.set(module, (uses.get(module) ?? 0) + 1)
      // Sorting keeps the order of equal ones: the latest used.
      const [mostUsed] = [...uses].sort(([, one], [, other]) => other - one)
      return {
        tenantId,
        tenantName: company?.name ?? 'Unknown Tenant',
        contactEmail: company?.contact_email ?? '',
        totalActions: actions.length,
        uniqueModules: [...uses.keys()],
        mostUsedModule: mostUsed?.[0] ?? '',
        lastActive: actions[0]!.created_at,
        readyToConvert: actions.length >= READY_ACTIONS && uses.size >= READY_MODULES,
      }
    })
    .sort((one, other) => other.totalActions - one.totalActions)
}

const NEWEST = 1000
const FRESH_MS = 120_000

export const demoInsights = {
  queryKey: ['demo-insights'],
  staleTime: FRESH_MS,
  async queryFn(): Promise<DemoTenantInsight[]> {
    const { data: rows } = await backendClient
      .from('demo_activity_log')
      .select('tenant_id, module, created_at')
      .order('created_at', { ascending: false })
      .limit(NEWEST)
      .throwOnError()
    const tenants = [...new Set(rows.flatMap(({ tenant_id }) => tenant_id ?? []))]
    if (tenants.length === 0) return []
    const { data: companies } = await backendClient
      .from('customers')
      .select('name, contact_email, demo_tenant_id')
      .eq('is_demo', false)
      .in('demo_tenant_id', tenants)
    return insightsOf(rows, companies ?? [])
  },
}
