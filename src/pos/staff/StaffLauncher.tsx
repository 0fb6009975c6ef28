import { LoaderCircle, QrCode } from 'lucide-react'
import { Suspense, useEffect, useId, useRef, useState } from 'react'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { PinField } from '@/device/staff/PinField'
import { PinKeypad } from '@/device/staff/PinKeypad'
import { PinRefusal } from '@/device/staff/PinRefusal'
import type { SignedInStaff } from '@/sale/saleSnapshot'
import { clockTime } from '@/shared/clockTime'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { BadgeScan } from './BadgeScan'
import { CashierPhoneCheckDialog } from './CashierPhoneCheckDialog'
import { type LauncherActions, LauncherMenu } from './LauncherMenu'
import { OnShift } from './OnShift'
import { readStaffBadge, type SignIn, signInWithStaffCode } from './staffSignIn'
import { useTypedAnywhere } from './useTypedAnywhere'

const QuickActionsDialog = onDemand(() => import('@/terminal/attendance/QuickActionsDialog'))

interface StaffLauncherProps extends Omit<LauncherActions, 'onClock'> {
  tenantId?: string | null
  branchId?: string | null
  /** The branch and the till, for whoever locks up or comes to help. */
  place?: string
  onLogin: (staff: SignedInStaff) => void
  /** Gets the code that has been typed. Stock is received on a line only, and without one this isn't there. */
  onReceiveGoods?: (code: string) => void
}

/** On a small hand-held till the keypad comes first. */
const IF_ROOM = 'not-beside:[@media(height<45rem)]:hidden'

/** Fills the screen until somebody has signed in, before the first sale and between two. */
export function StaffLauncher(props: StaffLauncherProps) {
  const { tenantId, branchId, place, onLogin, onReceiveGoods, ...actions } = props
  const title = useId()
  const screen = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [code, setCode] = useState('')
  const [isChecking, setIsChecking] = useState(false)
  const [refusal, setRefusal] = useState<{ reason: string; lockedUntil?: number } | null>(null)
  const [isScanning, setIsScanning] = useState(false)
  const [isClocking, setIsClocking] = useState(false)
  const [waiting, setWaiting] = useState<Extract<SignIn, { outcome: 'phone check' }> | null>(null)

  const isBusy = isChecking || waiting !== null

  function change(typed: string) {
    if (isBusy) return
    setCode(typed)
    setRefusal(null)
  }

  async function signIn(given: string) {
    const typed = given.trim()
    if (!typed || isBusy) return
    setIsScanning(false)
    setCode(typed)
    setRefusal(null)
    setIsChecking(true)
    const result = await signInWithStaffCode(branchId, typed)
    setIsChecking(false)
    setCode('')
    if (result.outcome === 'signed in') onLogin(result.staff)
    if (result.outcome === 'phone check') setWaiting(result)
    if (result.outcome === 'refused') setRefusal(result)
  }

  function readScan(text: string) {
    const badgeCode = readStaffBadge(text)
    if (badgeCode) return void signIn(badgeCode)
    setCode('')
    setRefusal({ reason: 'This is no staff badge. Scan yours, or enter your code.' })
  }

  useTypedAnywhere({
    screen,
    code,
    onChange: change,
    onSubmit: () => void signIn(code),
    onScan: readScan,
  })

  useEffect(() => {
    if (!isScanning && !isClocking && !waiting) field.current?.focus()
  }, [isScanning, isClocking, waiting])

  return (
    <div
      ref={screen}
      // The till below leaves the focus alone while a dialog is open.
      role="dialog"
      aria-modal="true"
      aria-labelledby={title}
      className="h-dvh overflow-y-auto bg-card"
    >
      <div className="grid min-h-full justify-items-center not-beside:content-center not-beside:gap-y-6 not-beside:p-4 beside:grid-cols-2 beside:items-center">
        <header className="grid justify-items-center gap-2 text-center beside:h-dvh beside:w-full beside:grid-rows-[1fr_auto_auto_minmax(0,auto)_auto] beside:justify-items-start beside:border-r beside:bg-background beside:p-12 beside:low:p-6 beside:text-left">
          <img src={FULL_LOGO_URL} alt="Tillora" className={`h-10 ${IF_ROOM}`} />
          <h1 id={title} className="font-semibold text-2xl max-sm:text-xl beside:text-3xl">
            Staff Sign-In &amp; Clock In
          </h1>
          <p className={`max-w-md text-balance text-muted-foreground not-beside:text-sm ${IF_ROOM}`}>
            Enter your PIN code or scan your QR badge to clock in and start serving
          </p>
          <OnShift />
          <p className="mt-8 border-t pt-8 low:mt-2 low:pt-4 not-beside:hidden beside:w-full">
            <Clock />
            <span className="text-muted-foreground">{place}</span>
          </p>
        </header>
        {isScanning ? (
          <BadgeScan onCode={signIn} onClose={() => setIsScanning(false)} />
        ) : (
          <section aria-label="Waiter code" className="grid w-full max-w-sm gap-2">
            <PinField
              ref={field}
              aria-label="Waiter code"
              placeholder="Waiter code"
              value={code}
              onChange={change}
              aria-invalid={refusal ? true : undefined}
              aria-describedby="launcher-refusal"
            />
            {/* Keeps its place while it is empty, so that no key moves under a finger. */}
            <p
              id="launcher-refusal"
              role="alert"
              className="grid min-h-12 low:min-h-10 place-content-center text-balance text-center text-destructive leading-5"
            >
              {refusal && <PinRefusal text={refusal.reason} lockedUntil={refusal.lockedUntil} />}
            </p>
            <PinKeypad value={code} onChange={change} disabled={isChecking} />
            <Button
              className="h-18 text-2xl"
              disabled={isChecking || !code}
              onClick={() => void signIn(code)}
            >
              {isChecking && <LoaderCircle aria-hidden className="animate-spin" />}
              {isChecking ? 'Checking...' : 'Sign In'}
            </Button>
            <div className="flex gap-2 *:flex-auto *:px-2">
              <Button
                variant="outline"
                // Its place stays free, so that no button moves when the line comes or goes.
                className={cn('shrink whitespace-normal leading-4', !onReceiveGoods && 'invisible')}
                disabled={isChecking}
                onClick={() => {
                  setCode('')
                  setRefusal(null)
                  onReceiveGoods?.(code)
                }}
              >
                Receive Stock (GRV)
              </Button>
              <Button variant="outline" disabled={isChecking} onClick={() => setIsScanning(true)}>
                <QrCode aria-hidden />
                Scan QR
              </Button>
              <LauncherMenu {...actions} onClock={() => setIsClocking(true)} />
            </div>
          </section>
        )}
      </div>
      {isClocking && (
        <Suspense>
          <QuickActionsDialog open isSignedIn onOpenChange={setIsClocking} />
        </Suspense>
      )}
      {waiting && (
        <CashierPhoneCheckDialog
          open
          branchId={branchId}
          tenantId={tenantId}
          userId={waiting.staff.id}
          fullName={waiting.staff.full_name ?? 'Staff'}
          existingPhone={waiting.phone}
          onVerified={() => {
            setWaiting(null)
            onLogin(waiting.staff)
          }}
          onLeave={() => setWaiting(null)}
        />
      )}
    </div>
  )
}

/** Between two sales it is the clock of the whole shop. */
function Clock() {
  const [time, setTime] = useState(() => clockTime())
  useEffect(() => {
    const timer = setInterval(() => setTime(clockTime()), 1000)
    return () => clearInterval(timer)
  }, [])
  return <time className="block font-semibold text-7xl leading-none tracking-tighter">{time}</time>
}
