import { CircleCheck, TriangleAlert } from 'lucide-react'

/** What has to be done, and what of it is. */
export function Steps({ steps }: { steps: readonly { label: string; isDone: boolean }[] }) {
  return (
    <ul className="divide-y divide-hairline">
      {steps.map(({ label, isDone }) => (
        <li key={label} className="flex min-h-8 items-center gap-2 py-1">
          {isDone ? (
            <CircleCheck className="size-4 shrink-0 text-success" aria-label="Done" />
          ) : (
            <TriangleAlert className="size-4 shrink-0 text-warning" aria-label="Open" />
          )}
          <span className={isDone ? undefined : 'text-muted-foreground'}>{label}</span>
        </li>
      ))}
    </ul>
  )
}
