import { backendClient } from '@/core/backendClient'
import type { RemoteInput, RemoteInputAck } from '@/core/support/remoteSupport'
import { RowChangedError, updateExpected } from '@/core/writes'
import { isNoReply } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import type { SupportSession } from './supportSessions'

const WAITS_MS = [500, 2000, 5000]
const DUPLICATE = '23505'

type Verdict = Pick<RemoteInputAck, 'blocked' | 'reason'> & { original: Pick<RemoteInput, 'ts'> }

/** A repeat may find what an attempt without an answer has written. */
async function persist(write: (isRepeat: boolean) => Promise<void>): Promise<void> {
  for (const [attempt, wait] of [...WAITS_MS, null].entries()) {
    try {
      return await write(attempt > 0)
    } catch (error) {
      if (wait === null || !isNoReply(error)) throw error
      await new Promise((resolve) => setTimeout(resolve, wait))
    }
  }
}

/** Writes down what an agent does on a device, and what the device said to it. `onFailure`: it can't be written any more. */
export function inputLog({ id: sessionId, agent }: SupportSession, onFailure: (error: unknown) => void) {
  const waiting = new Map<number, { id: string; written: Promise<void> }>()

  async function store(id: string, input: RemoteInput): Promise<void> {
    const { error } = await backendClient.from('support_remote_input_log').insert({
      id,
      session_id: sessionId,
      agent_user_id: agent.id,
      event_kind: input.kind,
      target_selector: input.selector ?? null,
      payload: { ...input },
    })
    if (error && error.code !== DUPLICATE) throw error
  }

  /** The answer is often quicker than the row that it belongs to. */
  async function judge({ original, blocked, reason }: Verdict): Promise<void> {
    const entry = waiting.get(original.ts)
    waiting.delete(original.ts)
    if (!entry || !(blocked || reason)) return
    const verdict = { blocked, block_reason: reason ?? null }
    try {
      await entry.written
      await persist(async (isRepeat) => {
        const open = { blocked: false, block_reason: null }
        await updateExpected('support_remote_input_log', entry.id, open, verdict).catch((error) => {
          if (!(isRepeat && error instanceof RowChangedError)) throw error
        })
      })
    } catch (error) {
      onFailure(error)
    }
  }

  return {
    judge,
    note(input: RemoteInput): void {
      const id = newId()
      const written = persist(() => store(id, input))
      written.catch(onFailure)
      waiting.set(input.ts, { id, written })
    },
    /** What has had no answer by now gets none: nobody knows whether the device has done it. */
    close(): void {
      for (const ts of waiting.keys()) void judge({ original: { ts }, blocked: false, reason: 'no_answer' })
    },
  }
}
