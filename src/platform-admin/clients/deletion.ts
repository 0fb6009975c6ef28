import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'

const ZERO_WIDTH = /[\u200b-\u200d\ufeff]/g

/** A name is typed as it is read: case, spaces and look-alike forms of letters are no mistake. */
export const normalizeConfirmName = (name: string): string =>
  name.normalize('NFKC').replace(ZERO_WIDTH, '').replace(/\s+/g, ' ').trim().toLocaleLowerCase()

/** One without a name has nothing to confirm by: it is given one first. */
export const isConfirmedBy = (typed: string, name: string): boolean =>
  normalizeConfirmName(name) !== '' && normalizeConfirmName(typed) === normalizeConfirmName(name)

export interface DeletionProgress {
  log: readonly string[]
  salesLeft: number
}

export type DeletionReport = Pick<FunctionReply<'delete-customer'>, 'verification' | 'errors'> &
  Pick<DeletionProgress, 'log'>

/** Goes on until nothing is left: the server deletes for a moment only, so that others are served in between. */
export async function deleteClient(
  id: string,
  onProgress: (progress: DeletionProgress) => void,
): Promise<DeletionReport> {
  const log: string[] = []
  for (;;) {
    const { done, salesLeft, deletion_log, ...report } = await callServerFunction(
      'delete-customer',
      { customer_id: id },
      { fallback: 'Delete failed', mustConfirm: true },
    )
    log.push(...deletion_log)
    if (done) return { ...report, log }
    onProgress({ log: [...log], salesLeft })
  }
}
