import { Check, Copy, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

type ErrorStateProps = {
  /** What happened. */
  title: string
  /** What is safe: "Nothing was changed." */
  safe?: string
  /** What to do now. */
  advice?: string
  /** The button waits for the promise, so that nobody asks twice. */
  onRetry?: () => unknown
  /** For whoever is called to help; folded away until asked for. */
  detail?: string
  className?: string
}

function TechnicalDetail({ text }: { text: string }) {
  const [copied, setCopied] = useState<boolean>()

  async function copy() {
    try {
      await navigator.clipboard.writeText(text)
      setCopied(true)
    } catch {
      setCopied(false)
    }
  }

  return (
    <details className="mt-5 w-full max-w-md text-left text-xs">
      <summary className="focus-ring mx-auto w-fit cursor-pointer rounded-sm text-muted-foreground hover:text-foreground">
        Technical detail
      </summary>
      <div className="mt-2 flex items-start gap-1 rounded-md border bg-muted p-1 pl-3">
        <code className="max-h-40 grow select-text overflow-auto whitespace-pre-wrap break-words py-2">
          {text}
        </code>
        <Button size="icon" variant="ghost" aria-label="Copy the technical detail" onClick={copy}>
          {copied ? <Check /> : <Copy />}
        </Button>
      </div>
      <p role="status" className="mt-1 text-muted-foreground">
        {copied && 'Copied.'}
        {copied === false && 'The browser refused to copy. Select the text and copy it by hand.'}
      </p>
    </details>
  )
}

/** A failure in place of what should stand here: what happened, what is safe, and what to do. */
export function ErrorState({ title, safe, advice, onRetry, detail, className }: ErrorStateProps) {
  const [retrying, setRetrying] = useState(false)

  async function retry() {
    setRetrying(true)
    try {
      await onRetry?.()
    } finally {
      setRetrying(false)
    }
  }

  return (
    <div
      role="alert"
      data-unread
      className={cn('flex flex-col items-center px-6 py-12 text-center', className)}
    >
      <div className="mb-4 flex size-14 items-center justify-center rounded-lg bg-destructive/10 text-destructive">
        <TriangleAlert className="size-7" strokeWidth={1.5} aria-hidden="true" />
      </div>
      <h3 className="font-semibold text-base">{title}</h3>
      {(safe || advice) && (
        <p className="mt-1 max-w-md text-balance text-muted-foreground">
          {[safe, advice].filter(Boolean).join(' ')}
        </p>
      )}
      {onRetry && (
        <Button variant="outline" className="mt-5" disabled={retrying} onClick={retry}>
          {retrying ? 'Trying again…' : 'Try again'}
        </Button>
      )}
      {detail && <TechnicalDetail text={detail} />}
    </div>
  )
}
