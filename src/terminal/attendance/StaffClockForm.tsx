/*
 * Takes a staff code, typed or tapped on the keypad, and clocks its owner in or out through
 * attend. Both buttons and the field's submit end in clock, which writes the lists from the reply
 * to the query cache and lets tell decide whether the code is cleared. The list beside the form
 * reads that same cache, so it changes without a second request. A device that isn't registered
 * gets a notice instead, and its query stays disabled.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { LoaderCircle, LogIn, LogOut } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import { useOnline } from '@/core/connectivity/useOnline'
import { ServerFunctionError } from '@/core/serverFunctions'
import { PinField } from '@/device/staff/PinField'
import { PinKeypad } from '@/device/staff/PinKeypad'
import { clockTime } from '@/shared/clockTime'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Label } from '@/ui/fields/Label'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { RecentShifts } from './RecentShifts'
import { type Attended, attend, isRegisteredTerminal, ON_SHIFT } from './staffClock'

/**
 * ON_SHIFT begins with this key, so an invalidation by it would by default reach that entry too.
 * setQueryData touches the exact key alone.
 */
const RECENT = ['staff-attendance']

export function StaffClockForm() {
  const field = useRef<HTMLInputElement>(null)
  // Read once on mounting: a device that is registered later needs a remount to show the form.
  const [registered] = useState(isRegisteredTerminal)
  const [code, setCode] = useState('')
  const [busy, setBusy] = useState(false)
  const online = useOnline()
  const queryClient = useQueryClient()
  // Without an argument attend clocks nobody and just lists. With gcTime 0 the list leaves the
  // cache once nothing shows it any longer.
  const { data: recent = [] } = useQuery({
    queryKey: RECENT,
    queryFn: async () => (await attend()).recent,
    enabled: registered,
    gcTime: 0,
  })

  useEffect(() => field.current?.focus(), [])

  async function clock(direction: 'in' | 'out') {
    if (busy) return
    clearProblem()
    if (!code.trim()) {
      field.current?.focus()
      return showProblem('Enter your staff / waiter code')
    }
    setBusy(true)
    // attend rethrows a lost connection as a plain Error with the ServerFunctionError as its
    // cause. The class alone therefore tells the catch whether to keep the code.
    try {
      const { result, recent, onShift } = await attend({ code, direction })
      queryClient.setQueryData(RECENT, recent)
      queryClient.setQueryData(ON_SHIFT, onShift)
      // Clock Out without an open shift gives false, so the code stays and Clock In is one press
      // away.
      if (result && tell(result)) setCode('')
    } catch (error) {
      // Only a lost line leaves the code to be tried again.
      if (error instanceof ServerFunctionError) setCode('')
      showProblem(failureText(error, 'Clock action failed'))
    } finally {
      setBusy(false)
      field.current?.focus()
    }
  }

  // Stands below the hooks, which React needs in the same order on every render.
  if (!registered) {
    return (
      <Alert variant="warning" title="This device is not registered yet.">
        Sign the terminal in once. After that, staff can clock in and out here.
      </Alert>
    )
  }
  return (
    <div className="grid gap-x-6 gap-y-4 sm:grid-cols-2">
      <div className="grid content-start gap-3">
        <Label htmlFor="staff-code">Staff / Waiter Code</Label>
        <PinField
          ref={field}
          id="staff-code"
          placeholder="Enter your code"
          value={code}
          onChange={setCode}
          onSubmit={() => clock('in')}
          disabled={busy}
        />
        <PinKeypad value={code} onChange={setCode} disabled={busy} />
        <div className="grid grid-cols-2 gap-2">
          <Button size="lg" disabled={busy} onClick={() => clock('in')}>
            {busy ? <LoaderCircle className="animate-spin" /> : <LogIn />}
            Clock In
          </Button>
          <Button size="lg" variant="outline" disabled={busy} onClick={() => clock('out')}>
            {busy ? <LoaderCircle className="animate-spin" /> : <LogOut />}
            Clock Out
          </Button>
        </div>
      </div>
      {/* As high as the keypad, whatever it holds: no key moves when the line goes. */}
      <div className="flex min-w-0 flex-col gap-4 sm:h-0 sm:min-h-full">
        <RecentShifts shifts={recent} />
        {!online && (
          <Alert variant="warning" title="No connection" className="shrink-0">
            Clocking in and out needs one.
          </Alert>
        )}
      </div>
    </div>
  )
}

/** False when the code was right and the other button may be meant. */
function tell(result: NonNullable<Attended['result']>): boolean {
  // There is no default, so under strict null checks an outcome added to the type without a case
  // here fails to compile.
  switch (result.outcome) {
    case 'unknown_code':
      showProblem('Invalid staff code')
      return true
    case 'not_clocked_in':
      showProblem(`${result.name} has no open shift`)
      return false
    case 'already_clocked_in':
      notify.info(`${result.name} already clocked in since ${clockTime(result.at)}`)
      return true
    case 'clocked_in':
      notify.success(`${result.name} clocked in at ${clockTime(result.at)}`)
      return true
    case 'clocked_out':
      notify.success(`${result.name} clocked out — ${result.hours}h worked`)
      return true
  }
}
