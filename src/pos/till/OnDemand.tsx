import { type ReactNode, Suspense, useState } from 'react'
import type { DialogName } from './till'
import { useTillState } from './useTill'

interface OnDemandProps {
  /** Which dialogs are in it. */
  names: readonly DialogName[]
  /** Components from `lazy`. */
  children: ReactNode
}

/** For dialogs that few shifts need: their files are fetched when the first of them is opened. */
export function OnDemand({ names, children }: OnDemandProps) {
  const isOpen = useTillState(({ dialogs }) => names.some((name) => dialogs[name] !== undefined))
  const [isWanted, want] = useState(false)
  if (isOpen && !isWanted) want(true)
  return isWanted && <Suspense>{children}</Suspense>
}
