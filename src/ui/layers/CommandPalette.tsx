import { Command } from 'cmdk'
import { type LucideIcon, Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { Dialog, DialogTitle, DialogWindow } from '@/ui/layers/Dialog'

type CommandPaletteProps = {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Read out, not shown. */
  title: string
  placeholder: string
  /** Shown when there are no rows. */
  empty: string
  /** Given where the rows come from a search elsewhere: they are shown as they come. */
  search?: string
  onSearch?: (search: string) => void
  children: ReactNode
}

function Key({ children }: { children: ReactNode }) {
  return <kbd className="rounded-sm border bg-muted px-1.5 font-sans text-xs">{children}</kbd>
}

export function CommandPalette(props: CommandPaletteProps) {
  const { open, onOpenChange, title, placeholder, empty, search, onSearch, children } = props
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogWindow
        aria-describedby={undefined}
        className="inset-x-3 top-3 mx-auto max-w-xl overflow-hidden rounded-lg bg-popover text-popover-foreground data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in sm:top-[14vh]"
      >
        <DialogTitle className="sr-only">{title}</DialogTitle>
        <Command label={title} shouldFilter={search === undefined} loop>
          <div className="flex items-center gap-3 border-b pr-14 pl-4">
            <Search aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />
            <Command.Input
              placeholder={placeholder}
              value={search}
              onValueChange={onSearch}
              className="h-14 w-full bg-transparent text-base outline-none placeholder:text-muted-foreground"
            />
          </div>
          <Command.List className="max-h-[min(24rem,60dvh)] scroll-py-2 overflow-y-auto overscroll-contain p-2">
            <Command.Empty className="py-10 text-center text-muted-foreground">{empty}</Command.Empty>
            {children}
          </Command.List>
        </Command>
        <p
          aria-hidden="true"
          className="hidden items-center gap-4 border-t px-4 py-2 text-muted-foreground text-xs sm:flex"
        >
          <span>
            <Key>↑</Key> <Key>↓</Key> to move
          </span>
          <span>
            <Key>Enter</Key> to open
          </span>
          <span>
            <Key>Esc</Key> to close
          </span>
        </p>
      </DialogWindow>
    </Dialog>
  )
}

export function CommandGroup({ heading, children }: { heading: string; children: ReactNode }) {
  return (
    <Command.Group
      heading={heading}
      className="not-first:mt-2 **:[[cmdk-group-heading]]:px-2 **:[[cmdk-group-heading]]:py-1 **:[[cmdk-group-heading]]:font-medium **:[[cmdk-group-heading]]:text-muted-foreground **:[[cmdk-group-heading]]:text-xs"
    >
      {children}
    </Command.Group>
  )
}

type CommandItemProps = {
  icon?: LucideIcon
  /** What the typed text is matched against; unlike any other in the palette. */
  match: string
  /** In small print at the right. */
  hint?: string
  onSelect: () => void
  children: ReactNode
}

export function CommandItem({ icon: Icon, match, hint, onSelect, children }: CommandItemProps) {
  return (
    <Command.Item
      value={match}
      onSelect={onSelect}
      className="flex min-h-9 cursor-pointer select-none items-center gap-3 rounded-md px-2 py-1.5 data-[selected=true]:bg-accent data-[selected=true]:text-accent-foreground max-sm:min-h-11"
    >
      {Icon && <Icon aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />}
      <span className="grow truncate">{children}</span>
      {hint && <span className="shrink-0 text-muted-foreground text-xs">{hint}</span>}
    </Command.Item>
  )
}
