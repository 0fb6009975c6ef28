import { Maximize2, Mic, MicOff, Minimize2, MonitorUp, Phone, PhoneOff, Video, VideoOff } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useDevicePermissions } from '@/backoffice/devicePermissions/useDevicePermissions'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogContent, DialogTitle } from '@/ui/layers/Dialog'
import { toast } from '@/ui/layers/toast'
import { type CallStep, openCall, type SupportCall } from './supportCall'

interface Shown {
  step: CallStep
  local?: MediaStream
  remote?: MediaStream
  isSharing?: boolean
  isMuted?: boolean
  isCameraOff?: boolean
}

/** The call between the two sides of a chat. Whoever has joined it as its agent calls, and the other side answers. */
export function SupportVideoCall({ sessionId, isAgent }: { sessionId: string; isAgent: boolean }) {
  const { ensurePermission } = useDevicePermissions()
  const [isAsking, setAsking] = useState(false)
  const [shown, setShown] = useState<Shown | null>(null)
  const call = useRef<SupportCall>(null)
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
      call.current?.hangUp()
    }
  }, [])

  const show = (change: Partial<Shown>) => setShown((before) => ({ step: 'calling', ...before, ...change }))

  function close(): void {
    call.current = null
    setShown(null)
  }

  function hangUp(): void {
    call.current?.hangUp()
    close()
  }

  async function start(): Promise<void> {
    setAsking(true)
    const hasMicrophone = await ensurePermission('microphone')
    const hasCamera = await ensurePermission('camera')
    setAsking(false)
    if (isGone.current) return
    if (!hasMicrophone) {
      toast({
        title: 'Microphone Required',
        description: 'Please allow microphone access to make calls.',
        variant: 'destructive',
      })
      return
    }
    const opened = openCall({
      sessionId,
      isAgent,
      hasCamera,
      onStep: (step) => show({ step }),
      onLocal: (local) => show({ local, isCameraOff: !hasCamera }),
      onRemote: (remote) => show({ remote }),
      onSharing: (isSharing) => show({ isSharing }),
      onEnd(how) {
        close()
        if (how === 'left') toast({ title: 'Call Ended', description: 'The other party ended the call.' })
      },
    })
    call.current = opened
    try {
      await opened.start()
    } catch (error) {
      console.error('Call setup failed:', error)
      toast({ title: 'Call Failed', description: failureText(error), variant: 'destructive' })
      hangUp()
    }
  }

  return (
    <>
      <Button variant="outline" disabled={isAsking} onClick={() => void start()}>
        <Phone /> {isAgent ? 'Call User' : 'Call Support'}
      </Button>
      {shown && <CallWindow shown={shown} show={show} call={call.current} onHangUp={hangUp} />}
    </>
  )
}

interface CallWindowProps {
  shown: Shown
  show: (change: Partial<Shown>) => void
  call: SupportCall | null
  onHangUp: () => void
}

function CallWindow({ shown, show, call, onHangUp }: CallWindowProps) {
  const { step, local, remote, isSharing, isMuted, isCameraOff } = shown
  const [isLarge, setLarge] = useState(false)
  const isConnected = step === 'connected'
  const stay = (event: Event) => event.preventDefault()

  async function share(): Promise<void> {
    try {
      await (isSharing ? call?.stopSharing() : call?.share())
    } catch (error) {
      // Mostly somebody thought better of it in the browser's own dialog.
      console.warn('Screen share failed:', error)
    }
  }

  return (
    <Dialog open onOpenChange={(open) => !open && onHangUp()}>
      <DialogContent
        aria-describedby={undefined}
        onEscapeKeyDown={stay}
        onInteractOutside={stay}
        className={cn(
          'overflow-hidden',
          isLarge ? 'h-[calc(100dvh-var(--messages))] max-h-none w-dvw max-w-none rounded-none' : 'max-w-3xl',
        )}
      >
        <div className="flex items-center gap-2 py-2 pr-14 pl-4">
          <DialogTitle className="grow font-semibold">Support Call</DialogTitle>
          <Button
            variant="ghost"
            size="icon"
            aria-label={isLarge ? 'Smaller window' : 'Full window'}
            onClick={() => setLarge(!isLarge)}
          >
            {isLarge ? <Minimize2 aria-hidden /> : <Maximize2 aria-hidden />}
          </Button>
        </div>
        <div
          className={cn(
            'relative min-h-0 bg-black text-white',
            isLarge ? 'grow' : 'aspect-video max-sm:aspect-3/4',
          )}
        >
          <Picture stream={remote} label="Other side" className="size-full object-contain" />
          <Picture
            stream={local}
            label="You"
            muted
            className={cn(
              'absolute right-3 bottom-3 w-1/4 min-w-24 max-w-48 rounded-md border border-white/30 bg-black',
              isCameraOff && 'hidden',
            )}
          />
          {isConnected ? (
            <Badge variant="secondary" className="absolute top-3 left-3 tabular-nums">
              <CallTimer />
            </Badge>
          ) : (
            <p
              role="status"
              className="absolute inset-0 grid place-content-center justify-items-center gap-3"
            >
              <Phone aria-hidden className="size-10 animate-pulse" />
              {step === 'calling' ? 'Starting call...' : 'Ringing...'}
            </p>
          )}
        </div>
        <div className="flex justify-center gap-3 p-3">
          <RoundButton
            label={isMuted ? 'Turn microphone on' : 'Turn microphone off'}
            variant={isMuted ? 'destructive' : 'outline'}
            onClick={() => call?.turn('audio', Boolean(isMuted)) && show({ isMuted: !isMuted })}
          >
            {isMuted ? <MicOff /> : <Mic />}
          </RoundButton>
          <RoundButton
            label={isCameraOff ? 'Turn camera on' : 'Turn camera off'}
            variant={isCameraOff ? 'destructive' : 'outline'}
            onClick={() => call?.turn('video', Boolean(isCameraOff)) && show({ isCameraOff: !isCameraOff })}
          >
            {isCameraOff ? <VideoOff /> : <Video />}
          </RoundButton>
          <RoundButton
            label={isSharing ? 'Stop sharing the screen' : 'Share the screen'}
            variant={isSharing ? 'default' : 'outline'}
            disabled={!isConnected}
            onClick={() => void share()}
          >
            <MonitorUp />
          </RoundButton>
          <RoundButton label="Hang up" variant="destructive" onClick={onHangUp}>
            <PhoneOff />
          </RoundButton>
        </div>
      </DialogContent>
    </Dialog>
  )
}

interface RoundButtonProps {
  label: string
  variant: 'default' | 'outline' | 'destructive'
  disabled?: boolean
  onClick: () => void
  children: ReactNode
}

function RoundButton({ label, ...props }: RoundButtonProps) {
  return <Button size="icon" aria-label={label} title={label} className="size-11 rounded-full" {...props} />
}

interface PictureProps {
  stream?: MediaStream
  label: string
  muted?: boolean
  className: string
}

function Picture({ stream, label, ...props }: PictureProps) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    if (video.current) video.current.srcObject = stream ?? null
  }, [stream])
  return <video ref={video} aria-label={label} autoPlay playsInline {...props} />
}

/** 0:05 */
function CallTimer() {
  const [began] = useState(Date.now)
  const [now, setNow] = useState(began)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  const seconds = Math.round((now - began) / 1000)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
