import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { RowMenu } from '@/ui/dataTable/RowMenu'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import type { MenuAction } from '@/ui/layers/menuActions'
import { Card } from '@/ui/page/Card'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import type { ListedDepartment } from './departments'

type ActionsOf = (department: ListedDepartment) => readonly MenuAction[]

/** A major department with its minors. `actionsOf` is empty for whoever may only look. */
export function DepartmentCard({ major, actionsOf }: { major: ListedDepartment; actionsOf: ActionsOf }) {
  const actions = actionsOf(major)
  return (
    <Card
      className={cn(
        'grid gap-x-4 p-4 sm:gap-x-6',
        actions.length > 0 ? 'grid-cols-[minmax(0,1fr)_auto_auto]' : 'grid-cols-[minmax(0,1fr)_auto]',
        !major.is_active && 'bg-background text-muted-foreground shadow-none',
      )}
    >
      <Line department={major} kind="Major" actions={actions}>
        {major.description || 'Top-level POS department'}
      </Line>
      {major.minors.length === 0 && (
        <p className="col-span-full border-hairline border-t pt-3 text-muted-foreground">
          No minor departments under this major yet.
        </p>
      )}
      {major.minors.map((minor) => (
        <Line key={minor.id} department={minor} kind="Minor" actions={actionsOf(minor)}>
          {minor.description}
        </Line>
      ))}
    </Card>
  )
}

interface LineProps {
  department: ListedDepartment
  kind: 'Major' | 'Minor'
  actions: readonly MenuAction[]
  children: ReactNode
}

function Line({ department, kind, actions, children }: LineProps) {
  const { name, is_active: isActive, productCount } = department
  const Name = kind === 'Major' ? 'h2' : 'h3'
  return (
    <div
      className={cn(
        'col-span-full grid grid-cols-subgrid items-center',
        kind === 'Major' ? 'pb-3 last:pb-0' : 'border-hairline border-t py-2 last:pb-0 sm:pl-4',
        !isActive && 'text-muted-foreground',
      )}
    >
      <div className="min-w-0">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <Name className={cn('wrap-anywhere', kind === 'Major' ? 'font-semibold' : 'font-medium')}>
            {name}
          </Name>
          <Badge variant="outline">{kind}</Badge>
          {!isActive && <State>Inactive</State>}
        </div>
        {children && <p className="wrap-anywhere text-muted-foreground text-xs">{children}</p>}
      </div>
      <Badge variant="secondary" className="justify-self-end tabular-nums">
        {productCount} products
      </Badge>
      {actions.length > 0 && <Actions of={name} actions={actions} />}
    </div>
  )
}

function Actions({ of: name, actions }: { of: string; actions: readonly MenuAction[] }) {
  const isPhone = useMediaQuery(PHONE)
  if (isPhone) return <RowMenu name={name} actions={actions} reachable />
  return (
    <div className="flex justify-end gap-1">
      {actions.map(({ label, onSelect, destructive, disabled }) => (
        <Button
          key={label}
          variant="ghost"
          size="sm"
          instantTouch={false}
          aria-label={`${label}: ${name}`}
          className={cn(destructive && 'text-muted-foreground hover:text-destructive')}
          disabled={disabled}
          onClick={() => onSelect()}
        >
          {label}
        </Button>
      ))}
    </div>
  )
}
