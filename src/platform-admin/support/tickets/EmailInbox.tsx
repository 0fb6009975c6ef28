import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { useTableNews } from '@/core/useTableNews'
import { tabPath } from '@/frame/tabs/officePage'
import { count, dateTime } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { useAddress } from '@/ui/useAddress'
import { RefreshButton } from '../../audits/RefreshButton'

interface LoggedMail {
  id: string
  created_at: string
  is_received: boolean
  template_name: string | null
  person: string | null
  subject: string | null
  status: string | null
  error_message: string | null
  metadata: Json
  details: string | null
}

const mailsOf = (isReceived: boolean) =>
  (() =>
    backendClient
      .from('mail_log')
      .select(
        'id, created_at, is_received, template_name, person, subject, status, error_message, metadata, details',
      )
      .eq('is_received', isReceived)) as unknown as RowSource<LoggedMail>

const mailCounts = {
  queryKey: ['mail_log', 'counts'],
  async queryFn() {
    const counted = async (isReceived: boolean) => {
      const mails = backendClient.from('mail_log').select('id', { count: 'exact', head: true })
      return (await mails.eq('is_received', isReceived).throwOnError()).count ?? 0
    }
    const [received, sent] = await Promise.all([counted(true), counted(false)])
    return { received, sent }
  },
}

const FAILED = ['failed', 'dlq', 'bounced', 'complained']

const MailState = ({ status }: Pick<LoggedMail, 'status'>) => (
  <State needs={FAILED.includes(status ?? '') ? 'now' : undefined}>{status}</State>
)

const COLUMNS: DataColumn<LoggedMail>[] = [
  { key: 'person', header: 'From or to', searchable: true, sortable: false },
  {
    key: 'subject',
    header: 'Subject',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ subject }) => subject || '(no subject)',
  },
  {
    key: 'template_name',
    header: 'Template',
    searchable: true,
    sortable: false,
    width: 180,
    hideOnPhone: 'entirely',
  },
  {
    key: 'status',
    header: 'Status',
    sortable: false,
    width: 110,
    cell: ({ status }) => <MailState status={status} />,
  },
  {
    // Whatever the log says of a mail finds it, such as the number of its ticket.
    key: 'details',
    header: 'Error',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ error_message }) => <span className="text-destructive">{error_message}</span>,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/** Every mail that the system has sent or got, and what became of it. */
export default function EmailInbox() {
  const [address, change] = useAddress()
  const isReceived = address.get('show') !== 'sent'
  const source = useMemo(() => mailsOf(isReceived), [isReceived])
  const [opened, open] = useState<LoggedMail | null>(null)
  const { data: counts } = useQuery(mailCounts)
  useTableNews('email-inbox-live', [{ table: 'email_audit_log' }, { table: 'email_send_log' }], ['mail_log'])
  return (
    <>
      <DataTable
        title="Email Inbox"
        source={source}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={open}
        actions={<RefreshButton tables={['mail_log']} />}
        toolbar={
          <SegmentedToggle
            options={[
              { value: 'received', label: `Received (${count(counts?.received)})` },
              { value: 'sent', label: `Sent (${count(counts?.sent)})` },
            ]}
            value={isReceived ? 'received' : 'sent'}
            onChange={(shown) =>
              change((params) => (shown === 'sent' ? params.set('show', shown) : params.delete('show')))
            }
          />
        }
        searchPlaceholder="Search recipient, subject, template…"
        empty={{ title: 'No emails to show' }}
        file={false}
      />
      {opened && <MailDialog mail={opened} onClose={() => open(null)} />}
    </>
  )
}

function MailDialog({ mail, onClose }: { mail: LoggedMail; onClose: () => void }) {
  const details = (mail.metadata ?? {}) as { ticket_id?: string; ticket_number?: string }
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{mail.subject || '(no subject)'}</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Facts
            facts={[
              { label: 'Direction', value: mail.is_received ? 'Received' : 'Sent' },
              { label: 'Template', value: mail.template_name },
              { label: mail.is_received ? 'From' : 'To', value: mail.person },
              { label: 'Status', value: <MailState status={mail.status} /> },
              { label: 'Time', value: dateTime(mail.created_at) },
              ...(mail.error_message ? [{ label: 'Error', value: mail.error_message }] : []),
            ]}
          />
          {details.ticket_id && (
            <p>
              Linked support ticket:{' '}
              <Link
                className="text-primary hover:underline"
                to={`${tabPath('support')}&id=${details.ticket_id}`}
              >
                {details.ticket_number ?? 'open'}
              </Link>
            </p>
          )}
          {Object.keys(details).length > 0 && (
            <pre className="max-h-80 overflow-auto rounded-md bg-muted p-3 text-xs">
              {JSON.stringify(mail.metadata, null, 2)}
            </pre>
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
