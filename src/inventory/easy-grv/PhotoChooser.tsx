/*
 * Collects a picture of a delivery note and passes the file to the parent. File inputs, drop and
 * paste all end in choose, which ignores files while one is being read, refuses those in which
 * photoFault finds a fault, and keeps a preview. Reading is the parent's work and comes back
 * through isReading.
 */
import { Camera, ImageUp } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { photoFault } from './photo'

interface PhotoChooserProps {
  isReading: boolean
  onPhoto: (photo: File) => void
  /** Stands there meanwhile. */
  reading?: ReactNode
  /** On the buttons: for the camera, and for a file. */
  words?: readonly [photo: string, file: string]
  /** Stands in the box until there is a photo. */
  children: ReactNode
}

/**
 * A drop of a PDF and a PNG gives the PNG; without an image it gives undefined, which choose
 * passes over in silence.
 */
const firstImage = (items: Iterable<File>) => [...items].find(({ type }) => type.startsWith('image/'))

/** Takes a photo from the camera, a file, a drop or the clipboard. */
export function PhotoChooser({
  isReading,
  onPhoto,
  reading = 'Reading the delivery note…',
  words = ['Take photo', 'Upload file'],
  children,
}: PhotoChooserProps) {
  const file = useRef<HTMLInputElement>(null)
  const camera = useRef<HTMLInputElement>(null)
  /** Whoever checks what was read has the paper beside it. */
  const [taken, setTaken] = useState<string>()
  // Frees the old preview once another takes its place or the component goes; the browser would
  // otherwise hold the photo as long as the page lives.
  useEffect(() => () => void (taken && URL.revokeObjectURL(taken)), [taken])

  function choose(photo: File | undefined) {
    // Paste does not pass through the disabled buttons, so isReading is checked here too.
    if (!photo || isReading) return
    const fault = photoFault(photo)
    if (fault) return notify.error(fault.title, { description: fault.description })
    // Comes after the check, so a refused file leaves the earlier preview standing.
    setTaken(URL.createObjectURL(photo))
    onPhoto(photo)
  }

  const paste = useEffectEvent((event: ClipboardEvent) =>
    choose(firstImage(event.clipboardData?.files ?? [])),
  )
  // Listens on the document, so a paste works wherever the focus is. The listener is added once,
  // and the effect event still sees the latest isReading and onPhoto.
  useEffect(() => {
    document.addEventListener('paste', paste)
    return () => document.removeEventListener('paste', paste)
  }, [])

  // The parameter camera hides the ref of that name. When true, phones are asked for the rear
  // camera.
  const chooser = (camera: boolean, ref: typeof file) => (
    <input
      ref={ref}
      type="file"
      accept="image/*"
      capture={camera ? 'environment' : undefined}
      hidden
      aria-label={camera ? 'Photo' : 'Image'}
      onChange={({ target }) => {
        choose(target.files?.[0])
        // The same file can be chosen again.
        target.value = ''
      }}
    />
  )

  return (
    <div className="grid gap-3">
      {chooser(false, file)}
      {chooser(true, camera)}
      <button
        type="button"
        disabled={isReading}
        onClick={() => file.current?.click()}
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          // Without this the browser may open the dropped file in place of the page; the same call
          // in onDragOver is what permits a drop at all.
          event.preventDefault()
          choose(firstImage(event.dataTransfer.files))
        }}
        className="focus-ring grid min-h-32 place-content-center justify-items-center gap-1 rounded-lg border border-mark border-dashed p-4 text-center hover:bg-muted disabled:opacity-60"
      >
        {isReading ? (
          reading
        ) : taken ? (
          <img src={taken} alt="Captured delivery note" className="max-h-80" />
        ) : (
          children
        )}
      </button>
      <div className="flex flex-wrap gap-2">
        <Button variant="outline" disabled={isReading} onClick={() => camera.current?.click()}>
          <Camera /> {words[0]}
        </Button>
        <Button variant="outline" disabled={isReading} onClick={() => file.current?.click()}>
          <ImageUp /> {words[1]}
        </Button>
      </div>
    </div>
  )
}
