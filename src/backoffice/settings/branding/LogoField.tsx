import { Upload, X } from 'lucide-react'
import { type ClipboardEvent, type DragEvent, useRef } from 'react'
import { Button } from '@/ui/Button'
import type { BoundField } from '@/ui/fields/Form'
import { notify } from '@/ui/layers/toast'
import { logoFault } from './branding'

interface LogoFieldProps extends BoundField<string> {
  /** Takes a file that can be the logo, and gives its address in this browser. */
  addressOf: (file: File) => string
}

export function LogoField({ addressOf, value: address, onValueChange, id, ref, disabled }: LogoFieldProps) {
  const chooser = useRef<HTMLInputElement>(null)

  async function choose(file: File | null | undefined): Promise<boolean> {
    if (!file) return false
    const fault = await logoFault(file)
    if (fault) notify.error(fault)
    else onValueChange(addressOf(file))
    return !fault
  }

  async function paste(event: ClipboardEvent) {
    const image = [...event.clipboardData.items].find(({ type }) => type.startsWith('image/'))
    if (!image) return
    event.preventDefault()
    if (await choose(image.getAsFile())) notify.success('Logo pasted from clipboard')
  }

  function drop(event: DragEvent) {
    event.preventDefault()
    void choose(event.dataTransfer.files[0])
  }

  const logo = address && (
    <img src={address} alt="Logo" className="h-20 max-w-48 rounded-md border bg-white object-contain p-1" />
  )
  if (disabled) return <div id={id}>{logo || 'None'}</div>
  return (
    <div className="flex flex-wrap items-center gap-3">
      {logo ? (
        <div className="relative">
          {logo}
          <Button
            variant="outline"
            size="icon"
            aria-label="Remove logo"
            className="touch-area absolute -top-2 -right-2 size-6 rounded-full [&_svg]:size-3.5"
            onClick={() => onValueChange('')}
          >
            <X />
          </Button>
        </div>
      ) : (
        // biome-ignore lint/a11y/useSemanticElements: a button would choose a file when it is focused to paste one
        <div
          role="group"
          aria-label="Paste or drop a logo"
          title="Click to focus, then paste an image"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: what is pasted goes to what has the focus
          tabIndex={0}
          onPaste={paste}
          onDragOver={(event) => event.preventDefault()}
          onDrop={drop}
          className="focus-ring h-20 w-40 rounded-md border border-mark border-dashed"
        />
      )}
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        aria-label="Logo file"
        onChange={({ target }) => {
          void choose(target.files?.[0])
          // The same file can be chosen again after it was mended.
          target.value = ''
        }}
      />
      <Button id={id} ref={ref} variant="outline" onClick={() => chooser.current?.click()}>
        <Upload /> Choose File
      </Button>
    </div>
  )
}
