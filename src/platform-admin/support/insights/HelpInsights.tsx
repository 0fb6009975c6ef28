import { useQuery } from '@tanstack/react-query'
import { Star, Ticket } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { tabPath } from '@/frame/tabs/officePage'
import { count, dateTime } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { ConversationDialog } from './ConversationDialog'
import { answerLine } from './helpAnswer'

interface Conversation {
  id: string
  created_at: string
  user_name: string
  portal_type: string | null
  message_count: number
  rating: number | null
  support_ticket_id: string | null
  preview: string | null
  said: string
}

interface Question {
  id: string
  created_at: string
  user_name: string
  page_context: string | null
  question: string | null
  answer: string | null
}

interface HelpFigures {
  conversations: number
  users: number
  rating: number | null
  tickets: number
}

const WINDOWS = [
  { value: '1', label: 'Last 24 hours' },
  { value: '7', label: 'Last 7 days' },
  { value: '30', label: 'Last 30 days' },
  { value: '90', label: 'Last 90 days' },
]
const USUAL = '7'
const DAY_MS = 24 * 60 * 60_000

const PORTALS: Record<string, string> = { admin: 'Global Admin', customer: 'Customer', branch: 'Branch' }

const CONVERSATION_COLUMNS: DataColumn<Conversation>[] = [
  { key: 'created_at', header: 'Date', width: 160, cell: ({ created_at }) => dateTime(created_at) },
  { key: 'user_name', header: 'User', searchable: true },
  {
    key: 'portal_type',
    header: 'Portal',
    searchable: true,
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ portal_type }) => PORTALS[portal_type ?? ''] ?? portal_type,
  },
  { key: 'message_count', header: 'Messages', numeric: true, width: 110, hideOnPhone: true },
  {
    key: 'rating',
    header: 'Rating',
    width: 116,
    hideOnPhone: true,
    cell: ({ rating }) => (rating === null ? '—' : <Stars rating={rating} />),
  },
  {
    key: 'support_ticket_id',
    header: 'Ticket',
    width: 80,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ support_ticket_id }) =>
      support_ticket_id ? (
        <Link
          to={`${tabPath('support')}&id=${support_ticket_id}`}
          className="focus-ring inline-block rounded-sm"
        >
          <Ticket aria-label="The ticket that came out of it" className="size-4" />
        </Link>
      ) : (
        '—'
      ),
  },
  {
    key: 'said',
    header: 'Preview',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ preview }) => preview,
  },
]

const QUESTION_COLUMNS: DataColumn<Question>[] = [
  { key: 'created_at', header: 'Date', width: 160, cell: ({ created_at }) => dateTime(created_at) },
  { key: 'user_name', header: 'User', searchable: true, hideOnPhone: true },
  {
    key: 'page_context',
    header: 'Page',
    searchable: true,
    width: 160,
    hideOnPhone: 'entirely',
    cell: ({ page_context }) => page_context?.replace('/dashboard?tab=', '') || '/',
  },
  {
    key: 'question',
    header: 'Question',
    searchable: true,
    sortable: false,
    cell: ({ question }) => question ?? '—',
  },
  {
    key: 'answer',
    header: 'Answer',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ answer }) => answerLine(answer),
  },
]

const Stars = ({ rating }: { rating: number }) => (
  <span role="img" aria-label={`${rating} of 5`} className="flex">
    {[1, 2, 3, 4, 5].map((star) => (
      <Star
        key={star}
        className={cn('size-3.5', star <= rating ? 'fill-warning text-warning' : 'text-muted-foreground')}
      />
    ))}
  </span>
)

/** What people ask the assistant, how they liked its answers, and what ended as a ticket. */
export default function HelpInsights() {
  const [address, change] = useAddress()
  const days = address.get('days') ?? USUAL
  const figures = useQuery({
    queryKey: ['help-figures', days],
    queryFn: async () => {
      const { data, error } = await backendClient.rpc('help_figures', { _days: Number(days) })
      if (error) throw error
      return data as unknown as HelpFigures
    },
  })
  const { conversations, questions } = useMemo(() => {
    // One moment for all pages of a list: else its rows would shift while it is scrolled.
    const since = new Date(Date.now() - Number(days) * DAY_MS).toISOString()
    return {
      conversations: (() =>
        backendClient
          .from('help_conversations')
          .select(
            'id, created_at, user_name, portal_type, message_count, rating, support_ticket_id, preview, said',
          )
          .gte('created_at', since)) as unknown as RowSource<Conversation>,
      questions: (() =>
        backendClient
          .from('help_questions')
          .select('id, created_at, user_name, page_context, question, answer')
          .gte('created_at', since)) as unknown as RowSource<Question>,
    }
  }, [days])
  const [opened, open] = useState<Conversation | null>(null)
  const { data } = figures
  return (
    <>
      <PageHeader
        title="Zippi Help Insights"
        subtitle="Review all Zippi conversations, ratings, and support tickets"
        actions={
          <Select
            aria-label="Period"
            options={WINDOWS}
            value={days}
            onValueChange={(next) =>
              change((params) => (next === USUAL ? params.delete('days') : params.set('days', next)))
            }
          />
        }
      />
      {figures.error && !data ? (
        <LoadError what="The figures" error={figures.error} onRetry={figures.refetch} />
      ) : (
        <StatRow>
          <StatCard label="Conversations" value={count(data?.conversations)} sub="In this period" />
          <StatCard label="Unique Users" value={count(data?.users)} sub="Who asked at least once" />
          <StatCard label="Avg Rating" value={data?.rating?.toFixed(1) ?? '—'} sub="Of 5, where rated" />
          <StatCard label="Tickets Created" value={count(data?.tickets)} sub="Out of conversations" />
        </StatRow>
      )}
      <TabbedSections
        tabs={[
          {
            value: 'conversations',
            label: 'Conversations',
            content: (
              <DataTable
                label="Conversations"
                name="conversations"
                source={conversations}
                columns={CONVERSATION_COLUMNS}
                defaultSort={{ key: 'created_at', direction: 'desc' }}
                searchPlaceholder="Search conversations, users, pages..."
                onRowClick={open}
                empty={{ title: 'No conversations found' }}
              />
            ),
          },
          {
            value: 'questions',
            label: 'Individual Q&A',
            content: (
              <DataTable
                label="Individual Q&A"
                name="questions"
                source={questions}
                columns={QUESTION_COLUMNS}
                defaultSort={{ key: 'created_at', direction: 'desc' }}
                searchPlaceholder="Search conversations, users, pages..."
                empty={{ title: 'No help interactions found' }}
              />
            ),
          },
        ]}
      />
      {opened && <ConversationDialog conversation={opened} onClose={() => open(null)} />}
    </>
  )
}
