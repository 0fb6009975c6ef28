/*
 * Looks through a camera for a QR code and hands its text to the parent. Start sets scanning,
 * which runs an effect that opens the chosen camera and reads frames until a code is found, people
 * press Stop or the component goes away. Each run waits for the one before it, so that two streams
 * are never open at once. A result or a failure switches scanning off before the parent hears of
 * it.
 */
import { Camera, SwitchCamera } from 'lucide-react'
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { openQrReader } from './qrReader'

/**
 * The pause between two looks, which leaves the browser time to draw the video.
 */
const LOOK_EVERY_MS = 100

interface QrScannerProps {
  onScanSuccess: (text: string) => void
  onScanError: (message: string) => void
}

/** Reads one code and lets the camera go. */
export function QrScanner({ onScanSuccess, onScanError }: QrScannerProps) {
  const cameras = useCameras()
  // A position in the list of cameras, not an id. Flip goes round: with two cameras, 1 leads to (1
  // + 1) % 2 = 0.
  const [chosen, setChosen] = useState(0)
  const [scanning, setScanning] = useState(false)
  const video = useRef<HTMLVideoElement>(null)

  // An effect event sees the newest callbacks without being a dependency. Otherwise a parent that
  // passes a new function at each render would restart the camera each time.
  const succeed = useEffectEvent((text: string) => {
    setScanning(false)
    onScanSuccess(text)
  })
  const fail = useEffectEvent((error: unknown) => {
    setScanning(false)
    onScanError(error instanceof Error ? error.message : String(error))
  })

  // Undefined while the list is loading or when the chosen camera was unplugged, and empty in
  // browsers that hide ids before permission is given. readOneCode then asks for the rear camera
  // instead.
  const deviceId = cameras?.[chosen]?.deviceId
  // Many devices open one camera only when they have let go of the other.
  const last = useRef<Promise<unknown>>(Promise.resolve())
  useEffect(() => {
    if (!scanning) return
    const stop = new AbortController()
    // Queued behind the previous scan, whose finally block has released its camera by then.
    const scan = last.current.then(() => readOneCode(video.current!, deviceId, stop.signal))
    // The queue keeps a copy that can't fail, so one refused camera doesn't block later tries.
    last.current = scan.catch(() => {})
    // Null means stopped and is not reported. An error after the stop is dropped too, since nobody
    // waits for that scan any more.
    scan.then(
      (text) => text !== null && succeed(text),
      (error) => stop.signal.aborted || fail(error),
    )
    // Runs on Stop, on Flip by way of the changed deviceId, and on unmounting.
    return () => stop.abort()
  }, [scanning, deviceId])

  // Only a known, empty list leads here; while it is undefined the start button is just disabled.
  if (cameras?.length === 0) {
    return (
      <div className="grid h-40 place-content-center justify-items-center gap-3 rounded-md border border-dashed px-6 text-center text-muted-foreground text-sm">
        <Camera aria-hidden className="size-8" />
        Camera access is required for QR scanning. Please allow camera permissions in your browser settings.
      </div>
    )
  }
  return (
    <div className="grid gap-3">
      <div className="relative grid h-70 place-items-center overflow-hidden rounded-md bg-black">
        <video ref={video} muted playsInline className="absolute size-full object-cover" />
        <div aria-hidden className="size-50 rounded-lg border-2 border-white/70" />
      </div>
      <div className="flex gap-2">
        {scanning ? (
          <Button variant="outline" className="flex-1" onClick={() => setScanning(false)}>
            Stop
          </Button>
        ) : (
          <Button variant="outline" className="flex-1" disabled={!cameras} onClick={() => setScanning(true)}>
            <Camera />
            Start Camera
          </Button>
        )}
        {scanning && cameras && cameras.length > 1 && (
          <Button variant="outline" onClick={() => setChosen((at) => (at + 1) % cameras.length)}>
            <SwitchCamera />
            Flip
          </Button>
        )}
      </div>
      {scanning && (
        <p className="animate-pulse text-center text-muted-foreground text-sm">
          Point camera at the terminal QR code...
        </p>
      )}
    </div>
  )
}

/** Undefined until they are known; none where the page may not ask for them. */
function useCameras(): MediaDeviceInfo[] | undefined {
  const [cameras, setCameras] = useState<MediaDeviceInfo[]>()
  const list = useCallback(async () => {
    // Without a secure address the browser hides the cameras altogether.
    const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? []
    setCameras(devices.filter(({ kind }) => kind === 'videoinput'))
  }, [])
  // Cameras plugged in or pulled out later refresh the list.
  useEffect(() => {
    void list()
    navigator.mediaDevices?.addEventListener('devicechange', list)
    return () => navigator.mediaDevices?.removeEventListener('devicechange', list)
  }, [list])
  return cameras
}

/** The text of the first code that the camera sees; null when it was stopped before. */
async function readOneCode(video: HTMLVideoElement, deviceId: string | undefined, stop: AbortSignal) {
  // It may have been stopped while waiting in the queue; then the camera isn't opened at all.
  if (stop.aborted) return null
  const camera = deviceId ? { deviceId: { exact: deviceId } } : { facingMode: 'environment' }
  const stream = await navigator.mediaDevices.getUserMedia({ video: camera })
  try {
    // Opened inside the try, so a reader that fails to load still releases the camera.
    const read = await openQrReader()
    video.srcObject = stream
    if (!stop.aborted) await video.play()
    // The stop is noticed at the start of each round, so a pause already begun runs to its end
    // first.
    while (!stop.aborted) {
      const text = await read(video)
      if (text) return text
      await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
    }
    return null
  } finally {
    // Runs on success, stop and failure alike. Clearing srcObject alone would not end the tracks,
    // and the camera would stay on.
    for (const track of stream.getTracks()) track.stop()
    video.srcObject = null
  }
}
