import { ChevronRight, Trash2 } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { RowMenu } from '@/ui/dataTable/RowMenu'
import { Badge } from '@/ui/figures/Badge'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { ModifierItems, type ModifierItemsProps } from './ModifierItems'
import { OrderArrows } from './OrderArrows'
import type { Direction } from './order'

interface ModifierGroupRowProps extends ModifierItemsProps {
  place: number
  isLast: boolean
  isExpanded: boolean
  onExpand: () => void
  onMove: (direction: Direction) => void
  onAssign: () => void
  onDelete: () => void
  isDeleting: boolean
}

export function ModifierGroupRow(props: ModifierGroupRowProps) {
  const { group, place, isLast, isExpanded, onExpand, canEdit, onMove, onAssign, onDelete, isDeleting } =
    props
  const { id, name, is_required, min_select, max_select } = group
  const isPhone = useMediaQuery(PHONE)
  return (
    <li>
      <div className="flex items-center gap-2 py-1">
        <OrderArrows name={name} place={place} isLast={isLast} disabled={!canEdit} onMove={onMove} />
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-controls={isExpanded ? id : undefined}
          className="group focus-ring flex min-h-control min-w-0 grow flex-wrap items-center gap-x-3 gap-y-0.5 rounded-sm text-left"
          onClick={onExpand}
        >
          <span className="flex min-w-0 items-center gap-2 font-medium">
            <ChevronRight
              aria-hidden
              className={cn('size-4 shrink-0 text-muted-foreground', isExpanded && 'rotate-90')}
            />
            <span className="wrap-anywhere group-hover:underline">{name}</span>
          </span>
          <Badge variant={is_required ? 'outline' : 'secondary'}>
            {is_required ? 'Required' : 'Optional'}
          </Badge>
          <span className="text-muted-foreground text-xs tabular-nums max-sm:hidden">
            Select {min_select ?? 0}–{max_select ?? 0}
          </span>
        </button>
        {isPhone ? (
          <RowMenu
            name={name}
            reachable
            actions={[
              { label: 'Assign', onSelect: onAssign, disabled: !canEdit },
              { label: 'Delete', onSelect: onDelete, destructive: true, disabled: !canEdit || isDeleting },
            ]}
          />
        ) : (
          <>
            <Button
              variant="ghost"
              size="sm"
              aria-label={`Assign: ${name}`}
              disabled={!canEdit}
              onClick={onAssign}
            >
              Assign
            </Button>
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Delete: ${name}`}
              className="text-muted-foreground hover:text-destructive"
              disabled={!canEdit || isDeleting}
              onClick={onDelete}
            >
              <Trash2 />
            </Button>
          </>
        )}
      </div>
      {isExpanded && (
        <div id={id} className="pb-4 sm:pl-8">
          <ModifierItems {...props} />
        </div>
      )}
    </li>
  )
}
