import { Suspense, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { endTerminalSession } from '@/device/terminalSession'
import { onDemand } from '@/shared/onDemand'

const ManagerOverrideDialog = onDemand(async () => ({
  default: (await import('@/device/staff/ManagerOverrideDialog')).ManagerOverrideDialog,
}))

/** Nobody taps one empty corner so often by chance. */
const TAPS = 5
const WITHIN_MS = 3000

/** How staff close a page that customers use: some taps on the top left corner, where nothing is seen, and a manager's PIN. */
export function StaffCorner() {
  const navigate = useNavigate()
  const taps = useRef<number[]>([])
  const [isAsking, setAsking] = useState(false)

  function tap() {
    const now = performance.now()
    taps.current = [...taps.current.filter((at) => now - at < WITHIN_MS), now]
    if (taps.current.length < TAPS) return
    taps.current = []
    setAsking(true)
  }

  async function leave() {
    await endTerminalSession()
    navigate(TERMINAL_SIGN_IN, { replace: true })
  }

  return (
    <>
      <button
        type="button"
        tabIndex={-1}
        aria-label="For staff"
        data-remote-block
        className="fixed top-0 left-0 z-40 size-11 cursor-default opacity-0"
        onPointerDown={tap}
      />
      {isAsking && (
        <Suspense>
          <ManagerOverrideDialog
            open
            permission="exit_pos"
            onOpenChange={setAsking}
            title="Close this page"
            description="Enter a manager PIN to get to the terminal's sign-in."
            // No list of staff lies on a device that customers can take apart.
            onlineOnly
            onAuthorized={leave}
          />
        </Suspense>
      )}
    </>
  )
}
