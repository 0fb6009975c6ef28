/*
 * Tells people at a device without activation to have a manager sign in, and leads them there. The
 * link carries the terminal's sign-in route as returnTo. The reason, if there is one, goes to the
 * notice above the button.
 */
import { Link } from 'react-router'
import { AuthFrame } from '@/auth/AuthFrame'
import { useOnline } from '@/core/connectivity/useOnline'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { Button } from '@/ui/Button'
import { HardwareCheckLink } from './HardwareCheckLink'
import { ShutOutNotice } from './ShutOutNotice'

/** A device that nobody has vouched for: a manager signs in on it first. */
export function ActivationNeeded({ reason }: { reason?: string }) {
  // Only decides about the hint at the bottom; the sign-in link can be pressed without a
  // connection too.
  const online = useOnline()
  // The status line stays in the page while online, just empty and without its margin, so that
  // screen readers announce the hint when the connection drops.
  return (
    <AuthFrame
      title="Authentication Required"
      text="This device has not been activated yet. Please sign in once with a manager account to bless this terminal — after that, staff can re-open the till with terminal credentials and their PIN."
    >
      <ShutOutNotice reason={reason} />
      <Button asChild size="lg" className="w-full">
        <Link to={`/auth?returnTo=${TERMINAL_SIGN_IN}`}>Sign In</Link>
      </Button>
      <HardwareCheckLink />
      <p className="mt-4 text-pretty text-muted-foreground text-sm">
        Tip: from the dashboard go to <b>Customer Display Setup → Auto-launch the POS terminal</b>, tick{' '}
        <b>“Embed terminal sign-in credentials”</b>, and download the .bat — the till will boot straight in
        without this screen.
      </p>
      <p role="status" className="text-center text-sm text-warning not-empty:mt-3">
        {!online && 'The first sign-in needs a connection.'}
      </p>
    </AuthFrame>
  )
}
