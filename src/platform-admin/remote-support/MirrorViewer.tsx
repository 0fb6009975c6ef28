/*
 * Shows a live copy of a device's page in a dialog for as long as a session is given. Mirror hands
 * its stage element to `watchMirror`, which draws into it and reports the counters through
 * `onChange`. When the device's side ends it, `onEnd` shows the reason and asks the parent to
 * close. The parent then passes null, Mirror unmounts, and the effect's cleanup shuts the channel
 * and the player.
 */
import { Eye, MousePointer2, ShieldAlert, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Label } from '@/ui/fields/Label'
import { Switch } from '@/ui/fields/Switch'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { type MirrorState, NOTHING_YET, watchMirror } from './mirror'
import type { SupportSession } from './supportSessions'

interface MirrorViewerProps {
  /**
   * Null closes the dialog. `onClose` has to lead to null here, since nothing in this component
   * ends the mirror by itself.
   */
  session: SupportSession | null
  onClose: () => void
}

export function MirrorViewer({ session, onClose }: MirrorViewerProps) {
  // Kept outside Mirror, whose key gives each session a fresh instance, so the switch keeps its
  // position from one session to the next.
  const [isControlled, setControlled] = useState(false)
  return (
    <Dialog open={session !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      {/* As wide as the height of the window lets a page be shown whole. */}
      <DialogContent
        className="max-w-[max(40rem,min(80rem,calc((100dvh-15rem)/0.6)))]"
        // A press beside the dialog must not end what somebody looks at.
        onInteractOutside={(event) => event.preventDefault()}
      >
        {session && (
          <Mirror
            key={session.id}
            session={session}
            isControlled={isControlled}
            onControl={setControlled}
            onClose={onClose}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

interface MirrorProps {
  session: SupportSession
  isControlled: boolean
  onControl: (isOn: boolean) => void
  onClose: () => void
}

function Mirror({ session, isControlled, onControl, onClose }: MirrorProps) {
  const stage = useRef<HTMLDivElement>(null)
  const mirror = useRef<ReturnType<typeof watchMirror>>(null)
  const [{ isLive, events, sent, blocked }, setState] = useState<MirrorState>(NOTHING_YET)
  // Lets the effect below call the newest `onClose` without depending on it. As a dependency, a
  // new function from the parent's render would close the running mirror and ask the device anew.
  const close = useRef(onClose)
  close.current = onClose

  // Depends on the session object and not on its id, so the parent must pass the same object while
  // it lasts: another one with equal content reopens the mirror. The stage is already there,
  // because React sets refs before it runs effects.
  useEffect(() => {
    const opened = watchMirror(session, stage.current!, {
      onChange: setState,
      onEnd(words) {
        notify(words)
        close.current()
      },
    })
    // Set before the next effect runs, as effects of one component run in the order they are
    // written. On mount that one therefore finds the watcher.
    mirror.current = opened
    return opened.close
  }, [session])
  // May come before the player has started: the watcher remembers the wish and applies it then. It
  // stays off if the session doesn't grant remote control.
  useEffect(() => mirror.current?.control(isControlled), [isControlled])

  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2">
          <Eye aria-hidden className="size-4 shrink-0" />
          <span className="min-w-0">Mirror — {session.device.label}</span>
          <Badge variant={isLive ? 'destructive' : 'secondary'}>{isLive ? 'LIVE' : 'CONNECTING'}</Badge>
        </DialogTitle>
        <DialogDescription>
          A passive copy of the screen, made of the changes that the device records on its page. No camera
          permission required on the device. It stands still while a PIN pad is open there.{' '}
          {session.agent.name} is the active agent.
        </DialogDescription>
      </DialogHeader>
      <DialogBody>
        <div className="mb-2 flex min-h-6 flex-wrap items-center gap-x-4 gap-y-1 tabular-nums">
          <span>
            Events: <strong>{count(events)}</strong>
          </span>
          <span>
            Inputs sent: <strong>{count(sent)}</strong>
          </span>
          <span className="inline-flex items-center gap-1">
            <ShieldAlert aria-hidden className="size-4" /> Blocked: <strong>{count(blocked)}</strong>
          </span>
          {session.remoteControl ? (
            <Label className="ml-auto">
              <MousePointer2 aria-hidden className="size-4" />
              Remote control
              <Switch checked={isControlled} onCheckedChange={onControl} />
            </Label>
          ) : (
            <Badge variant="outline" className="ml-auto">
              View only
            </Badge>
          )}
        </div>
        <div
          ref={stage}
          className="flex aspect-[5/3] min-h-[400px] w-full items-start overflow-auto bg-black *:mx-auto *:shrink-0 [&_.replayer-mouse]:pointer-events-none"
        />
      </DialogBody>
      <DialogFooter>
        <Button variant="destructive" onClick={onClose}>
          <X /> End session
        </Button>
      </DialogFooter>
    </>
  )
}
