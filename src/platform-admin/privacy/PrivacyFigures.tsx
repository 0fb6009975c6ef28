import { useQuery } from '@tanstack/react-query'
import { useLocation } from 'react-router'
import { count, day } from '@/shared/officeText'
import { CountFigure } from '@/ui/CountFigure'
import { Figure, FigureRow } from '@/ui/Figure'
import { type PrivacyFigures as Figures, privacyFigures } from './privacy'

function noteOf(config: Figures['config']) {
  if (!config?.has_text) return 'No text yet'
  return config.is_published ? 'Anybody can read it' : 'Not published yet'
}

export function PrivacyFigures({ tenantId }: { tenantId?: string }) {
  const { data, isError } = useQuery(privacyFigures(tenantId))
  const isPublished = data?.config?.is_published
  const { pathname, search } = useLocation()
  const listAt = (section: string) => {
    const address = new URLSearchParams(search)
    address.set('section', section)
    return `${pathname}?${address}`
  }
  return (
    <FigureRow>
      {tenantId ? (
        <Figure
          label="Privacy Policy"
          value={data ? (isPublished ? 'Published' : 'Draft') : '—'}
          note={data ? noteOf(data.config) : isError && 'Could not be loaded'}
          to={listAt('policies')}
        />
      ) : (
        <CountFigure
          label="Privacy Policies"
          failed={isError}
          count={data?.companies.published}
          note={data && `Published, of ${count(data.companies.all)} companies`}
        />
      )}
      <CountFigure
        label="Open DSARs"
        failed={isError}
        count={data?.requests.open}
        note={data?.requests.next_due ? `Next due ${day(data.requests.next_due)}` : 'None is due'}
        to={listAt('requests')}
      />
      <CountFigure
        label="Consent Records"
        failed={isError}
        count={data?.consents}
        note="Cookies, of all companies"
      />
      <CountFigure
        label="Open Breaches"
        failed={isError}
        count={data?.breaches.open}
        note={data && `Regulator not notified: ${count(data.breaches.to_report)}`}
        to={listAt('breaches')}
      />
    </FigureRow>
  )
}
