import { backendClient } from '@/core/backendClient'
import { updateExpected } from '@/core/writes'
import { extensionOf } from '@/shared/files'

/** Raised on the window after every change of the signed-in user's profile. */
export const PROFILE_UPDATED = 'profile:updated'

export const PHOTO_LIMIT_BYTES = 5 * 1024 * 1024
const KEPT_SECONDS = '3600'

export async function readProfile(userId: string) {
  const { data } = await backendClient
    .from('profiles')
    .select('full_name, avatar_url')
    .eq('id', userId)
    .maybeSingle()
    .throwOnError()
  return data
}

/** Each photo gets an address of its own, or browsers would go on showing the last one. */
export async function uploadProfilePhoto(userId: string, file: File): Promise<void> {
  if (file.size > PHOTO_LIMIT_BYTES) throw new Error('Image must be under 5 MB')
  const path = `${userId}/avatar-${Date.now()}.${extensionOf(file.name, 'jpg')}`
  const avatars = backendClient.storage.from('avatars')
  const { error } = await avatars.upload(path, file, {
    cacheControl: KEPT_SECONDS,
    upsert: true,
    contentType: file.type,
  })
  if (error) throw error
  const { data } = avatars.getPublicUrl(path)
  await updateExpected('profiles', userId, {}, { avatar_url: data.publicUrl })
}

export function profileInitials(fullName?: string | null, email?: string | null): string {
  const [first = ''] = (fullName || email || '?').trim().split(/[\s@]/)
  return [...first].slice(0, 2).join('').toUpperCase()
}
