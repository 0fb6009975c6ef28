/*
 * Draws what the share host reports: nothing while idle, a short notice once a share has ended or
 * was declined, and otherwise a banner with buttons. The host keeps the state and hands it out
 * through setShare. The buttons only call back into it through the ref, and the new phase comes
 * back the same way.
 */
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { OwnLine } from '@/core/support/ownLine'
import type { SupportDevice } from '@/core/support/remoteSupport'
import { Button } from '@/ui/Button'
import { hostScreenShare, NOBODY_ASKS } from './hostScreenShare'
import { SupportBanner } from './SupportBanner'

export function SupportScreenShareHost({ line, device }: { line: OwnLine; device: SupportDevice }) {
  const [{ phase, countdown, agentName }, setShare] = useState(NOBODY_ASKS)
  const host = useRef<ReturnType<typeof hostScreenShare>>(null)
  useEffect(() => {
    const own = hostScreenShare(line, device, setShare)
    host.current = own
    // Runs when line or device is another object, and ends a share or a request that is still
    // open.
    return own.close
  }, [line, device])

  if (phase === 'idle') return null
  if (phase === 'ended' || phase === 'declined') {
    return (
      <p className="rounded-md border bg-popover px-3 py-1.5 text-popover-foreground text-sm shadow-popup">
        Screen share {phase}.
      </p>
    )
  }
  if (phase === 'sharing') {
    return (
      <SupportBanner tone="watched" text={`${agentName} is viewing this screen`}>
        <Button variant="outline" onClick={() => host.current?.end()}>
          <X aria-hidden />
          End share
        </Button>
      </SupportBanner>
    )
  }
  // With the countdown at 0 the sentence about starting is left out, as only a press on "Allow
  // now" leads on from there. While preparing, just "Decline" is left.
  return (
    <SupportBanner
      tone="asking"
      text={
        <>
          {agentName} is requesting to view this screen.
          {phase === 'requested' && countdown > 0 && (
            <>
              {' '}
              Sharing will start in <b className="tabular-nums">{countdown}s</b>.
            </>
          )}
          {phase === 'preparing' && ' Waiting for screen pick…'}
        </>
      }
    >
      {phase === 'requested' && <Button onClick={() => host.current?.share()}>Allow now</Button>}
      <Button variant="outline" onClick={() => host.current?.decline()}>
        Decline
      </Button>
    </SupportBanner>
  )
}
