import { Upload } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import type { CsvTable } from '@/shared/csv'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { type CsvFile, readCsvFile } from './csvFile'

interface ImportFileStepProps {
  /** Makes a table of its text. */
  parse: (text: string) => CsvTable
  /** What the file shall hold. */
  children: ReactNode
  button: string
  /** Returns why this file won't do. */
  faultOf: (file: CsvFile) => string | undefined
  onFile: (file: CsvFile) => void
}

/** Where a CSV file is chosen and read. It knows nothing of what is in it. */
export function ImportFileStep({ parse, children, button, faultOf, onFile }: ImportFileStepProps) {
  const chooser = useRef<HTMLInputElement>(null)
  const [isReading, setIsReading] = useState(false)

  async function read(chosen: File) {
    setIsReading(true)
    try {
      const file = await readCsvFile(chosen, parse)
      const fault = faultOf(file)
      if (fault) notify.error(fault)
      else onFile(file)
    } catch (error) {
      notify.error(error)
    } finally {
      setIsReading(false)
    }
  }

  return (
    <div className="flex flex-col items-center gap-4 rounded-lg border border-dashed bg-card px-4 py-10 text-center">
      <div className="text-muted-foreground">{children}</div>
      <Button disabled={isReading} onClick={() => chooser.current?.click()}>
        <Upload />
        {isReading ? 'Reading…' : button}
      </Button>
      <input
        ref={chooser}
        type="file"
        accept=".csv"
        aria-label="CSV file"
        hidden
        onChange={({ target }) => {
          const [chosen] = target.files ?? []
          if (chosen) void read(chosen)
          // A file that was corrected can be chosen again.
          target.value = ''
        }}
      />
    </div>
  )
}
