/*
 * Holds the queries for recent mirror sessions and for the inputs noted in one of them, and works
 * out how long a session lasted.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

const NEWEST = 30

export const mirrorSessions = {
  queryKey: ['support_screen_sessions', 'mirrors'],
  async queryFn() {
    // `throwOnError` makes a failed reply reject, so the query reports an error.
    const { data } = await backendClient
      .from('support_screen_sessions')
      .select(
        'id, device_key, device_label, device_type, status, remote_control_enabled, requested_at, accepted_at, ended_at, decline_reason, customers(name), branches(name)',
      )
      .eq('mode', 'mirror')
      .order('requested_at', { ascending: false })
      .limit(NEWEST)
      .throwOnError()
    return data
  },
}

/**
 * Derived from the columns selected above, so a change there changes this type too.
 */
export type MirrorSession = Awaited<ReturnType<(typeof mirrorSessions)['queryFn']>>[number]

/** What an agent did on the device, from the first press on. */
export const inputsOf = (sessionId: string) => ({
  queryKey: ['support_remote_input_log', sessionId],
  // Sorting by id after the time fixes the order of equal times; otherwise a row could fall on two
  // pages or on none.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('support_remote_input_log')
        .select('id, event_kind, target_selector, blocked, block_reason, payload, created_at')
        .eq('session_id', sessionId)
        .order('created_at')
        .order('id')
        .range(from, to),
    ),
})

/** Of a session that began and has ended. */
export const secondsOf = ({ accepted_at, ended_at }: Pick<MirrorSession, 'accepted_at' | 'ended_at'>) =>
  accepted_at && ended_at ? Math.round((Date.parse(ended_at) - Date.parse(accepted_at)) / 1000) : null
