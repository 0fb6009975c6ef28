import { type ReactNode, useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import type { OfflineDialog } from './OfflineDialog'
import { needsConnection } from './offlinePages'
import { useOnline } from './useOnline'

/** Stops people on pages that can do nothing without the backend. The page itself stays as it was beneath. */
export function OfflineRouteGuard({ children }: { children: ReactNode }) {
  const online = useOnline()
  const { pathname } = useLocation()
  const [open, setOpen] = useState(false)
  const [Dialog, setDialog] = useState<typeof OfflineDialog | null>(null)

  // Once closed by hand it stays away until the page or the connection changes.
  useEffect(() => setOpen(!online && needsConnection(pathname)), [online, pathname])

  // Kept out of the first load. Without a network it comes from the device, where every build is stored whole.
  useEffect(() => {
    if (!open) return
    import('./OfflineDialog')
      .then((module) => setDialog(() => module.OfflineDialog))
      .catch((error) => console.warn('[offline] the notice could not be loaded:', error))
  }, [open])

  return (
    <>
      {children}
      {Dialog && <Dialog open={open} onOpenChange={setOpen} />}
    </>
  )
}
