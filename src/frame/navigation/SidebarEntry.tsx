import { useState } from 'react'
import { SidebarGroup, SidebarLink } from '@/ui/page/SidebarMenu'
import { PinStar } from './PinStar'
import type { SidebarItem } from './sidebarEntries'
import type { usePinnedModules } from './usePinnedModules'

interface SidebarEntryProps {
  entry: SidebarItem
  /** The one whose page is open. */
  current: SidebarItem | undefined
  pinned: ReturnType<typeof usePinnedModules>
}

export function SidebarEntry({ entry, current, pinned }: SidebarEntryProps) {
  const { title, icon, badge, badgeVariant, children } = entry
  if (children) {
    return (
      <Group entry={entry} current={current !== undefined && children.includes(current)}>
        {children.map((item) => (
          <SidebarEntry key={item.path} entry={item} current={current} pinned={pinned} />
        ))}
      </Group>
    )
  }
  const togglePin = () => pinned.togglePin({ title, path: entry.path })
  return (
    <SidebarLink
      icon={icon}
      label={title}
      to={entry.path}
      badge={badge}
      badgeVariant={badgeVariant}
      current={entry === current}
      action={<PinStar title={title} pressed={pinned.isPinned(entry.path)} onToggle={togglePin} />}
    />
  )
}

interface GroupProps {
  entry: SidebarItem
  current: boolean
  children: React.ReactNode
}

/** Follows the user in and out; in between, it stays as they left it. */
function Group({ entry, current, children }: GroupProps) {
  const [open, setOpen] = useState(current)
  const [wasCurrent, setWasCurrent] = useState(current)
  if (current !== wasCurrent) {
    setWasCurrent(current)
    setOpen(current)
  }
  return (
    <SidebarGroup
      icon={entry.icon}
      label={entry.title}
      badge={entry.badge}
      badgeVariant={entry.badgeVariant}
      current={current}
      open={open}
      onOpenChange={setOpen}
      data-tour={entry.title === 'Admin' ? 'demo-admin' : undefined}
    >
      {children}
    </SidebarGroup>
  )
}
