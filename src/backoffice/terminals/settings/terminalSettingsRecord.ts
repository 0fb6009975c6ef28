import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import { changeSeenRow, insertOnlyRow, reachedRow } from '@/core/writes'
import { type TerminalSettingsRecord, withDefaults } from './settingFields'

export async function readTerminalWithSettings(id: string) {
  const { data } = await backendClient
    .from('terminals')
    .select(
      `id, terminal_code, branch_id, kind, branches(customer_id), stored:terminal_settings(id, settings),
       drawers:cash_register_sessions(opened_at, profiles(full_name))`,
    )
    .eq('id', id)
    .eq('drawers.status', 'open')
    .order('opened_at', { referencedTable: 'drawers', ascending: false })
    .maybeSingle()
    .throwOnError()
  return data && { ...data, settings: withDefaults(data.stored?.settings) }
}

export type TerminalWithSettings = NonNullable<Awaited<ReturnType<typeof readTerminalWithSettings>>>

/** The terminal has one record, and it is one column: it is written only over what `terminal` was read with. */
export async function saveTerminalSettings(
  { id, stored }: Pick<TerminalWithSettings, 'id' | 'stored'>,
  settings: TerminalSettingsRecord,
): Promise<void> {
  if (stored) await changeSeenRow('terminal_settings', stored.id, { settings: stored.settings }, { settings })
  else await insertOnlyRow('terminal_settings', { terminal_id: id, settings: settings as Json })
}

export const readBranchSections = (branchId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('floor_sections')
      .select('id, name, color, floor_plans!inner(name, branch_id)')
      .eq('floor_plans.branch_id', branchId)
      .order('name')
      .order('id')
      .range(from, to),
  )

export async function readShownSections(terminalId: string): Promise<string[]> {
  const { data } = await backendClient
    .from('terminal_sections')
    .select('section_id')
    .eq('terminal_id', terminalId)
    .throwOnError()
  return data.map(({ section_id }) => section_id)
}

/** Pressed twice, or on two screens, it comes out as it was asked for. */
export async function showSection(terminalId: string, sectionId: string, isShown: boolean): Promise<void> {
  const sections = backendClient.from('terminal_sections')
  if (isShown) {
    const row = { terminal_id: terminalId, section_id: sectionId }
    const { data } = await sections
      .upsert(row, { onConflict: 'terminal_id,section_id' })
      .select('id')
      .throwOnError()
    reachedRow(data)
  } else {
    await sections
      .delete()
      .eq('terminal_id', terminalId)
      .eq('section_id', sectionId)
      .select('id')
      .throwOnError()
  }
}
