import { WifiOff } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/AlertDialog'
import { needsConnection } from './offlinePages'
import { useOnline } from './useOnline'

/** Stops people on pages that can do nothing without the backend. The page itself stays as it was beneath. */
export function OfflineRouteGuard({ children }: { children: ReactNode }) {
  const online = useOnline()
  const { pathname } = useLocation()
  const navigate = useNavigate()
  const [open, setOpen] = useState(false)

  // Once closed by hand it stays away until the page or the connection changes.
  useEffect(() => setOpen(!online && needsConnection(pathname)), [online, pathname])

  return (
    <>
      {children}
      <AlertDialog open={open} onOpenChange={setOpen}>
        <AlertDialogContent className="border-destructive">
          <AlertDialogHeader>
            <AlertDialogTitle className="flex items-center justify-center gap-2 sm:justify-start">
              <WifiOff aria-hidden className="size-5 text-destructive" />
              You Are Offline
            </AlertDialogTitle>
            <AlertDialogDescription asChild>
              <div className="grid gap-3">
                <p>
                  This page needs an internet connection. Only the <strong>POS</strong> and{' '}
                  <strong>Kitchen Display</strong> screens work offline.
                </p>
                <p className="text-success">
                  ✓ Your completed sales are safe — they are stored locally and will sync automatically when
                  the connection returns. No data is lost.
                </p>
                <p className="text-xs">Return to POS to continue trading.</p>
              </div>
            </AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogAction onClick={() => navigate('/pos')}>Return to POS</AlertDialogAction>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </>
  )
}
