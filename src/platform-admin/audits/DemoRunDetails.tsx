import { useQuery } from '@tanstack/react-query'
import type { Json } from '@/core/database.types'
import { dateTime } from '@/shared/officeText'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { DemoRunState } from './DemoRunState'
import { type DemoRun, demoRun, seconds } from './demoRuns'

export function DemoRunDetails({ run, onClose }: { run: DemoRun; onClose: () => void }) {
  const { data: record, error, refetch } = useQuery(demoRun(run.id))
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>Attempt details</DialogTitle>
          <DialogDescription>
            {run.company ?? 'Deleted company'} · {dateTime(run.created_at)}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-6">
          {record ? (
            <>
              <Facts
                facts={[
                  { label: 'Status', value: <DemoRunState status={record.status} /> },
                  { label: 'Tenant ID', value: <Id>{record.tenant_id}</Id> },
                  { label: 'User ID', value: <Id>{record.user_id}</Id> },
                  { label: 'Business type', value: record.business_type ?? '—' },
                  { label: 'Mode', value: record.mode ?? '—' },
                  { label: 'Phase', value: <Id>{record.phase}</Id> },
                  { label: 'Duration', value: seconds(record.duration_ms, 2) },
                ]}
              />
              <Output title="Error message" text={record.error_message} />
              <Output title="Stack trace" text={record.error_stack} />
              <Output title="Readiness checks" text={record.readiness ? jsonText(record.readiness) : null} />
              <Output title="Phase log" text={record.log ? logText(record.log) : null} />
            </>
          ) : error ? (
            <LoadError what="This attempt" error={error} onRetry={refetch} />
          ) : (
            <Skeleton className="h-64" />
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

const Id = ({ children }: { children: string | null }) => (
  <span className="select-text font-mono text-xs">{children ?? '—'}</span>
)

const jsonText = (value: Json) => JSON.stringify(value, null, 2)

const logText = (log: Json) =>
  Array.isArray(log)
    ? log.map((entry) => (typeof entry === 'string' ? entry : JSON.stringify(entry))).join('\n')
    : jsonText(log)

function Output({ title, text }: { title: string; text: string | null }) {
  if (!text) return null
  return (
    <Section title={title}>
      <pre className="wrap-anywhere max-h-60 select-text overflow-y-auto whitespace-pre-wrap rounded-md bg-muted px-3 py-2 text-xs">
        {text}
      </pre>
    </Section>
  )
}
