import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { titled } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Textarea } from '@/ui/fields/Textarea'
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
import { useSave } from '@/ui/record/useSave'
import { type Action, decide, decidedBy, factsOf, type Request, readRequest, typeLabel } from './inbox'

export interface Opened {
  request: Request
  /** Chosen in the list already. Without it, the dialog offers both. */
  action?: Action
}

interface RequestDialogProps {
  /** Null while none is open. */
  opened: Opened | null
  mayDecide: boolean
  onClose: () => void
}

/** What is asked for, and the decision: to be taken, or how it was taken. */
export function RequestDialog({ opened, mayDecide, onClose }: RequestDialogProps) {
  // Shown on while the dialog fades.
  const [last, setLast] = useState(opened)
  if (opened && opened !== last) setLast(opened)
  return (
    <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent
        aria-describedby={undefined}
        // In the field for the reason, the focus would bring up a phone's keyboard over the buttons.
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          ;(event.currentTarget as HTMLElement).focus()
        }}
      >
        {last && (
          <OpenedRequest
            key={last.request.id}
            {...last}
            isGone={opened === null}
            mayDecide={mayDecide}
            onClose={onClose}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

const WORDS = {
  approved: {
    verb: 'Approve',
    busy: 'Approving…',
    hint: 'Provide an optional reason for approving this request.',
  },
  rejected: {
    verb: 'Reject',
    busy: 'Rejecting…',
    hint: 'Please provide a reason for rejecting this request.',
  },
}

type OpenedRequestProps = Opened & { isGone: boolean; mayDecide: boolean; onClose: () => void }

function OpenedRequest(props: OpenedRequestProps) {
  const { request: listed, action: chosen, isGone, mayDecide, onClose } = props
  // Somebody else may decide it while it is open here.
  const { data } = useQuery({
    queryKey: ['approval_requests', 'opened', listed.id],
    queryFn: () => readRequest(listed.id),
    enabled: !isGone,
    // When it is opened again, the list knows better.
    gcTime: 0,
  })
  const request = data ?? listed
  const [reason, setReason] = useState('')
  const { mutate, isPending, variables } = useSave(decide, {
    failure: 'Failed to process action',
    refresh: ['approval_requests'],
    onSaved(_, { action }) {
      onClose()
      // One message for all: whoever decides forty in a row would have the list covered with them.
      notify.success(`Request ${action}`, { id: 'request-decided' })
    },
  })
  const isOpen = request.status === 'pending'
  const actions: Action[] = chosen ? [chosen] : ['rejected', 'approved']
  return (
    <>
      <DialogHeader>
        <DialogTitle>
          {isOpen && chosen && `${WORDS[chosen].verb} Request: `}
          {typeLabel(request.request_type)}
        </DialogTitle>
        {isOpen && chosen && mayDecide && <DialogDescription>{WORDS[chosen].hint}</DialogDescription>}
      </DialogHeader>
      <DialogBody className="space-y-4">
        <Facts facts={storyOf(request)} className="select-text [&_dd]:wrap-anywhere" />
        {isOpen && mayDecide && (
          <Field label="Your reason">
            {(field) => (
              <Textarea
                {...field}
                rows={3}
                placeholder="Reason (optional for approval, recommended for rejection)"
                value={reason}
                onValueChange={setReason}
              />
            )}
          </Field>
        )}
        {isOpen && !mayDecide && (
          <p className="text-muted-foreground">An administrator of the company decides it.</p>
        )}
      </DialogBody>
      {isOpen && mayDecide && (
        <DialogFooter className="max-sm:flex-row max-sm:*:flex-1">
          {chosen && (
            <Button variant="outline" onClick={onClose}>
              Cancel
            </Button>
          )}
          {actions.map((action) => (
            <Button
              key={action}
              variant={action === 'approved' ? 'default' : chosen ? 'destructive' : 'outline'}
              disabled={isPending}
              onClick={() => mutate({ request, action, reason })}
            >
              {WORDS[action][isPending && variables.action === action ? 'busy' : 'verb']}
            </Button>
          ))}
        </DialogFooter>
      )}
    </>
  )
}

const storyOf = (request: Request) => [
  { label: 'Store', value: request.branches?.name ?? 'Head office' },
  ...factsOf(request),
  { label: 'Requested by', value: request.profiles?.full_name ?? '—' },
  { label: 'Requested', value: dateTime(request.created_at) },
  ...request.approval_actions.flatMap((decision) => [
    { label: `${titled(decision.action)} by`, value: decidedBy(decision) },
    { label: titled(decision.action), value: dateTime(decision.created_at) },
    { label: `Why ${decision.action}`, value: decision.reason ?? '—' },
  ]),
]
