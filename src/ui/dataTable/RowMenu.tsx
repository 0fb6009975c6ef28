import { Ellipsis } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { Button } from '@/ui/Button'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { type MenuAction, type MenuActions, MenuItems } from '@/ui/layers/menuActions'

type RowMenuProps = {
  actions: MenuActions
  /** What the row is about, for who doesn't see where the button stands. */
  name: string
  /** Tab reaches the menu of the row that has the focus, not those of all others. */
  reachable: boolean
  /** Whether there is room for some of them beside the menu. */
  inWords?: boolean
}

function Dots(props: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="focus-ring touch-area grid size-7 shrink-0 place-items-center rounded-sm text-muted-foreground/70 hover:bg-foreground/7 hover:text-foreground data-[state=open]:bg-foreground/7"
      {...props}
    />
  )
}

/** What can be done with a row: what people come for in words, the rest behind "...". */
export function RowMenu({ actions, name, reachable, inWords }: RowMenuProps) {
  const given = actions.filter((action) => !!action)
  const isButton = ({ inRow }: MenuAction) => Boolean(inWords && inRow)
  const folded = given.filter((action) => !isButton(action))
  return (
    <>
      {given.filter(isButton).map(({ label, hint, disabled, destructive, onSelect }) => (
        <Button
          key={label}
          variant="outline"
          aria-label={`${label}: ${name}`}
          title={hint}
          tabIndex={reachable ? 0 : -1}
          disabled={disabled}
          instantTouch={false}
          className={`h-7 px-2.5 text-xs pointer-coarse:h-9 ${destructive ? 'hover:text-destructive' : ''}`}
          onClick={() => void onSelect()}
        >
          {label}
        </Button>
      ))}
      {folded.length > 0 && <Folded actions={folded} name={name} reachable={reachable} />}
    </>
  )
}

type FoldedProps = { actions: readonly MenuAction[] } & Pick<RowMenuProps, 'name' | 'reachable'>

/** The menu itself is made when it is first opened: a list that is scrolled draws dozens of these at once. */
function Folded({ actions, name, reachable }: FoldedProps) {
  const [used, setUsed] = useState(false)
  const button = {
    'aria-label': `More for ${name}`,
    tabIndex: reachable ? 0 : -1,
    children: <Ellipsis aria-hidden="true" className="size-4" />,
  }
  if (!used) return <Dots {...button} aria-haspopup="menu" onClick={() => setUsed(true)} />
  return (
    <Menu defaultOpen>
      <MenuTrigger asChild>
        <Dots {...button} />
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItems actions={actions} />
      </MenuContent>
    </Menu>
  )
}
