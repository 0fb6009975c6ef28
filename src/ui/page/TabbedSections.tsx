import { type ReactNode, useEffect, useRef } from 'react'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'

type TabbedSection = {
  value: string
  label: string
  icon?: ReactNode
  badge?: string | number
  content: ReactNode
}

type TabbedSectionsProps = {
  tabs: readonly TabbedSection[]
  defaultValue?: string
  value?: string
  onValueChange?: (value: string) => void
  className?: string
}

/** Only the open section is mounted: it starts afresh when it is opened again. */
export function TabbedSections({ tabs, defaultValue, value, ...props }: TabbedSectionsProps) {
  const first = defaultValue ?? tabs[0]?.value
  // An address may name a section that only another place has.
  const open = value === undefined || tabs.some((tab) => tab.value === value) ? value : first
  const bar = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the one that is open is found by its mark.
  useEffect(() => {
    const tab = bar.current?.querySelector('[data-state=active]')
    if (!bar.current || !tab || bar.current.scrollWidth <= bar.current.clientWidth) return
    const [seen, opened] = [bar.current, tab].map((element) => element.getBoundingClientRect())
    bar.current.scrollLeft += (opened!.left + opened!.right - seen!.left - seen!.right) / 2
  }, [open])
  return (
    <Tabs defaultValue={first} value={open} {...props}>
      {/* On a phone the later ones lie beside it: what they lead to would begin half a screen below. */}
      <TabsList ref={bar} className="max-sm:flex-nowrap max-sm:overflow-x-auto">
        {tabs.map(({ value, label, icon, badge }) => (
          <TabsTrigger key={value} value={value}>
            {icon}
            {/* The blank keeps label and badge apart when they are read out. */}
            {`${label} `}
            {badge !== undefined && (
              <span className="min-w-5 rounded-full bg-primary/10 px-1.5 py-0.5 text-center font-bold text-primary text-xs leading-4 tabular-nums">
                {badge}
              </span>
            )}
          </TabsTrigger>
        ))}
      </TabsList>
      {tabs.map(({ value, content }) => (
        <TabsContent key={value} value={value}>
          {content}
        </TabsContent>
      ))}
    </Tabs>
  )
}
