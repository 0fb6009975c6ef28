import { callServerFunction } from '@/core/serverFunctions'
import { arrivingClient } from '../arrival'

/*
 * A face opens only the browser in which it was enrolled. The backend knows it by a secret that was left here, one for each
 * person.
 */

const secretKey = (email: string) => `face_browser_v1:${email.toLowerCase()}`
const waitingKey = (email: string) => `face_waiting_v1:${email.toLowerCase()}`

export const faceSecretOf = (email: string): string | undefined =>
  localStorage.getItem(secretKey(email)) ?? undefined

/** `isWaiting` for a face that somebody else has enrolled: it counts from its owner's next password on. */
export function keepFaceSecret(email: string, secret: string, isWaiting = false): void {
  localStorage.setItem(secretKey(email), secret)
  if (isWaiting) localStorage.setItem(waitingKey(email), 'true')
}

export const isFaceWaiting = (email: string): boolean => localStorage.getItem(waitingKey(email)) !== null

/**
 * Its owner has just entered his password. Whoever administers him could have shown the camera his own face, so he is asked
 * whose it was.
 */
export async function confirmFacesOf(email: string): Promise<void> {
  const browser_secret = faceSecretOf(email)
  if (!browser_secret || !isFaceWaiting(email)) return
  const { confirm } = await import('@/ui/layers/confirm')
  const are_own = await confirm({
    title: 'Were you in front of the camera?',
    consequence:
      'An administrator has enrolled a face for your account in this browser. If it was yours, it signs you in here from now on, without your password.',
    action: 'Yes, it was my face',
    cancel: 'No',
  })
  try {
    await callServerFunction('confirm-faces', { browser_secret, are_own }, { client: arrivingClient() })
    localStorage.removeItem(waitingKey(email))
  } catch {
    // Nothing is lost: he is asked again after the next password.
  }
}
