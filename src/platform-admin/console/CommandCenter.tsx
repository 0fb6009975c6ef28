import { useQuery } from '@tanstack/react-query'
import { Building2, Monitor, Store, Users } from 'lucide-react'
import { useTabOpener } from '@/backoffice/navigation/useNavigation'
import { CountCard } from '@/ui/CountCard'
import { PageHeader } from '@/ui/PageHeader'
import { loadPlatformCounts } from './platformCounts'

const FIGURES = [
  {
    label: 'Clients',
    sub: 'Active licenses',
    icon: Building2,
    color: 'primary',
    count: 'customers',
    tab: 'customers',
  },
  {
    label: 'Stores',
    sub: 'All locations',
    icon: Store,
    color: 'success',
    count: 'branches',
    tab: 'branches',
  },
  { label: 'Users', sub: 'Platform-wide', icon: Users, color: 'info', count: 'users', tab: 'users' },
  // Set up and not blocked; whether they have a line just now is another matter.
  {
    label: 'Terminals',
    sub: 'In service',
    icon: Monitor,
    color: 'warning',
    count: 'activeTerminals',
    tab: 'terminals',
  },
] as const

/** What an operator sees first. */
export function CommandCenter() {
  const opener = useTabOpener()
  const { data: counts, isError } = useQuery({ queryKey: ['platform-counts'], queryFn: loadPlatformCounts })
  return (
    <>
      <PageHeader title="Command Center" subtitle="Platform-wide health, performance and operations" />
      <div className="grid grid-cols-2 gap-3 xl:grid-cols-4">
        {FIGURES.map(({ count, tab, ...card }) => (
          <CountCard key={tab} {...card} count={counts?.[count]} failed={isError} onClick={opener(tab)} />
        ))}
      </div>
    </>
  )
}
