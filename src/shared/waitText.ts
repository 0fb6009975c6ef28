import { counted } from './counted'

/** How long somebody has to wait, never less than it is: "30 seconds", "2 minutes". */
export function waitText(ms: number): string {
  const isShort = ms <= 60_000
  const count = Math.ceil(ms / (isShort ? 1000 : 60_000))
  const unit = isShort ? 'second' : 'minute'
  return counted(count, unit)
}
