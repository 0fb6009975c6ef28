import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { readRow } from '@/core/writes'
import { copyText } from '@/shared/files'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { ErrorSeverity } from './ErrorSeverity'
import { metAt } from './metAt'
import { recoveriesFor } from './recovery'

const readError = (id: string) => readRow('error_logs', id)
type ErrorRecord = NonNullable<Awaited<ReturnType<typeof readError>>>

interface ErrorDetailsProps {
  id: string
  onClose: () => void
  /** False when it failed, and the error stays open. */
  onResolve: (id: string) => Promise<boolean>
  isResolving: boolean
}

export function ErrorDetails({ id, onClose, onResolve, isResolving }: ErrorDetailsProps) {
  const {
    data: record,
    error,
    refetch,
  } = useQuery({
    queryKey: ['error_logs', 'one', id],
    queryFn: () => readError(id),
  })
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>Error Details</DialogTitle>
          <DialogDescription>Review error information and mark as resolved</DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-6">
          {record ? (
            <Details error={record} />
          ) : record === null ? (
            <p>Somebody has deleted this error meanwhile.</p>
          ) : error ? (
            <LoadError what="This error" error={error} onRetry={refetch} />
          ) : (
            <Skeleton className="h-64" />
          )}
        </DialogBody>
        {record && (
          <DialogFooter>
            <Button variant="outline" onClick={() => copyError(record)}>
              Copy Error
            </Button>
            {!record.is_resolved && (
              <Button disabled={isResolving} onClick={async () => (await onResolve(id)) && onClose()}>
                Mark as Resolved
              </Button>
            )}
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  )
}

const contextText = ({ context }: ErrorRecord) => JSON.stringify(context, null, 2)

async function copyError(error: ErrorRecord): Promise<void> {
  const stack = error.stack_trace && `Stack Trace\n\n${error.stack_trace}\n`
  const text = ['Full Message', error.error_message, stack, 'Context', contextText(error)]
  if (await copyText(text.filter(Boolean).join('\n'))) notify.success('Error details copied to clipboard')
  else notify.error('The browser keeps its clipboard to itself. Mark the text and copy it.')
}

function Details({ error }: { error: ErrorRecord }) {
  const { error_type, error_message, stack_trace, context, notes } = error
  return (
    <>
      <Facts
        facts={[
          { label: 'Error Type', value: error_type },
          { label: 'Severity', value: <ErrorSeverity {...error} /> },
          { label: 'User', value: error.user_email ?? 'System' },
          { label: 'Last Seen', value: metAt(error.timestamp) },
          { label: 'First Seen', value: metAt(error.created_at) },
          { label: 'Times', value: count(error.occurrences) },
        ]}
      />
      <Section title="Error Message">
        <Output>{error_message}</Output>
      </Section>
      {stack_trace && (
        <Section title="Stack Trace">
          <Output>{stack_trace}</Output>
        </Section>
      )}
      {context && (
        <Section title="Context">
          <Output>{contextText(error)}</Output>
        </Section>
      )}
      <Section title="Recovery Suggestions">
        <ul className="divide-y divide-hairline">
          {recoveriesFor(error_type, error_message, context).map(({ title, description, steps, guide }) => (
            <li key={title} className="py-3 first:pt-0">
              <h3 className="font-medium">{title}</h3>
              <p className="text-muted-foreground">{description}</p>
              <ol className="mt-2 list-decimal pl-5">
                {steps.map((step) => (
                  <li key={step}>{step}</li>
                ))}
              </ol>
              {guide && (
                <a href={guide} target="_blank" rel="noopener noreferrer" className="underline">
                  View Documentation
                </a>
              )}
            </li>
          ))}
        </ul>
      </Section>
      {notes && (
        <Section title="Resolution Notes">
          <Output>{notes}</Output>
        </Section>
      )}
    </>
  )
}

const Output = ({ children }: { children: ReactNode }) => (
  <pre className="wrap-anywhere max-h-60 select-text overflow-y-auto whitespace-pre-wrap rounded-md bg-muted px-3 py-2 text-xs">
    {children}
  </pre>
)
