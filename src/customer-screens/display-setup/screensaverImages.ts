/*
 * Keeps the pictures of a customer display: a row in `customer_display_media` holds the caption,
 * the order and a path, and the file under that path lies in a storage bucket. Reading turns the
 * paths into signed addresses that expire, so an address is made anew at each read and is not
 * stored. Adding stores the file before its row, and removing deletes the row before its file, so
 * that a listed row has a file behind it.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow } from '@/core/writes'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'

const BUCKET = 'customer-display-media'
/** The page may stay open for a trading day. */
const SIGNED_FOR_S = 28_800

export interface ScreensaverPlace {
  tenantId: string
  branchId: string
}

export async function readScreensaver({ tenantId, branchId }: ScreensaverPlace) {
  // Rows without a branch are listed along with those of this branch. The second sort, by `id`,
  // gives rows of equal `sort_order` a fixed place, without which pages could repeat or skip them.
  const rows = await readAllPages((from, to) =>
    backendClient
      .from('customer_display_media')
      .select('id, path:image_url, caption, sort_order, branch_id')
      .eq('customer_id', tenantId)
      .or(`branch_id.is.null,branch_id.eq.${branchId}`)
      .order('sort_order')
      .order('id')
      .range(from, to),
  )
  if (rows.length === 0) return []
  const paths = rows.map(({ path }) => path)
  const { data, error } = await backendClient.storage.from(BUCKET).createSignedUrls(paths, SIGNED_FOR_S)
  if (error) throw error
  // Matched by path, not by position. A path that is missing from the answer gives its row a null
  // `address`.
  const addresses = new Map(data.map(({ path, signedUrl }) => [path, signedUrl]))
  return rows.map((row) => ({ ...row, address: addresses.get(row.path) ?? null }))
}

export type ScreensaverImage = Awaited<ReturnType<typeof readScreensaver>>[number]

/** Adds pictures behind those that are there, one after another. Whatever can't be added is told to `onProblem`. */
export async function uploadScreensaverImages(
  { tenantId, branchId }: ScreensaverPlace,
  files: readonly File[],
  onProblem: (text: string) => void,
): Promise<number> {
  const bucket = backendClient.storage.from(BUCKET)
  const { data: last } = await backendClient
    .from('customer_display_media')
    .select('sort_order')
    .eq('customer_id', tenantId)
    .or(`branch_id.is.null,branch_id.eq.${branchId}`)
    .order('sort_order', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  // Without any row this starts at -1, so the first picture gets 0. After a highest `sort_order`
  // of 4, it gets 5.
  let place = last?.sort_order ?? -1
  let added = 0
  for (const file of files) {
    if (!file.type.startsWith('image/')) {
      onProblem(`${file.name} is not an image — skipped`)
      continue
    }
    // `menu.final.png` gives `png`, and a name without an ending gives `jpg`.
    const ending = /\.(\w+)$/.exec(file.name)?.[1] ?? 'jpg'
    const path = `${tenantId}/${branchId}/${newId()}.${ending}`
    const { error } = await bucket.upload(path, file, {
      cacheControl: '3600',
      upsert: false,
      contentType: file.type,
    })
    if (error) {
      onProblem(`Upload failed: ${failureText(error)}`)
      continue
    }
    const { error: refusal } = await backendClient.from('customer_display_media').insert({
      customer_id: tenantId,
      branch_id: branchId,
      image_url: path,
      is_active: true,
      sort_order: place + 1,
    })
    if (refusal) {
      onProblem(failureText(refusal))
      // Nothing leads to the file any more.
      await bucket.remove([path])
      continue
    }
    // Moves on only once the row is stored: after 5, a refused file leaves 6 for the next one.
    place += 1
    added += 1
  }
  return added
}

/** The list decides what displays show, so a file that can't be deleted any more does no harm. */
export async function removeScreensaverImage({ id, path }: ScreensaverImage): Promise<void> {
  await deleteRow('customer_display_media', id)
  await backendClient.storage.from(BUCKET).remove([path])
}
