import { useQuery } from '@tanstack/react-query'
import { Mail, Reply, Send } from 'lucide-react'
import { dateTime } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { type Client, HISTORY_LENGTH, type HistoryMail, isReceived, mailHistory } from './clients'

interface MailHistoryProps {
  client: Client
  onClose: () => void
}

export function MailHistory({ client, onClose }: MailHistoryProps) {
  const { data: mails, error, refetch } = useQuery(mailHistory(client.id))
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>Email history — {client.name}</DialogTitle>
          <DialogDescription>
            All outreach, trial drips, and replies for {client.contact_email || 'this client'}.
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          {error && !mails && <LoadError what="The history" error={error} onRetry={refetch} />}
          {!error && !mails && <Skeleton className="h-32" />}
          {mails?.length === 0 && (
            <EmptyState icon={Mail} title="No emails sent or received yet for this client." />
          )}
          <ul className="grid divide-y">
            {mails?.map((mail) => (
              <Entry key={mail.id} mail={mail} />
            ))}
          </ul>
          {mails?.length === HISTORY_LENGTH && (
            <p className="pt-3 text-muted-foreground text-xs">Older ones are in the Email Inbox.</p>
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function Entry({ mail }: { mail: HistoryMail }) {
  const received = isReceived(mail)
  const Icon = received ? Reply : Send
  const other = mail.recipient_email || mail.sender || '—'
  return (
    <li
      className={cn(
        'grid select-text grid-cols-[auto_1fr_auto] gap-x-3 gap-y-1 py-3',
        received && 'bg-info/8',
      )}
    >
      <Icon aria-hidden className="mt-0.5 size-4 text-muted-foreground" />
      <p className="wrap-anywhere font-medium">
        {mail.subject || (received ? '(Reply received)' : '(no subject)')}
      </p>
      <State needs={mail.status === 'failed' ? 'now' : undefined}>{mail.status || 'unknown'}</State>
      <div className="wrap-anywhere col-span-2 col-start-2 grid gap-1">
        <p className="text-muted-foreground text-xs">
          {[mail.template_name, `${received ? 'From' : 'To'}: ${other}`, dateTime(mail.created_at)]
            .filter(Boolean)
            .join(' • ')}
        </p>
        {mail.preview && <p className="line-clamp-3 whitespace-pre-wrap">{mail.preview}</p>}
        {mail.error_message && <p className="text-destructive">{mail.error_message}</p>}
      </div>
    </li>
  )
}
