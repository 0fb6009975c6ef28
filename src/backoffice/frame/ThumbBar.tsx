import { House, Menu, Search } from 'lucide-react'
import { Link } from 'react-router'
import { useEntryOfPage } from '@/frame/navigation/currentPage'
import { openModulePalette } from '@/frame/navigation/modulePaletteState'
import { tabPath } from '@/frame/tabs/officePage'
import { cn } from '@/ui/cn'
import { useSidebar } from '@/ui/page/Sidebar'

const OVERVIEW = tabPath('overview')

const ITEM = cn(
  'focus-ring pressable flex flex-col items-center justify-center gap-0.5 rounded-md text-muted-foreground text-xs',
  '[&_svg]:size-5 [&_svg]:stroke-[1.75]',
)

/** On a phone, the way around stands where the thumb of the holding hand reaches it. */
export function ThumbBar() {
  const { toggle } = useSidebar()
  const isHome = useEntryOfPage()([{ path: OVERVIEW }]) !== undefined
  return (
    <nav
      aria-label="Shortcuts"
      data-thumb-bar
      // The assistant stands at its right end.
      className="fixed inset-x-0 bottom-0 z-30 grid h-(--foot) grid-cols-3 border-t bg-card p-1 pr-16 sm:hidden"
    >
      <button type="button" className={ITEM} onClick={toggle}>
        <Menu aria-hidden />
        Menu
      </button>
      <Link
        to={OVERVIEW}
        aria-current={isHome ? 'page' : undefined}
        className={cn(ITEM, isHome && 'text-foreground')}
      >
        <House aria-hidden />
        Home
      </Link>
      <button type="button" className={ITEM} onClick={() => openModulePalette().open()}>
        <Search aria-hidden />
        Search
      </button>
    </nav>
  )
}
