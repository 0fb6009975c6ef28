import { useQuery } from '@tanstack/react-query'
import { Mail } from 'lucide-react'
import { counted } from '@/shared/counted'
import { count, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { notify } from '@/ui/layers/toast'
import { Card, CardAction, CardContent, CardDescription, CardHeader, CardTitle } from '@/ui/page/Card'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { type DemoTenantInsight, demoInsights } from './demoInsights'

/** Which companies have tried out enough of the system to go live with it. */
export default function DemoInsightList() {
  const { data: tenants = [], isLoading, error, refetch } = useQuery(demoInsights)
  if (isLoading) return <p className="text-muted-foreground">Loading demo insights...</p>
  if (error && tenants.length === 0)
    return <LoadError what="The demo activity" error={error} onRetry={refetch} />
  if (tenants.length === 0) {
    return (
      <EmptyState
        title="No demo activity yet"
        description="When clients use their demo systems, their activity will appear here to help identify upsell opportunities."
      />
    )
  }
  const actions = tenants.reduce((sum, { totalActions }) => sum + totalActions, 0)
  const ready = tenants.filter(({ readyToConvert }) => readyToConvert).length
  return (
    <div className="grid gap-4">
      <StatRow>
        <StatCard label="Active Demo Tenants" value={count(tenants.length)} sub="Among the latest activity" />
        <StatCard label="Total Demo Actions" value={count(actions)} sub="The latest 1 000 at most" />
        <StatCard
          label="Ready to Convert"
          value={<span className="text-success">{count(ready)}</span>}
          sub="20 actions in 3 modules, or more"
        />
      </StatRow>
      <ul className="grid gap-4 lg:grid-cols-2">
        {tenants.map((tenant) => (
          <li key={tenant.tenantId} className="grid">
            <TenantCard tenant={tenant} />
          </li>
        ))}
      </ul>
    </div>
  )
}

function TenantCard({ tenant }: { tenant: DemoTenantInsight }) {
  const {
    tenantName,
    contactEmail,
    totalActions,
    uniqueModules,
    mostUsedModule,
    lastActive,
    readyToConvert,
  } = tenant
  return (
    <Card className={readyToConvert ? 'border-success' : undefined}>
      <CardHeader>
        <CardTitle>{tenantName}</CardTitle>
        {contactEmail && <CardDescription>{contactEmail}</CardDescription>}
        {readyToConvert && (
          <CardAction>
            <Badge variant="success">Ready to Convert</Badge>
          </CardAction>
        )}
      </CardHeader>
      <CardContent className="grid gap-3">
        <p className="flex gap-4">
          <span>{counted(totalActions, 'action')}</span>
          <span>{counted(uniqueModules.length, 'module')} explored</span>
        </p>
        <ul className="flex flex-wrap gap-1.5">
          {uniqueModules.map((module) => (
            <li key={module}>
              <Badge variant="secondary">{module}</Badge>
            </li>
          ))}
        </ul>
        <p className="text-muted-foreground text-sm">
          Most used: {mostUsedModule}
          <br />
          Last active: {day(lastActive)}
        </p>
        {readyToConvert && contactEmail && (
          <Button size="sm" className="justify-self-start" onClick={() => reachOut(contactEmail)}>
            <Mail />
            Reach Out
          </Button>
        )}
      </CardContent>
    </Card>
  )
}

const SUBJECT = 'Ready to go live with Tillora?'
const BODY =
  "Hi, we noticed you've been exploring the demo extensively. Would you like help setting up your live system?"

function reachOut(address: string): void {
  window.location.href = `mailto:${encodeURIComponent(address)}?subject=${encodeURIComponent(SUBJECT)}&body=${encodeURIComponent(BODY)}`
  notify.success('Email client opened')
}
