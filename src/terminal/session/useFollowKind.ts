import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { readTerminalSession, type TerminalKind } from '@/device/terminalSession'
import { becomeKind } from '../signin/terminalSignIn'

/**
 * A till that the office has made a price checker goes there by itself, and back: the backend treats it as such at once,
 * and would refuse all that it does. `isBusy` puts it off while a customer is served.
 */
export function useFollowKind(kind: TerminalKind | undefined, isBusy = false): void {
  const navigate = useNavigate()
  useEffect(() => {
    const session = readTerminalSession()
    if (!kind || isBusy || !session || session.admin_takeover || kind === (session.kind ?? 'pos')) return
    becomeKind(kind).then(
      (workplace) => navigate(workplace, { replace: true }),
      (error) => console.warn('The terminal could not change its kind:', error),
    )
  }, [kind, isBusy, navigate])
}
