import { type ReactNode, useMemo } from 'react'
import { slipText } from '../paper/printedSlip'
import { slipPicture } from '../paper/slipPicture'

interface PaperPreviewProps {
  title: string
  /** What the printer would get. */
  commands: string
  /** Characters that the paper holds in a line. */
  columns: number
  note?: ReactNode
  action?: ReactNode
}

/** The paper that comes out of the printer, drawn from the printer's own commands. */
export function PaperPreview({ title, commands, columns, note, action }: PaperPreviewProps) {
  const picture = useMemo(
    () => `data:image/svg+xml,${encodeURIComponent(slipPicture(commands, columns))}`,
    [commands, columns],
  )
  const text = useMemo(() => slipText(commands, columns), [commands, columns])
  return (
    <section
      aria-label={title}
      className="flex min-w-0 flex-col lg:sticky lg:top-16 lg:max-h-[calc(100dvh-8rem)] lg:self-start"
    >
      <div className="mb-2 flex items-center justify-between gap-4">
        <div>
          <h2 className="font-semibold">{title}</h2>
          {note && <p className="text-muted-foreground text-xs">{note}</p>}
        </div>
        {action}
      </div>
      <div className="min-h-0 overflow-y-auto rounded-md bg-muted p-4">
        <img src={picture} alt={text} className="mx-auto block h-auto w-full max-w-88 shadow-card" />
      </div>
    </section>
  )
}
