/*
 * Shows one record's history in a dialog that is open for as long as a record is given. The
 * record's id drives the query for its log entries, and until that answers a skeleton stands in,
 * or an error with a retry. Logged entries make up the timeline; if the log comes back empty, two
 * steps at most are put together from the record's own dates and status. An entry unfolds its
 * field changes by itself, without another request.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { type Fact, Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { type AuditEntry, actionLabel, auditTrailQuery, changesOf } from './auditTrail'

export interface AuditedRecord {
  /**
   * Looks up the log entries, so it has to be the id they were written under.
   */
  id: string
  /** As people call it, such as its number. */
  name: string
  /** "GRV". */
  entity: string
  /**
   * Read for the fallback timeline alone: 'partly_done' is shown as 'partly done', and null leaves
   * the step out.
   */
  status?: string | null
  created_at: string
  /**
   * Stands as the time of the current status in the fallback timeline; without it a dash is shown.
   */
  updated_at?: string | null
  facts?: readonly Fact[]
}

interface AuditTrailProps {
  /** Closed without one. */
  record: AuditedRecord | null
  /**
   * The owner has to set the record to null here, because nothing in the dialog closes it
   * otherwise.
   */
  onClose: () => void
}

/** What is known of a record's life. */
export function AuditTrailDialog({ record, onClose }: AuditTrailProps) {
  // With no record the id is undefined, which keeps the query disabled while the hook itself still
  // runs on each render.
  const { data, error, refetch } = useQuery(auditTrailQuery(record?.id))
  return (
    <Dialog open={record !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>{`Audit Trail — ${record?.name || 'Detail'}`}</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          {record?.facts && <Facts facts={record.facts} />}
          <h3 className="font-semibold">Activity Timeline</h3>
          {error && <LoadError what="The audit trail" error={error} onRetry={refetch} />}
          {!error && !data && <Skeleton className="h-24" />}
          {record && data && (
            <ol className="grid gap-4 border-l pl-4">
              {data.length > 0
                ? data.map((entry) => <Entry key={entry.id} entry={entry} />)
                : stepsOf(record).map(({ state, at, text }) => (
                    <li key={text}>
                      <State>{state}</State>
                      <p className="text-muted-foreground">{`${at ? dateTime(at) : '—'} · ${text}`}</p>
                    </li>
                  ))}
            </ol>
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/** Of a record whose steps nobody has written down. */
const stepsOf = ({ entity, status, created_at, updated_at }: AuditedRecord) => [
  { state: 'Created', at: created_at, text: `${entity} was created` },
  ...(status ? [{ state: status.replaceAll('_', ' '), at: updated_at, text: 'Current status' }] : []),
]

/**
 * Of 13 changes, ten are listed and the last line reads "+3 more changes".
 */
const SHOWN = 10
/**
 * Counted in characters and applied to the old and the new value separately, so a long text can't
 * flood the list.
 */
const LONGEST = 50

function Entry({ entry }: { entry: AuditEntry }) {
  const [isOpen, setOpen] = useState(false)
  // An empty list is possible even where the button below appears: a deletion has old data but no
  // new data, so unfolding it says that no field changes were recorded.
  const changes = changesOf(entry)
  const { action_type, created_at, profiles: actor, old_data, new_data } = entry
  return (
    <li>
      <State>{actionLabel(action_type)}</State>
      <p className="text-muted-foreground">
        {`${dateTime(created_at)} · ${actor?.full_name || actor?.email || 'System'}`}
      </p>
      {(old_data || new_data) && (
        <Button variant="link" className="h-auto p-0" onClick={() => setOpen(!isOpen)}>
          {isOpen ? 'Hide changes' : 'Show changes'}
        </Button>
      )}
      {isOpen && changes.length === 0 && <p>No field changes recorded</p>}
      {isOpen && changes.length > 0 && (
        <ul>
          {changes.slice(0, SHOWN).map(({ field, from, to }) => (
            <li key={field} className="wrap-anywhere">
              <span className="capitalize">{field}</span>:{' '}
              {from !== '—' && <s className="text-muted-foreground">{from.slice(0, LONGEST)}</s>}{' '}
              {to.slice(0, LONGEST)}
            </li>
          ))}
          {changes.length > SHOWN && <li>{`+${changes.length - SHOWN} more changes`}</li>}
        </ul>
      )}
    </li>
  )
}
