import { type ReactNode, useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { SESSION_KEY } from '@/core/backendClient'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { readTerminalSession } from '@/device/terminalSession'
import { SecureTerminalGate } from '../signin/SecureTerminalGate'
import { signOutPerson } from '../signin/signOutPerson'
import { workplaceOf } from '../signin/terminalSignIn'
import { StaffCorner } from './StaffCorner'

/**
 * Around a page that customers use by themselves. It works in the terminal's own name alone, and nothing is shown before
 * the last person is signed out.
 */
export function PublicTerminal({ children }: { children: ReactNode }) {
  return (
    <SecureTerminalGate>
      <OwnNameOnly>{children}</OwnNameOnly>
    </SecureTerminalGate>
  )
}

function OwnNameOnly({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  const [session] = useState(readTerminalSession)
  const [isAlone, setAlone] = useState(() => localStorage.getItem(SESSION_KEY) === null)
  const isOwn = Boolean(session?.branch_id) && workplaceOf(session?.kind) === pathname

  useEffect(() => {
    if (isOwn && !isAlone) signOutPerson().then(() => setAlone(true))
  }, [isOwn, isAlone])

  useWithoutContextMenu()

  // A till has more rights than a device may have that nobody watches.
  if (!isOwn)
    return <Navigate to={session?.branch_id ? workplaceOf(session.kind) : TERMINAL_SIGN_IN} replace />
  if (!isAlone) return <PageSkeleton />
  return (
    <>
      {children}
      <StaffCorner />
    </>
  )
}

/** A finger that rests on a picture would else open the browser's menu, and that another page. */
function useWithoutContextMenu(): void {
  useEffect(() => {
    const refuse = (event: Event) => event.preventDefault()
    window.addEventListener('contextmenu', refuse)
    return () => window.removeEventListener('contextmenu', refuse)
  }, [])
}
