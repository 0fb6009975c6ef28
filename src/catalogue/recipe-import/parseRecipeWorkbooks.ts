import type { ReadWorkbooks } from './workbooks.worker'

/** A costing with 500 recipes takes a second on a tablet. What takes this long was made to take for ever. */
const TIME_LIMIT_MS = 30_000

/**
 * Reads the workbooks in this order, beside the page: a large one would freeze it, and a hostile one could be stopped by
 * nobody.
 */
export async function parseRecipeWorkbooks(files: readonly File[]): Promise<ReadWorkbooks> {
  const contents = await Promise.all(files.map(async (file) => new Uint8Array(await file.arrayBuffer())))
  const worker = new Worker(new URL('./workbooks.worker.ts', import.meta.url), { type: 'module' })
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<{ read: ReadWorkbooks } | { fault: string }>) =>
        'read' in data ? resolve(data.read) : reject(new Error(data.fault))
      // It has run out of memory, or never arrived.
      worker.onerror = () =>
        reject(new Error('The workbook could not be read on this device. Please try again.'))
      timer = setTimeout(
        () => reject(new Error(`Reading took longer than ${TIME_LIMIT_MS / 1000} seconds.`)),
        TIME_LIMIT_MS,
      )
      worker.postMessage(
        contents,
        contents.map(({ buffer }) => buffer),
      )
    })
  } finally {
    clearTimeout(timer)
    worker.terminate()
  }
}
