import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'

interface BranchTicksProps {
  branches: readonly { id: string; name: string; code: string | null }[]
  /** Whoever ticks nothing off means all of them. */
  leftOut: ReadonlySet<string>
  onChange: (leftOut: ReadonlySet<string>) => void
}

export function BranchTicks({ branches, leftOut, onChange }: BranchTicksProps) {
  if (branches.length === 0) return null
  const ids = branches.map(({ id }) => id)

  function tick(id: string, isTicked: boolean) {
    const next = new Set(leftOut)
    if (isTicked) next.delete(id)
    else next.add(id)
    onChange(next)
  }

  return (
    <fieldset className="grid gap-2">
      <div className="flex items-center gap-1">
        <legend className="float-left mr-auto font-medium">Assign to Branches</legend>
        <Button size="sm" variant="ghost" onClick={() => onChange(new Set())}>
          Select All
        </Button>
        <Button size="sm" variant="ghost" onClick={() => onChange(new Set(ids))}>
          Clear
        </Button>
      </div>
      <div className="grid max-h-40 gap-x-4 gap-y-2 overflow-y-auto p-0.5 sm:grid-cols-2">
        {branches.map(({ id, name, code }) => (
          <Field
            key={id}
            inline
            label={
              <>
                {name} <span className="text-muted-foreground text-xs">{code}</span>
              </>
            }
          >
            {(aria) => (
              <Checkbox
                {...aria}
                checked={!leftOut.has(id)}
                onCheckedChange={(isTicked) => tick(id, isTicked === true)}
              />
            )}
          </Field>
        ))}
      </div>
      {ids.every((id) => leftOut.has(id)) && (
        <p role="status" className="text-destructive text-xs">
          Select at least one branch
        </p>
      )}
    </fieldset>
  )
}
