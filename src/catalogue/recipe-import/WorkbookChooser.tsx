/*
 * Shows a button that opens the browser's file dialog through a hidden input, and hands on the
 * chosen files as a plain array.
 */
import { Upload } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '@/ui/Button'

interface WorkbookChooserProps {
  label: string
  disabled?: boolean
  onChoose: (files: File[]) => void
}

export function WorkbookChooser({ label, disabled, onChoose }: WorkbookChooserProps) {
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button disabled={disabled} onClick={() => chooser.current?.click()}>
        <Upload /> {label}
      </Button>
      <input
        ref={chooser}
        type="file"
        accept=".xlsx,.xls,.ods"
        multiple
        aria-label="Workbooks"
        hidden
        onChange={({ target }) => {
          // Copied into an array before the input is cleared below; an empty choice calls nothing.
          if (target.files?.length) onChoose([...target.files])
          // A file that was corrected can be chosen again.
          target.value = ''
        }}
      />
    </>
  )
}

/**
 * Undefined gives an empty list, so callers needn't check first.
 */
export const namesOf = (files: readonly File[] | undefined) => (files ?? []).map(({ name }) => name)
