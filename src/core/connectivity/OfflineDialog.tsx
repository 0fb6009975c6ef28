/*
 * Tells the user that the current page needs a connection and offers the way back to the till. It
 * holds no state: whoever renders it owns the open flag and hears of changes through onOpenChange.
 */
import { WifiOff } from 'lucide-react'
import { useNavigate } from 'react-router'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'

/**
 * Both props go to AlertDialog unchanged. Under OfflineRouteGuard, closing by hand only sets the
 * guard's flag, which is worked out again when the path or the connection changes.
 */
export function OfflineDialog(props: { open: boolean; onOpenChange: (open: boolean) => void }) {
  // Needs a router above it. Going to /pos changes the path, and the guard then closes the notice
  // by itself, since that page works offline.
  const navigate = useNavigate()
  return (
    <AlertDialog {...props}>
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
                ✓ Your completed sales are safe — they are stored locally and will sync automatically when the
                connection returns. No data is lost.
              </p>
              <p className="text-xs">Return to POS to continue trading.</p>
            </div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          {/* A phone has no Escape, and below may stand what somebody has typed. */}
          <AlertDialogCancel>Stay on this page</AlertDialogCancel>
          <AlertDialogAction onClick={() => navigate('/pos')}>Return to POS</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
