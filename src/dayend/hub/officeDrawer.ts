/*
 * Reads, opens and closes cash sessions that hang on a user and a branch instead of a till. The
 * row in the backend is the only state, and an open session is found again by its status and its
 * missing terminal. Closing takes two steps in a fixed order: claim the lock, then write the
 * counted balance.
 */
import { backendClient } from '@/core/backendClient'
import { type Row, updateExpected } from '@/core/writes'
import { newId } from '@/shared/ids'

/** A drawer that somebody of the office keeps. It belongs to no till and holds no takings. */
export type OfficeDrawer = Row<'cash_register_sessions'>

/**
 * Null when the user has none open. With several open the newest is taken; the limit keeps
 * `maybeSingle` from failing on more than one row.
 */
export async function readOwnDrawer(branchId: string, userId: string): Promise<OfficeDrawer | null> {
  const { data } = await backendClient
    .from('cash_register_sessions')
    .select('*')
    .eq('branch_id', branchId)
    .eq('user_id', userId)
    .eq('status', 'open')
    .is('terminal_id', null)
    .order('opened_at', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data
}

export async function openDrawer(
  branchId: string,
  userId: string,
  openingBalance: number,
): Promise<OfficeDrawer> {
  const { data } = await backendClient
    .from('cash_register_sessions')
    .insert({
      id: newId(),
      branch_id: branchId,
      user_id: userId,
      session_number: `S-${Date.now()}`,
      opening_balance: openingBalance,
      status: 'open',
    })
    .select()
    .single()
    .throwOnError()
  return data
}

const REFUSALS: Record<string, string> = {
  locked_by_other: 'Another user is currently closing this session. Please wait.',
  already_closed: 'This session has already been closed.',
}

/** Two people may count it at once, and only one of them closes it. */
export async function closeDrawer(id: string, closingBalance: number, notes: string): Promise<void> {
  const { data } = await backendClient
    .rpc('claim_cash_session_close_lock', { _session_id: id })
    .throwOnError()
  const claim = data as { success?: boolean; error?: string } | null
  // An empty reply counts as a refusal too, and nothing has been written by then.
  if (!claim?.success) throw new Error(REFUSALS[claim?.error ?? ''] ?? 'Could not acquire close lock')
  await updateExpected(
    'cash_register_sessions',
    id,
    { status: 'open' },
    { closing_balance: closingBalance, status: 'closed', closed_at: new Date().toISOString(), notes },
  )
}
