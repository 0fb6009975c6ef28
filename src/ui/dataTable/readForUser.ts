import { count as counted } from '@/shared/officeText'
import type { FoundRows } from '@/ui/dataTable/foundRows'
import { notify } from '@/ui/layers/toast'

/**
 * Reads a whole list that may take a while: it says how far it is, can be stopped, and goes on while its page is left.
 * Undefined when it was stopped or failed, and then it has said so: half a list is never handed on.
 */
export async function readForUser<Row>(
  { readAll, count }: Pick<FoundRows<Row>, 'readAll' | 'count'>,
  label: string,
): Promise<readonly Row[] | undefined> {
  const stop = new AbortController()
  let notice: string | number | undefined
  try {
    return await readAll((rows) => {
      if (stop.signal.aborted || (count !== undefined && rows >= count)) return
      notice = notify.loading(
        `Reading ${label}: ${counted(rows)}${count === undefined ? '' : ` of ${counted(count)}`}`,
        { id: notice, action: { label: 'Stop', onClick: () => stop.abort() } },
      )
    }, stop.signal)
  } catch {
    if (!stop.signal.aborted) {
      notify.error(`${label} could not be read to the end`, {
        description: 'Check the connection, then try again.',
      })
    }
  } finally {
    if (notice !== undefined) notify.dismiss(notice)
  }
}
