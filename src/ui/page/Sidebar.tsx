import { PanelLeft } from 'lucide-react'
import { type ComponentProps, createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Dialog, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { useMediaQuery } from '@/ui/useMediaQuery'

/** Below this width there is no room beside the page: the sidebar slides over it. */
const NARROW = '(max-width: 1023px)'

type SidebarState = {
  /** Only icons are shown. */
  collapsed: boolean
  drawerOpen: boolean
  setDrawerOpen: (open: boolean) => void
  narrow: boolean
  toggle: () => void
}

const SidebarContext = createContext<SidebarState | null>(null)

export function useSidebar(): SidebarState {
  const state = useContext(SidebarContext)
  if (!state) throw new Error('useSidebar must be used within a SidebarFrame')
  return state
}

/** Holds the sidebar and, beside it, the page. */
export function SidebarFrame({ className, ...props }: ComponentProps<'div'>) {
  const narrow = useMediaQuery(NARROW)
  const [expanded, setExpanded] = useState(true)
  const [drawerOpen, setDrawerOpen] = useState(false)

  function toggle() {
    if (narrow) setDrawerOpen((open) => !open)
    else setExpanded((open) => !open)
  }

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const typing = event.target instanceof HTMLElement && event.target.isContentEditable
      // In this order: a form that the browser fills in sends a keydown without a key.
      if (!(event.ctrlKey || event.metaKey) || event.shiftKey || typing || event.key.toLowerCase() !== 'b')
        return
      event.preventDefault()
      toggle()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  })

  const state = { collapsed: !narrow && !expanded, drawerOpen, setDrawerOpen, narrow, toggle }
  return (
    <SidebarContext value={state}>
      <div className={cn('flex min-h-dvh', className)} {...props} />
    </SidebarContext>
  )
}

export function SidebarTrigger(props: ComponentProps<typeof Button>) {
  const { collapsed, narrow, drawerOpen, toggle } = useSidebar()
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label="Sidebar"
      aria-expanded={narrow ? drawerOpen : !collapsed}
      onClick={toggle}
      {...props}
    >
      <PanelLeft />
    </Button>
  )
}

type SidebarProps = {
  /** Names the navigation to a screen reader. */
  label: string
  header?: ReactNode
  footer?: ReactNode
  children: ReactNode
}

export function Sidebar({ label, header, footer, children }: SidebarProps) {
  const { collapsed, narrow, drawerOpen, setDrawerOpen } = useSidebar()
  const content = (
    <>
      {header && <div className="shrink-0 p-2">{header}</div>}
      <nav
        aria-label={label}
        className="grow space-y-4 overflow-y-auto overscroll-contain p-2 [scrollbar-width:thin]"
      >
        {children}
      </nav>
      {footer && <div className="shrink-0 border-t p-2">{footer}</div>}
    </>
  )
  if (!narrow) {
    return (
      <aside
        className={cn(
          'sticky top-0 flex h-dvh shrink-0 flex-col border-r bg-sidebar',
          collapsed ? 'w-14' : 'w-56',
        )}
      >
        {content}
      </aside>
    )
  }
  return (
    <Dialog open={drawerOpen} onOpenChange={setDrawerOpen}>
      <SheetContent
        side="left"
        aria-describedby={undefined}
        className="w-72 max-w-[85vw] bg-sidebar"
        // The drawer as a whole takes the focus: a ring around its first link would look like a choice made.
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          ;(event.currentTarget as HTMLElement).focus()
        }}
      >
        <DialogTitle className="sr-only">{label}</DialogTitle>
        {content}
      </SheetContent>
    </Dialog>
  )
}
