/*
 * Shows what staff can do at a terminal, in one of two forms. With `isSignedIn` it is just the
 * clock form; otherwise there are three tabs, of which the first holds that form, while the other
 * two explain that a sign-in is needed and lead to it. Whether the dialog is open is the caller's
 * state: closing it, by hand or on the way to the sign-in, goes through `onOpenChange`.
 */
import { BarChart3, Clock, Wallet } from 'lucide-react'
import { useNavigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { Button } from '@/ui/Button'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { StaffClockForm } from './StaffClockForm'

interface QuickActionsProps {
  open: boolean
  /**
   * Has to set `open`, as nothing here remembers it: a caller that ignores the call keeps the
   * dialog on the screen.
   */
  onOpenChange: (open: boolean) => void
  /** The till is a step away then, and nothing has to lead to it. */
  isSignedIn?: boolean
}

/** What staff can do at a terminal without signing in on it. */
export default function QuickActionsDialog({ open, onOpenChange, isSignedIn = false }: QuickActionsProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        // Held at its top: from its middle, the tabs would move under the finger that changes them.
        className="top-[max(var(--messages),calc(50dvh-17rem))] translate-y-0 sm:max-w-2xl"
        aria-describedby={undefined}
      >
        <DialogHeader>
          <DialogTitle>{isSignedIn ? 'Clock In / Out' : 'Quick Actions'}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {isSignedIn ? <StaffClockForm /> : <Tabbed onLeave={() => onOpenChange(false)} />}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Starts on the clock tab, so clocking in takes no extra tap. Each trigger's `value` must match
 * that of its content, or the tab opens on nothing.
 */
function Tabbed({ onLeave }: { onLeave: () => void }) {
  const navigate = useNavigate()

  function signIn() {
    // The dialog is closed as well as left, because `navigate` alone doesn't change the caller's
    // state: where the caller stays mounted, the dialog would still cover the sign-in page.
    onLeave()
    navigate(TERMINAL_SIGN_IN)
  }

  return (
    <Tabs defaultValue="clock">
      <TabsList className="grid w-full grid-cols-3 max-sm:[&_svg]:hidden">
        <TabsTrigger value="clock">
          <Clock aria-hidden />
          Clock In/Out
        </TabsTrigger>
        <TabsTrigger value="cash-up">
          <Wallet aria-hidden />
          Cash-Up
        </TabsTrigger>
        <TabsTrigger value="reports">
          <BarChart3 aria-hidden />
          Reports
        </TabsTrigger>
      </TabsList>
      <TabsContent value="clock">
        <StaffClockForm />
      </TabsContent>
      <TabsContent value="cash-up">
        <AfterSignIn onSignIn={signIn}>
          Cash-Up requires a terminal session. Sign in to the terminal first, then use the Cash-Up button on
          the POS.
        </AfterSignIn>
      </TabsContent>
      <TabsContent value="reports">
        <AfterSignIn onSignIn={signIn}>
          X-Reads, Z-Reads and waiter reports are available inside the POS after terminal sign-in.
        </AfterSignIn>
      </TabsContent>
    </Tabs>
  )
}

/**
 * Shared by the tabs for cash-up and reports, which differ only in their text. `children` is a
 * plain string, since it fills a single paragraph.
 */
function AfterSignIn({ onSignIn, children }: { onSignIn: () => void; children: string }) {
  return (
    <div className="grid gap-4">
      <p className="text-muted-foreground">{children}</p>
      <Button size="lg" className="w-full" onClick={onSignIn}>
        Continue to Terminal Login
      </Button>
    </div>
  )
}
