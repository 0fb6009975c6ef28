/*
 * Lays out a terminal's sign-in page, with a typed login and a QR login in two tabs and notices
 * around them. Both tabs get the same `busy` and `onSignIn` from the page's owner, which does the
 * actual signing in. The typed login checks the lengths first and only then hands its values up.
 * What comes of it returns as changed props, or as a move to another page.
 */
import { Keyboard, QrCode } from 'lucide-react'
import { type FormEvent, Suspense } from 'react'
import { Link } from 'react-router'
import { AuthFrame } from '@/auth/AuthFrame'
import { EntryField } from '@/auth/EntryField'
import { showProblem } from '@/auth/problem'
import { SubmitButton } from '@/auth/SubmitButton'
import { useOnline } from '@/core/connectivity/useOnline'
import { onDemand } from '@/shared/onDemand'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { QuickActionsButton } from '../attendance/QuickActionsButton'
import { terminalLoginSchema } from '../credentials/terminalLogin'
import { BootSyncPanel } from './BootSyncPanel'
import { KeepSalesAdvice } from './KeepSalesAdvice'
import { ShutOutNotice } from './ShutOutNotice'
import type { Credentials } from './terminalSignIn'

/**
 * Its code is fetched when it first renders; the skeleton in its tab fills the gap.
 */
const QrSignIn = onDemand(() => import('./QrSignIn'))

/**
 * What each tab needs from the owner of the sign-in.
 */
export interface SignInWay {
  /**
   * True while an attempt runs: the typed form then ignores a submit and locks its fields.
   */
  busy: boolean
  /**
   * Gives nothing back, so a form must not take its return for success.
   */
  onSignIn: (credentials: Credentials) => void
}

/**
 * `reason` goes to the notice alone; the rest is passed on to both tabs unchanged.
 */
export function TerminalSignInForm({ reason, ...way }: SignInWay & { reason?: string }) {
  // Changes only the advice at the bottom. The form stays usable without a line, because a
  // registered device can accept its last credentials by itself.
  const online = useOnline()
  return (
    <AuthFrame title="POS Terminal Login" text="Sign in to access the Point of Sale system">
      <ShutOutNotice reason={reason} />
      <Tabs defaultValue="manual">
        <TabsList className="grid w-full grid-cols-2">
          <TabsTrigger value="manual">
            <Keyboard aria-hidden />
            Manual Login
          </TabsTrigger>
          <TabsTrigger value="qr">
            <QrCode aria-hidden />
            QR Code
          </TabsTrigger>
        </TabsList>
        <TabsContent value="manual">
          <ManualSignIn {...way} />
        </TabsContent>
        <TabsContent value="qr">
          <Suspense fallback={<Skeleton className="h-96" />}>
            <QrSignIn {...way} />
          </Suspense>
        </TabsContent>
      </Tabs>
      <div className="not-empty:mt-4">
        <BootSyncPanel busy={way.busy} />
      </div>
      <div className="mt-4">
        <QuickActionsButton>More — Clock In/Out, Cash-Up, Reports</QuickActionsButton>
      </div>
      <KeepSalesAdvice />
      {/* Both texts take two lines: a connection that comes and goes moves nothing. */}
      <p
        role="status"
        className={cn('mt-6 text-center text-sm', online ? 'text-muted-foreground' : 'text-warning')}
      >
        {online
          ? "Contact your administrator if you don't have terminal credentials"
          : 'No connection. The first sign-in of a terminal on this device needs one.'}
      </p>
      <p className="mt-3 text-center text-sm">
        <Link to="/auth" className="touch-area focus-ring rounded-sm text-primary hover:underline">
          Admin / Customer Login
        </Link>
      </p>
    </AuthFrame>
  )
}

/**
 * The fields hold their own values, which are read at the moment of submitting. A refusal
 * therefore leaves the typed text in place while the form stays mounted.
 */
function ManualSignIn({ busy, onSignIn }: SignInWay) {
  function submit(event: FormEvent<HTMLFormElement>) {
    // Otherwise the browser would load the page anew with both fields, the password included, in
    // its address.
    event.preventDefault()
    // A read-only field still submits on Enter.
    if (busy) return
    // Finds the inputs by their `name` attributes. The cast hides a renamed field from the type
    // checker; it would fail here at run time.
    const fields = event.currentTarget.elements as unknown as Record<keyof Credentials, HTMLInputElement>
    // Nothing is trimmed: a blank after the username counts, as it does when the device compares
    // credentials offline.
    const typed = { username: fields.username.value, password: fields.password.value }
    const names = ['username', 'password'] as const
    // The first one in the order of `names` is reported, so two empty fields lead to the username.
    // A length equal to the minimum passes.
    const tooShort = names.find((name) => typed[name].length < terminalLoginSchema[name].minLength)
    if (!tooShort) return onSignIn(typed)
    showProblem(terminalLoginSchema[tooShort].message)
    fields[tooShort].focus()
  }

  // With `noValidate` the browser doesn't hold back a submit, so the messages come from `submit`
  // alone.
  return (
    <form noValidate onSubmit={submit} className="grid">
      <EntryField
        label="Terminal Username"
        name="username"
        autoComplete="username"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        autoFocus
        readOnly={busy}
        placeholder="terminal_tq01_t001"
      />
      <EntryField
        label="Terminal Password"
        type="password"
        name="password"
        autoComplete="current-password"
        readOnly={busy}
        placeholder="Enter password"
      />
      <SubmitButton busy={busy}>{busy ? 'Authenticating...' : 'Sign In'}</SubmitButton>
    </form>
  )
}
