import { dateTime } from '@/shared/officeText'

/** With its seconds, which are the same on every clock: several errors come in a minute. */
export const metAt = (at: string): string => `${dateTime(at)}:${at.slice(17, 19)}`
