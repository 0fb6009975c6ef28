import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { fetchPin, type TerminalPin } from '@/core/versions/terminalVersionPin'
import { type Row, saveRow, updateExpected } from '@/core/writes'
import { compareVersions } from '@/shared/versions'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { RecordChange } from '@/ui/record/useRecordForm'

export type DesktopTerminal = Omit<Tables<'desktop_terminals'>, 'id' | 'last_seen'> & {
  id: string
  last_seen: string
}

export const desktopTerminals = (() =>
  backendClient.from('desktop_terminals').select()) as unknown as RowSource<DesktopTerminal>

type Named = { name: string } | null
type NamedTerminal = { terminal: { terminal_code: string; branch: Named } | null }

export type ForcedUpdate = Row<'desktop_force_updates'> &
  NamedTerminal & { company: Named; branch: Named; author: { full_name: string | null } | null }

export const forcedUpdates = (() =>
  backendClient
    .from('desktop_force_updates')
    .select(
      '*, company:customers(name), branch:branches(name), terminal:terminals(terminal_code, branch:branches(name)), author:profiles(full_name)',
    )) as unknown as RowSource<ForcedUpdate>

export type UpdateEvent = Row<'desktop_update_events'> & NamedTerminal

export const updateEvents = (() =>
  backendClient
    .from('desktop_update_events')
    .select(
      '*, terminal:terminals(terminal_code, branch:branches(name))',
    )) as unknown as RowSource<UpdateEvent>

/** Whom an order reaches: one terminal, one branch, or all terminals of a company. */
export interface Scope {
  customer_id: string
  branch_id?: string | null
  terminal_id?: string | null
}

/** How many terminals run the Windows program there. */
export async function countReached({ customer_id, branch_id }: Scope): Promise<number> {
  const all = backendClient
    .from('desktop_terminals')
    .select('id', { count: 'exact', head: true })
    .eq('customer_id', customer_id)
  const { count } = await (branch_id ? all.eq('branch_id', branch_id) : all).throwOnError()
  return count ?? 0
}

export type Released = Required<Pick<TerminalPin, 'minShell' | 'recommendedShell'>>

/** Which versions of the Windows program there are to be had. */
export const releasedVersions = {
  queryKey: ['released-versions'],
  async queryFn(): Promise<Released> {
    const { minShell, recommendedShell } = await fetchPin()
    if (!minShell || !recommendedShell) throw new Error('terminal-version.json lacks a version')
    return { minShell, recommendedShell }
  },
}

const VERSION = /^\d+(\.\d+)+$/

/**
 * Why no terminal may be sent to this version; null for one that may be forced. The application sends a program below its minimum
 * to the updater, so such a terminal would go down and up without end.
 */
export function versionFault(version: string, { minShell, recommendedShell }: Released): string | null {
  if (!version) return 'Target version required'
  if (!VERSION.test(version)) return `Enter a version such as ${recommendedShell}`
  if (compareVersions(version, minShell) < 0) return `The application needs at least ${minShell}`
  if (compareVersions(version, recommendedShell) > 0)
    return `The newest released version is ${recommendedShell}`
  return null
}

export const forcedUpdateSchema = (released: Released) =>
  z.object({
    customer_id: z.string().check(z.minLength(1, 'Choose a client')),
    branch_id: z.string(),
    target_version: z.string().check(
      z.trim(),
      z.check(({ value, issues }) => {
        const message = versionFault(value, released)
        if (message) issues.push({ code: 'custom', message, input: value })
      }),
    ),
    reason: z.string().check(z.trim()),
  })

/** The backend signs it with the operator's own name. */
export const orderUpdate = (terminalId?: string) => (change: RecordChange) =>
  saveRow('desktop_force_updates', { terminal_id: terminalId })(change)

/** A cancelled order stays in the list, and never comes back. */
export const cancelForcedUpdate = (id: string) =>
  updateExpected('desktop_force_updates', id, { active: true }, { active: false })
