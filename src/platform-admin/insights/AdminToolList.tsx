import { Link } from 'react-router'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { Section } from '@/ui/page/Section'
import { ADMIN_TOOLS } from './adminTools'

/** Leads to the tools that there are. */
export function AdminToolList() {
  const canOpen = useCanOpen()
  const groups = ADMIN_TOOLS.map(({ group, tools }) => ({
    group,
    tools: tools.filter(({ path }) => canOpen(path)),
  })).filter(({ tools }) => tools.length > 0)
  return (
    <div className="grid gap-4 sm:grid-cols-2 xl:grid-cols-4">
      {groups.map(({ group, tools }) => (
        <Section key={group} title={group}>
          <ul className="divide-y border-y">
            {tools.map(({ title, description, path }) => (
              <li key={path}>
                <Link to={path} className="focus-ring block rounded-sm py-2 hover:bg-muted">
                  <span className="font-medium">{title}</span>
                  <span className="block text-muted-foreground text-xs">{description}</span>
                </Link>
              </li>
            ))}
          </ul>
        </Section>
      ))}
    </div>
  )
}
