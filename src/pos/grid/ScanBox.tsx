import { ScanBarcode } from 'lucide-react'
import { useState } from 'react'
import { normalizeBarcode } from '@/shared/barcodes'
import { Input } from '@/ui/fields/Input'
import { playNotSoldSound } from '../alertSounds'

interface ScanBoxProps {
  /** False: the branch sells nothing under this code. */
  onScan: (code: string) => Promise<boolean>
}

/** Where every product must be scanned, this is the till's first field. */
export function ScanBox({ onScan }: ScanBoxProps) {
  const [text, setText] = useState('')
  const [unknown, setUnknown] = useState('')

  async function scan() {
    const code = normalizeBarcode(text)
    if (!code) return
    setText('')
    const isSold = await onScan(code)
    if (!isSold) playNotSoldSound()
    setUnknown(isSold ? '' : code)
  }

  return (
    <div className="grid shrink-0 gap-1">
      <div className="relative">
        <ScanBarcode aria-hidden className="absolute inset-y-0 left-3 my-auto size-5 text-muted-foreground" />
        <Input
          // The hands are on the scanner.
          autoFocus
          autoComplete="off"
          inputMode="none"
          aria-label="Scan an item"
          placeholder="Scan an item to add it to the sale…"
          className="pl-10 font-mono"
          value={text}
          onValueChange={(next) => {
            setText(next)
            setUnknown('')
          }}
          onEnter={() => void scan()}
        />
      </div>
      {unknown && (
        <p role="alert" className="text-destructive">
          No product found for barcode {unknown}.
        </p>
      )}
    </div>
  )
}
