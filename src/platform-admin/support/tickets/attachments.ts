import { backendClient } from '@/core/backendClient'
import { extensionOf } from '@/shared/files'
import { randomText } from '@/shared/ids'
import { openWhenKnown } from '@/shared/openAddress'

const BUCKET = 'ticket-attachments'
const files = () => backendClient.storage.from(BUCKET)

export const LARGEST_BYTES = 10 * 1024 * 1024
const OPEN_FOR_S = 3600

/** What the picker offers. What is pasted or dropped may be anything. */
export const TICKET_ATTACHMENT_TYPES = [
  'image/jpeg',
  'image/png',
  'image/gif',
  'image/webp',
  'application/pdf',
  'application/msword',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'text/plain',
  'text/csv',
]

const RANDOM_LETTERS = 10

export async function uploadAttachment(folder: string, file: File): Promise<string> {
  const path = `${folder}/${Date.now()}-${randomText(RANDOM_LETTERS)}.${extensionOf(file.name, 'file')}`
  const { error } = await files().upload(path, file)
  if (error) throw error
  return path
}

export const removeAttachment = (path: string) => files().remove([path])

export const openAttachment = (path: string): Promise<void> =>
  openWhenKnown(async () => {
    const { data, error } = await files().createSignedUrl(path, OPEN_FOR_S)
    if (error) throw error
    return data.signedUrl
  })

export const isImage = (path: string) => /\.(jpe?g|png|gif|webp)$/i.test(path)

/** The file's own name is kept nowhere. */
export const attachmentName = (path: string) => path.split('/').at(-1) ?? path
