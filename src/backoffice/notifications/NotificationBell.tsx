import { useMutation, useQuery } from '@tanstack/react-query'
import { Bell } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { State } from '@/ui/figures/State'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { LoadError } from '@/ui/page/LoadError'
import { markRead, type Notification, notificationsQuery, targetOf } from './notifications'

/** A larger number says no more, and has no room. */
const LARGEST_COUNT = 9

export function NotificationBell() {
  const userId = useAuth().user?.id
  return userId ? <BellOf userId={userId} /> : null
}

function BellOf({ userId }: { userId: string }) {
  const { data, error, refetch } = useQuery(notificationsQuery(userId))
  const reading = useMutation({ mutationFn: markRead, onSuccess: () => refetch() })
  /** As they were when the bell was opened: what is new stays marked while somebody reads it. */
  const [opened, setOpened] = useState<{ list?: readonly Notification[] }>()
  const unread = data?.filter((notification) => !notification.read_at).length ?? 0
  const list = opened?.list ?? data

  function toggle(open: boolean) {
    setOpened(open ? { list: data } : undefined)
    if (open && data && unread > 0) reading.mutate(data)
  }
  return (
    <Popover open={opened !== undefined} onOpenChange={toggle}>
      <PopoverTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={unread > 0 ? `Notifications, ${unread} unread` : 'Notifications'}
          className="relative text-muted-foreground"
        >
          <Bell />
          {unread > 0 && (
            <span
              aria-hidden
              className="absolute top-0.5 right-0.5 grid h-4 min-w-4 place-items-center rounded-full bg-foreground px-1 font-medium text-[10px] text-background tabular-nums leading-none"
            >
              {unread > LARGEST_COUNT ? `${LARGEST_COUNT}+` : unread}
            </span>
          )}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label="Notifications" className="w-88 p-0">
        <h2 className="border-b px-4 py-2.5 font-semibold">Notifications</h2>
        {!list && error && <LoadError what="The notifications" error={error} onRetry={refetch} />}
        {!list && !error && <p className="px-4 py-6 text-muted-foreground">Loading notifications...</p>}
        {list?.length === 0 && <p className="px-4 py-6 text-muted-foreground">No notifications yet</p>}
        <ul className="max-h-[min(26rem,70dvh)] overflow-y-auto">
          {list?.map((notification) => (
            <li key={notification.id} className="border-hairline border-t first:border-t-0">
              <Notice notification={notification} onFollow={() => toggle(false)} />
            </li>
          ))}
        </ul>
      </PopoverContent>
    </Popover>
  )
}

const NEEDS: Record<string, ReactNode> = {
  warning: <State needs="soon">Warning</State>,
  error: <State needs="now">Critical</State>,
}

interface NoticeProps {
  notification: Notification
  onFollow: () => void
}

function Notice({ notification, onFollow }: NoticeProps) {
  const { title, body, type, created_at: at, read_at: readAt } = notification
  const { to, href } = targetOf(notification)
  const look = cn(
    'grid gap-0.5 px-4 py-3 text-left',
    (to || href) && 'focus-ring -outline-offset-2 hover:bg-muted',
  )
  const text = (
    <>
      <span className="flex items-baseline gap-2">
        <span className={cn('wrap-anywhere min-w-0', !readAt && 'font-semibold')}>{title}</span>
        {!readAt && <span className="sr-only">(new)</span>}
        {NEEDS[type ?? '']}
      </span>
      {body && <span className="wrap-anywhere whitespace-pre-line text-muted-foreground">{body}</span>}
      <time dateTime={at} className="text-muted-foreground text-xs">
        {dateTime(at)}
      </time>
    </>
  )
  if (to) {
    return (
      <Link to={to} className={look} onClick={onFollow}>
        {text}
      </Link>
    )
  }
  if (href) {
    return (
      <a href={href} target="_blank" rel="noreferrer" className={look}>
        {text}
      </a>
    )
  }
  return <div className={look}>{text}</div>
}
