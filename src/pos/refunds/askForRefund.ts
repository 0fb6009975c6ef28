import { APP_VERSION, REFUND_FLOW_TAG } from '@/core/appVersion'
import { callServerFunction, type FunctionInput, type FunctionReply } from '@/core/serverFunctions'
import { answerOf, type ProxyAnswer } from '@/device/proxyAnswers'
import { REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import type { Till } from '../till/till'

/** The id is made once for what the cashier has chosen: asked again under it, the refund stays one. */
export type RefundRequest = Omit<
  FunctionInput<'process-pos-refund'>,
  'branchId' | 'activeWaiterId' | 'terminalAuth' | 'clientFlow' | 'clientAppVersion'
>

/** Without an answer it may have been made all the same: ask again, or find it on its sale as one that waits. */
export async function askForRefund(
  till: Till,
  request: RefundRequest,
): Promise<ProxyAnswer<FunctionReply<'process-pos-refund'>>> {
  const { place, staff } = till.read()
  const branchId = place.session?.branch_id
  if (!branchId) throw new Error('This terminal has no branch')
  const refund = {
    ...request,
    branchId,
    activeWaiterId: staff.activeWaiter?.id,
    terminalAuth: getTerminalAuth({ branchId, evenIfRefused: true }),
    clientFlow: REFUND_FLOW_TAG,
    clientAppVersion: APP_VERSION,
  }
  const options = {
    fallback: 'Refund could not be processed',
    timeoutMs: REQUEST_LIMIT_MS,
    mustConfirm: true,
  }
  return answerOf(callServerFunction('process-pos-refund', refund, options))
}
