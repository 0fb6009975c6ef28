import { Button } from '@/ui/Button'
import { useSave } from '@/ui/record/useSave'
import { type Sharing, type SharingMode, saveStoreMode, sharingAt } from './sharing'

const MODES = [
  { mode: 'shared', label: 'Shared' },
  { mode: 'local', label: 'Local' },
] as const

interface StoreSharingProps {
  tenantId: string
  branch: { id: string; name: string }
  entity: string
  defaultMode: SharingMode
  sharing: Sharing
  mayChange: boolean
}

/** One store's choice about one kind of data. */
export function StoreSharing({
  tenantId,
  branch,
  entity,
  defaultMode,
  sharing,
  mayChange,
}: StoreSharingProps) {
  const { mode, override } = sharingAt(sharing, entity, branch.id)
  const { mutate, isPending } = useSave(
    (chosen: SharingMode | null) =>
      saveStoreMode({ tenantId, branchId: branch.id, entity, defaultMode, override }, chosen),
    { failure: 'Override failed', refresh: ['sharing_rules'] },
  )
  return (
    <li className="flex min-h-12 flex-wrap items-center gap-x-2 gap-y-1 py-1.5">
      <div className="min-w-0 grow basis-40">
        <p className="truncate">{branch.name}</p>
        <p className={override ? 'text-xs' : 'text-muted-foreground text-xs'}>
          {override ? 'Override' : 'Inherits HQ'} → {mode}
        </p>
      </div>
      {mayChange && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset draws its legend into its frame
        <div role="group" aria-label={branch.name} className="flex items-center gap-1">
          {override && (
            <Button
              size="sm"
              variant="ghost"
              title="Reset to HQ default"
              disabled={isPending}
              onClick={() => mutate(null)}
            >
              Reset
            </Button>
          )}
          {MODES.map((choice) => (
            <Button
              key={choice.mode}
              size="sm"
              variant={choice.mode !== mode ? 'ghost' : override ? 'outline' : 'secondary'}
              aria-pressed={choice.mode === mode}
              disabled={isPending}
              onClick={() => mutate(choice.mode)}
            >
              {choice.label}
            </Button>
          ))}
        </div>
      )}
    </li>
  )
}
