import { backendClient } from '@/core/backendClient'
import { extensionOf } from '@/shared/files'

export const LOGO_LIMIT_BYTES = 2 * 1024 * 1024

/** Why a file can't be a logo; null for one that can. */
export async function logoFault(file: File): Promise<string | null> {
  if (!file.type.startsWith('image/')) return 'Please select an image file'
  if (file.size > LOGO_LIMIT_BYTES) return 'Logo must be under 2 MB'
  // Tills draw it as this browser does. What can't be drawn would be missing on every receipt, and nobody told.
  return (await isDrawable(file)) ? null : 'This picture can’t be read. Save it as PNG or JPG and try again.'
}

export async function isDrawable(file: File): Promise<boolean> {
  const address = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    return image.naturalWidth > 0
  } catch {
    return false
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** Gives the address by which tills find the logo. Each has one of its own: they keep the pictures that they have read. */
export async function uploadReceiptLogo(tenantId: string, file: File): Promise<string> {
  const path = `${tenantId}/receipt-logo-${Date.now()}.${extensionOf(file.name, 'png').toLowerCase()}`
  const logos = backendClient.storage.from('receipt-logos')
  const { error } = await logos.upload(path, file, { contentType: file.type })
  if (error) throw error
  return logos.getPublicUrl(path).data.publicUrl
}
