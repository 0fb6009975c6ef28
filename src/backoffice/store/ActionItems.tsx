import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { cn } from '@/ui/cn'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { type ActionItem, actionItems, type BranchFigures } from './branchFigures'

export function ActionItems({ figures }: { figures: BranchFigures | undefined }) {
  const canOpen = useCanOpen()
  const items = figures && actionItems(figures)
  return (
    <Section
      title="Action Items"
      action={
        items && items.length > 0 && <span className="text-muted-foreground text-xs">{items.length}</span>
      }
    >
      {!items && <Skeleton className="h-24" />}
      {items?.length === 0 && (
        <p className="border-t pt-3 text-muted-foreground">Nothing urgent — store running smoothly.</p>
      )}
      {items && items.length > 0 && (
        <ul className="divide-y divide-hairline border-t">
          {items.map((item) => (
            <li key={item.title}>
              {canOpen(item.path) ? (
                <Link to={item.path} className="focus-ring -mx-3 block px-3 py-2 hover:bg-muted">
                  <Item item={item}>
                    <span className="shrink-0 text-muted-foreground">{item.action}</span>
                  </Item>
                </Link>
              ) : (
                <div className="py-2">
                  <Item item={item} />
                </div>
              )}
            </li>
          ))}
        </ul>
      )}
    </Section>
  )
}

function Item({ item, children }: { item: ActionItem; children?: ReactNode }) {
  return (
    <>
      <div className="flex items-baseline justify-between gap-3">
        <span className="flex items-baseline gap-2 font-medium">
          <span
            aria-hidden
            className={cn(
              'size-2 shrink-0 rounded-full',
              item.needs === 'now' ? 'bg-destructive' : item.needs ? 'bg-warning' : 'bg-foreground/20',
            )}
          />
          {item.title}
        </span>
        {children}
      </div>
      <p className="text-muted-foreground text-xs">{item.detail}</p>
    </>
  )
}
