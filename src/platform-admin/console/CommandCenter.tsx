import { useQuery } from '@tanstack/react-query'
import { Overview } from '@/backoffice/frame/Overview'
import { useTabLink } from '@/backoffice/navigation/useNavigation'
import { CountFigure } from '@/ui/CountFigure'
import { FigureRow } from '@/ui/Figure'
import { PageHeader } from '@/ui/PageHeader'
import { GlobalAnalytics } from '../insights/GlobalAnalytics'
import { loadPlatformCounts } from './platformCounts'

const MINUTE_MS = 60_000

const FIGURES = [
  { label: 'Clients', note: 'Active licenses', count: 'clients', tab: 'customers' },
  { label: 'Stores', note: 'All locations', count: 'stores', tab: 'branches' },
  { label: 'Users', note: 'Platform-wide', count: 'people', tab: 'users' },
  // Set up and not blocked; whether they have a line just now is another matter.
  { label: 'Terminals', note: 'In service', count: 'terminals_in_service', tab: 'terminals' },
] as const

/** What an operator sees first. */
export function CommandCenter() {
  const linkTo = useTabLink()
  const { data: counts, isError } = useQuery({
    queryKey: ['platform-counts'],
    queryFn: loadPlatformCounts,
    refetchInterval: MINUTE_MS,
  })
  return (
    <Overview>
      <PageHeader title="Command Center" subtitle="Platform-wide health, performance and operations" />
      <FigureRow>
        {FIGURES.map(({ count, tab, ...figure }) => (
          <CountFigure key={tab} {...figure} count={counts?.[count]} failed={isError} to={linkTo(tab)} />
        ))}
      </FigureRow>
      <GlobalAnalytics />
    </Overview>
  )
}
