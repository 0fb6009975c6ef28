import type { FunctionInput } from '@/core/serverFunctions'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { sendNow } from './integration'

const REFRESH = ['integration_events', 'integration_failures', 'integration_entity_links']

type Request = FunctionInput<'tqonline-inbound'>

/** Sends an event to the partner's site while somebody waits for it, and says whether it arrived. */
function useSendNow(words: { sent: string; failed: string; of: (request: Request) => string }) {
  return useSave(sendNow, {
    failure: words.failed,
    refresh: REFRESH,
    onSaved: (reason, request) =>
      reason
        ? notify.error(words.failed, { description: reason })
        : notify.success(words.sent, { description: words.of(request) }),
  })
}

export const useRetry = () =>
  useSendNow({ sent: 'Retry Successful', failed: 'Retry Failed', of: () => 'Event delivered' })

export const useTestEvent = () =>
  useSendNow({
    sent: 'Test Event Sent',
    failed: 'Send Failed',
    of: (request) => ('event_type' in request ? `${request.event_type} dispatched to TQ Online` : ''),
  })
