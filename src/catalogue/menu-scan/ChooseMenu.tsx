import { Upload } from 'lucide-react'
import { type DragEvent, useRef } from 'react'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { menuFileFault } from './menuScan'

const FOUND = [
  ['Departments', 'Auto-creates Major & Minor departments for POS navigation'],
  ['Products', 'Extracts names, descriptions, prices, SKUs'],
  ['Modifiers', 'Detects sizes, extras, cooking styles and more'],
] as const

interface ChooseMenuProps {
  disabled: boolean
  onChoose: (file: File) => void
}

export function ChooseMenu({ disabled, onChoose }: ChooseMenuProps) {
  const chooser = useRef<HTMLInputElement>(null)

  function choose(file: File | undefined) {
    if (!file || disabled) return
    const fault = menuFileFault(file)
    if (fault) notify.error(fault)
    else onChoose(file)
  }

  function drop(event: DragEvent) {
    event.preventDefault()
    choose(event.dataTransfer.files[0])
  }

  return (
    <>
      <PageHeader
        title="AI Menu Scanner"
        subtitle="Upload a menu image or PDF. AI will extract products, departments, modifiers, and pricing automatically."
      />
      <input
        ref={chooser}
        type="file"
        accept="image/*,.pdf"
        hidden
        aria-label="Menu"
        onChange={({ target }) => {
          choose(target.files?.[0])
          // The same file can be chosen again.
          target.value = ''
        }}
      />
      <button
        type="button"
        disabled={disabled}
        onClick={() => chooser.current?.click()}
        onDragOver={(event) => event.preventDefault()}
        onDrop={drop}
        className="focus-ring grid min-h-48 place-content-center justify-items-center gap-1 rounded-lg border border-mark border-dashed bg-card p-6 text-center hover:bg-muted disabled:pointer-events-none disabled:opacity-50"
      >
        <Upload aria-hidden className="mb-2 size-7 text-muted-foreground" strokeWidth={1.5} />
        <span className="font-medium">Click to upload menu</span>
        <span className="text-muted-foreground text-xs">PNG, JPG, WEBP, or PDF (max 10MB)</span>
      </button>
      <dl className="grid gap-x-12 gap-y-3 sm:grid-cols-3">
        {FOUND.map(([what, how]) => (
          <div key={what}>
            <dt className="font-medium">{what}</dt>
            <dd className="text-muted-foreground">{how}</dd>
          </div>
        ))}
      </dl>
    </>
  )
}
