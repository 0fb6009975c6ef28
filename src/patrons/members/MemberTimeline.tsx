import { useState } from 'react'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Badge, type BadgeVariant } from '@/ui/figures/Badge'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import type { CentreReply } from '../app/appOperations'
import { StatementDialog } from './StatementDialog'
import { filterTimeline, periodOf, WHOLE_TIMELINE } from './timeline'

const LOOKS: Record<string, BadgeVariant> = {
  admin_credit: 'default',
  topup: 'default',
  wallet: 'secondary',
  loyalty: 'secondary',
  support: 'destructive',
}

/** A regular has thousands of events, and nobody reads them all at once. */
const EVENTS_SHOWN = 100

interface MemberTimelineProps {
  customerId: string
  member: CentreReply<'patron_360'>
}

export function MemberTimeline({ customerId, member }: MemberTimelineProps) {
  const { timeline } = member
  const [filter, setFilter] = useState(WHOLE_TIMELINE)
  const [most, setMost] = useState(EVENTS_SHOWN)
  const [isMailing, setMailing] = useState(false)
  const change = (name: keyof typeof filter) => (value: string) =>
    setFilter((now) => ({ ...now, [name]: value }))
  const events = filterTimeline(timeline, filter)
  const kinds = [...new Set(timeline.map(({ kind }) => kind))].sort()

  // Both writers are large, and few people need them.
  const saving = useSave(
    async (kind: 'excel' | 'pdf') => {
      const { saveMemberExcel, saveMemberPdf } = await import('./memberFiles')
      return (kind === 'excel' ? saveMemberExcel : saveMemberPdf)(member, events, periodOf(filter))
    },
    { failure: 'Could not make the file' },
  )
  const files = [
    ['Excel', () => saving.mutate('excel')],
    ['PDF', () => saving.mutate('pdf')],
    ['Email', () => setMailing(true)],
  ] as const

  return (
    <Section title="History timeline">
      <div className="grid grid-cols-2 items-end gap-3 sm:grid-cols-4">
        <Field label="Search">
          {(aria) => (
            <Input
              {...aria}
              type="search"
              placeholder="Description, reference…"
              value={filter.search}
              onValueChange={change('search')}
            />
          )}
        </Field>
        <Field label="Type">
          {(aria) => (
            <Select
              {...aria}
              value={filter.kind}
              onValueChange={change('kind')}
              options={[
                { value: '', label: 'All types' },
                ...kinds.map((kind) => ({ value: kind, label: kind.replaceAll('_', ' ') })),
              ]}
            />
          )}
        </Field>
        <Field label="From">
          {(aria) => <DateField {...aria} value={filter.from} onValueChange={change('from')} />}
        </Field>
        <Field label="To">
          {(aria) => <DateField {...aria} value={filter.to} onValueChange={change('to')} />}
        </Field>
      </div>
      <div className="my-3 flex flex-wrap items-center gap-2">
        <p className="mr-auto text-muted-foreground">
          {events.length} of {timeline.length} events · {periodOf(filter)}
        </p>
        {files.map(([name, make]) => (
          <Button
            key={name}
            size="sm"
            variant="outline"
            disabled={events.length === 0 || saving.isPending}
            onClick={make}
          >
            {name}
          </Button>
        ))}
      </div>
      {events.length === 0 && (
        <p className="text-muted-foreground">
          {timeline.length > 0 ? 'No events match these filters.' : 'No history recorded for this member.'}
        </p>
      )}
      <ul className="divide-y divide-hairline">
        {events.slice(0, most).map(({ id, kind, title, detail, at, source, amountCents }) => (
          <li key={`${kind}-${id}`} className="flex items-start gap-3 py-2">
            <div className="w-24 shrink-0">
              <Badge variant={LOOKS[kind] ?? 'outline'}>{kind.replaceAll('_', ' ')}</Badge>
            </div>
            <div className="min-w-0 grow">
              <p className="font-medium">{title}</p>
              {detail && <p>{detail}</p>}
              <p className="text-muted-foreground text-xs">
                {dateTime(at)} · {source}
              </p>
            </div>
            {amountCents !== null && (
              <span className={cn('tabular-nums', amountCents < 0 && 'text-destructive')}>
                {money(amountCents / 100)}
              </span>
            )}
          </li>
        ))}
      </ul>
      {events.length > most && (
        <Button variant="outline" className="mt-2" onClick={() => setMost(most + EVENTS_SHOWN)}>
          Show more
        </Button>
      )}
      <StatementDialog
        open={isMailing}
        onClose={() => setMailing(false)}
        customerId={customerId}
        member={member}
        filter={filter}
        events={events.length}
      />
    </Section>
  )
}
