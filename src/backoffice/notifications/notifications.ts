import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'

export type Notification = Pick<
  Row<'notifications'>,
  'id' | 'title' | 'body' | 'type' | 'action_url' | 'created_at' | 'read_at'
>

/** News and announcements, of which there are a few a month. */
const SHOWN = 20
const ASK_EVERY_MS = 5 * 60_000

export const notificationsQuery = (userId: string) =>
  queryOptions({
    queryKey: ['notifications', userId],
    async queryFn(): Promise<Notification[]> {
      const { data } = await backendClient
        .from('notifications')
        .select('id, title, body, type, action_url, created_at, read_at')
        .eq('user_id', userId)
        .order('created_at', { ascending: false })
        .limit(SHOWN)
        .throwOnError()
      return data
    },
    staleTime: ASK_EVERY_MS,
    refetchInterval: ASK_EVERY_MS,
  })

/** All that have come by the time of the newest one shown. */
export async function markRead([newest]: readonly Notification[]): Promise<void> {
  if (newest) {
    await backendClient.rpc('mark_notifications_read', { _until: newest.created_at }).throwOnError()
  }
}

/** Where it leads: to a page of the application, or to another site, which must be encrypted. Nowhere for anything else. */
export function targetOf({ action_url: url }: Pick<Notification, 'action_url'>) {
  if (!url) return {}
  // Browsers read a backslash as a slash, and two of them begin the address of another site.
  if (/^\/(?![/\\])/.test(url)) return { to: url }
  return URL.canParse(url) && new URL(url).protocol === 'https:' ? { href: url } : {}
}
