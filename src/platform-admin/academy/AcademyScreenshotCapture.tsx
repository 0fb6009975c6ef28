import { Camera, LoaderCircle, Upload } from 'lucide-react'
import { type ChangeEvent, useRef, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { captureScreen, extensionOf, NoPictureError, storeScreenshot } from './screenshots'

interface AcademyScreenshotCaptureProps {
  folder?: string
  /** Gets the picture as it stands in an article's text. */
  onCaptured: (markdown: string) => void
}

export function AcademyScreenshotCapture({ folder = 'general', onCaptured }: AcademyScreenshotCaptureProps) {
  const picker = useRef<HTMLInputElement>(null)
  const [isBusy, setBusy] = useState(false)

  async function add(picture: () => Promise<Blob>, extension: string) {
    setBusy(true)
    try {
      const address = await storeScreenshot(folder, await picture(), extension)
      onCaptured(`\n\n![Screenshot](${address})\n\n`)
      notify.success('Screenshot added to article')
    } catch (error) {
      const text = error instanceof NoPictureError ? error.message : null
      notify.error(text ?? `Capture failed: ${failureText(error, 'unknown error')}`)
    } finally {
      setBusy(false)
    }
  }

  function upload({ target }: ChangeEvent<HTMLInputElement>) {
    const [file] = target.files ?? []
    // The same file may be chosen again.
    target.value = ''
    if (file) void add(async () => file, extensionOf(file.name))
  }

  return (
    <div className="flex gap-1">
      <Button size="sm" variant="ghost" disabled={isBusy} onClick={() => add(captureScreen, 'png')}>
        {isBusy ? <LoaderCircle aria-hidden className="animate-spin" /> : <Camera aria-hidden />}
        Capture screen
      </Button>
      <Button size="sm" variant="ghost" disabled={isBusy} onClick={() => picker.current?.click()}>
        <Upload aria-hidden />
        Upload image
      </Button>
      <input
        ref={picker}
        type="file"
        accept="image/png,image/jpeg,image/webp"
        aria-label="Image"
        hidden
        onChange={upload}
      />
    </div>
  )
}
