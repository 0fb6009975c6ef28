import type { ReactNode } from 'react'
import { MenuTabs } from '@/ui/page/MenuTabs'
import { PageHeader } from '@/ui/page/PageHeader'
import { useSidebar } from '@/ui/page/Sidebar'
import { tabPath } from './officePage'

interface PartsHeaderProps {
  title: string
  subtitle?: ReactNode
  actions?: ReactNode
  /** What holds for all parts. It stands over their tabs. */
  children?: ReactNode
  /** The tab of the page's first part. */
  tab: string
  parts: readonly { value: string; label: string }[]
  /** The open one. */
  value: string | undefined
  onValueChange: (value: string) => void
}

/** Heads a page whose parts stand in the menu. It has tabs for them only where the menu is out of sight. */
export function PartsHeader({ title, subtitle, actions, tab, children, ...props }: PartsHeaderProps) {
  const { parts, value = '', onValueChange } = props
  const { narrow, collapsed } = useSidebar()
  const open = parts.find((part) => part.value === value)
  const hasTabs = narrow || collapsed || !open
  return (
    <>
      <PageHeader
        title={hasTabs ? title : open.label}
        back={hasTabs ? undefined : { to: tabPath(tab), label: title }}
        subtitle={subtitle}
        actions={actions}
      />
      {children}
      {hasTabs && (
        <MenuTabs
          label={title}
          groups={parts.map((part) => ({ label: part.label, tabs: [part] }))}
          value={value}
          onValueChange={onValueChange}
        />
      )}
    </>
  )
}
