import { backendClient } from '@/core/backendClient'
import { callTerminal } from '@/core/callTerminal'
import { readAllPages } from '@/core/readPages'

export async function readPairedTerminals(branchId: string) {
  const rows = await readAllPages((from, to) =>
    backendClient
      .from('terminals')
      .select(
        'id, terminal_code, customer_display_code, kind, used:terminal_settings(mode:settings->terminal_mode->>mode)',
      )
      .eq('branch_id', branchId)
      .eq('is_active', true)
      .order('terminal_code')
      .order('id')
      .range(from, to),
  )
  return rows.map(({ kind, used, ...terminal }) => ({
    ...terminal,
    /** Its page is in the hands of customers. */
    isPublic: kind === 'kiosk' || [used].flat().some((settings) => settings?.mode === 'lookup'),
  }))
}

export type PairedTerminal = Awaited<ReturnType<typeof readPairedTerminals>>[number]

/**
 * Shuts out whoever knows the old code. A till that could not be told speaks on the old channel until it renews its own
 * token, within the hour: then `isTold` is false.
 */
export async function renewDisplayCode({ id }: PairedTerminal): Promise<{ isTold: boolean }> {
  await backendClient.rpc('renew_customer_display_code', { _terminal_id: id }).throwOnError()
  try {
    await callTerminal(id, 'renew-line')
    return { isTold: true }
  } catch (error) {
    console.warn('[customer display] the till was not told of its new code:', error)
    return { isTold: false }
  }
}
