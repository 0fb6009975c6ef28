import { Ellipsis } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { Menu, MenuContent, MenuTrigger } from '@/ui/Menu'
import { type MenuActions, MenuItems } from '@/ui/menuActions'

type RowMenuProps = {
  actions: MenuActions
  /** What the row is about, for who doesn't see where the button stands. */
  name: string
  /** Tab reaches the menu of the row that has the focus, not those of all others. */
  reachable: boolean
}

function Dots(props: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="focus-ring touch-area grid size-7 place-items-center rounded-sm text-muted-foreground/70 hover:bg-foreground/7 hover:text-foreground data-[state=open]:bg-foreground/7"
      {...props}
    >
      <Ellipsis aria-hidden="true" className="size-4" />
    </button>
  )
}

/** The menu itself is made when it is first opened: a list that is scrolled draws dozens of these at once. */
export function RowMenu({ actions, name, reachable }: RowMenuProps) {
  const [used, setUsed] = useState(false)
  const given = actions.filter((action) => !!action)
  if (given.length === 0) return null
  const button = { 'aria-label': `More for ${name}`, tabIndex: reachable ? 0 : -1 }
  if (!used) return <Dots {...button} aria-haspopup="menu" onClick={() => setUsed(true)} />
  return (
    <Menu defaultOpen>
      <MenuTrigger asChild>
        <Dots {...button} />
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItems actions={given} />
      </MenuContent>
    </Menu>
  )
}
