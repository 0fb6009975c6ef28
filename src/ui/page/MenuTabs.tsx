import { ChevronDown } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import { Menu, MenuContent, MenuRadioGroup, MenuRadioItem, MenuTrigger } from '@/ui/layers/Menu'

export interface MenuTab {
  value: string
  label: string
}

export interface MenuTabGroup {
  label: string
  /** One of them is a tab by itself, several open as a menu. */
  tabs: readonly MenuTab[]
}

type MenuTabsProps = {
  /** Names the tabs to a screen reader. */
  label: string
  groups: readonly MenuTabGroup[]
  /** Empty where none of them is open. */
  value: string
  onValueChange: (value: string) => void
}

const TAB = cn(
  'focus-ring pressable inline-flex h-[calc(var(--control)-0.5rem)] shrink-0 items-center gap-1 whitespace-nowrap rounded-md px-3',
  'font-medium text-control text-muted-foreground hover:text-foreground data-[state=open]:text-foreground',
  'aria-[current=page]:bg-card aria-[current=page]:text-card-foreground aria-[current=page]:shadow-card',
  'dark:aria-[current=page]:bg-secondary dark:aria-[current=page]:text-secondary-foreground [&_svg]:size-3.5 [&_svg]:opacity-60',
)

/** The parts of a page that has more of them than fit on one line. A group with an open part bears that one's name. */
export function MenuTabs({ label, groups, value, onValueChange }: MenuTabsProps) {
  // On a narrow screen the later ones lie beside it.
  const bar = useRef<HTMLElement>(null)
  useEffect(() => {
    if (value)
      bar.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [value])
  return (
    <nav
      ref={bar}
      aria-label={label}
      className="flex max-w-full shrink-0 flex-wrap gap-1 self-start rounded-lg bg-muted p-1 max-lg:flex-nowrap max-lg:overflow-x-auto print:hidden"
    >
      {groups.map(({ label, tabs }) => {
        const open = tabs.find((tab) => tab.value === value)
        const [only, another] = tabs
        if (only && !another) {
          return (
            <Tab key={label} isOpen={only === open} onClick={() => onValueChange(only.value)}>
              {label}
            </Tab>
          )
        }
        return (
          <Menu key={label}>
            <MenuTrigger asChild>
              <Tab isOpen={open !== undefined} aria-label={open && `${label}: ${open.label}`}>
                {open?.label ?? label}
                <ChevronDown aria-hidden />
              </Tab>
            </MenuTrigger>
            <MenuContent align="start">
              <MenuRadioGroup value={value} onValueChange={onValueChange}>
                {tabs.map((tab) => (
                  <MenuRadioItem key={tab.value} value={tab.value}>
                    {tab.label}
                  </MenuRadioItem>
                ))}
              </MenuRadioGroup>
            </MenuContent>
          </Menu>
        )
      })}
    </nav>
  )
}

type TabProps = React.ComponentProps<'button'> & { isOpen: boolean; children: ReactNode }

const Tab = ({ isOpen, ...props }: TabProps) => (
  <button type="button" aria-current={isOpen ? 'page' : undefined} className={TAB} {...props} />
)
