import { textFromBase64 } from '@/shared/base64'
import type { Credentials } from './terminalSignIn'

interface Address {
  search: string
  hash: string
}

/**
 * The credentials of a launch link. They stand behind the "#", which no server or proxy ever sees; links made
 * before have them in the query. Null when there are none, or when they can't be read.
 */
export function launchCredentials({ search, hash }: Address): Credentials | null {
  const values = [hash.slice(1), search].map((text) => new URLSearchParams(text))
  const given = values.find((each) => each.has('tu') && each.has('tp'))
  if (!given) return null
  const [username, password] = ['tu', 'tp'].map((name) => decode(given.get(name)!))
  return username && password ? { username, password } : null
}

export const hasLaunchCredentials = ({ search, hash }: Address): boolean => /[?#&]t[up]=/.test(search + hash)

function decode(value: string): string {
  try {
    // The query's own rules turn a plus into a blank.
    return textFromBase64(value.replace(/ /g, '+').replace(/-/g, '+').replace(/_/g, '/'))
  } catch {
    return ''
  }
}

export type QrContent = Credentials | 'staff badge' | 'incomplete' | 'not ours'

/** What the back office prints for a terminal, or for a member of staff. */
export function readQrText(text: string): QrContent {
  let content: { type?: unknown; username?: unknown; password?: unknown } | null
  try {
    content = JSON.parse(text)
  } catch {
    return 'not ours'
  }
  if (content?.type === 'staff_login') return 'staff badge'
  const { username, password } = content ?? {}
  const isComplete = typeof username === 'string' && typeof password === 'string' && username && password
  return isComplete ? { username, password } : 'incomplete'
}
