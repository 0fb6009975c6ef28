/*
 * Starts a mirror host for the current line and device, and shows a banner that names the agent
 * for as long as that host reports a running mirror.
 */
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { OwnLine } from '@/core/support/ownLine'
import type { SupportDevice } from '@/core/support/remoteSupport'
import { Button } from '@/ui/Button'
import { hostMirror, type RunningMirror } from './hostMirror'
import { SupportBanner } from './SupportBanner'

export function SupportMirrorHost({ line, device }: { line: OwnLine; device: SupportDevice }) {
  const [mirror, setMirror] = useState<RunningMirror | null>(null)
  const host = useRef<ReturnType<typeof hostMirror>>(null)
  useEffect(() => {
    const own = hostMirror(line, device, setMirror)
    host.current = own
    // close needs no receiver, so React can call it bare. It ends a running mirror too, so another
    // line or device object cuts the agent off.
    return own.close
  }, [line, device])

  if (!mirror) return null
  const { agentName, remoteControl } = mirror
  return (
    <SupportBanner
      tone="watched"
      text={`${agentName} is ${remoteControl ? 'controlling' : 'viewing'} this screen`}
    >
      <Button variant="outline" onClick={() => host.current?.end()}>
        <X aria-hidden />
        End
      </Button>
    </SupportBanner>
  )
}
