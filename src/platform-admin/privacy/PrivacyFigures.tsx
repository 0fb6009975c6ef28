import { useQuery } from '@tanstack/react-query'
import { useLocation } from 'react-router'
import { count, day } from '@/shared/officeText'
import { CountCard } from '@/ui/figures/CountCard'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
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
    <StatRow>
      {tenantId ? (
        <StatCard
          label="Privacy Policy"
          value={data ? (isPublished ? 'Published' : 'Draft') : '—'}
          sub={data ? noteOf(data.config) : isError && 'Could not be loaded'}
          to={listAt('policies')}
        />
      ) : (
        <CountCard
          label="Privacy Policies"
          failed={isError}
          count={data?.companies.published}
          sub={data && `Published, of ${count(data.companies.all)} companies`}
        />
      )}
      <CountCard
        label="Open DSARs"
        failed={isError}
        count={data?.requests.open}
        sub={data?.requests.next_due ? `Next due ${day(data.requests.next_due)}` : 'None is due'}
        to={listAt('requests')}
      />
      <CountCard
        label="Consent Records"
        failed={isError}
        count={data?.consents}
        sub="Cookies, of all companies"
      />
      <CountCard
        label="Open Breaches"
        failed={isError}
        count={data?.breaches.open}
        sub={data && `Regulator not notified: ${count(data.breaches.to_report)}`}
        to={listAt('breaches')}
      />
    </StatRow>
  )
}
