import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import { readExtras, replaceCatalogExtras } from '@/device/storedExtras'
import { getTerminalAuth } from '@/device/terminalAuth'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { COMPANY_OPTIONS_REGISTRY } from './companyOptionsRegistry'

export type CompanyOptionRow = Pick<
  Tables<'company_options'>,
  'id' | 'tenant_id' | 'branch_id' | 'option_key' | 'enabled'
>

const DEFAULTS = new Map<string, boolean>(
  COMPANY_OPTIONS_REGISTRY.map(({ key, existingDefault }) => [key, existingDefault]),
)

export const companyOptionDefault = (key: string): boolean => DEFAULTS.get(key) ?? true

/** A branch's own choice, else its company's, else the default. `rows` are undefined as long as nobody knows them. */
export function isOptionEnabled(
  rows: readonly CompanyOptionRow[] | undefined,
  key: string,
  branchId?: string | null,
): boolean {
  const choices = rows?.filter((row) => row.option_key === key) ?? []
  const choice =
    (branchId && choices.find((row) => row.branch_id === branchId)) ||
    choices.find((row) => row.branch_id === null)
  return choice ? choice.enabled : companyOptionDefault(key)
}

/**
 * All choices of a company and its branches. A till reads them in its own name and remembers them: without a line it
 * must not fall back on defaults that its company has changed.
 */
export async function readCompanyOptions(tenantId: string): Promise<CompanyOptionRow[]> {
  const terminal = getTerminalAuth()
  if (!terminal?.branchId || terminal.customerId !== tenantId) return readAsUser(tenantId)
  try {
    const query = async () => ({
      data: (await readAsUser(tenantId)) as Tables<'company_options'>[],
      error: null,
    })
    const options = await selectWithProxyFallback('company_options', terminal.branchId, query)
    await replaceCatalogExtras('company_options', tenantId, options).catch(() => {})
    return options
  } catch (error) {
    const remembered = await readExtras<CompanyOptionRow>('company_options', tenantId).catch(() => [])
    if (remembered.length === 0) throw error
    return remembered
  }
}

const readAsUser = (tenantId: string): Promise<CompanyOptionRow[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('company_options')
      .select('id, tenant_id, branch_id, option_key, enabled')
      .eq('tenant_id', tenantId)
      .order('id')
      .range(from, to),
  )
