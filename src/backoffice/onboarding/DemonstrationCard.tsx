import { useQuery } from '@tanstack/react-query'
import { Loader2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useNavigate } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { DemoBusinessType } from '@/shared/businessTypes'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Alert, type AlertProps } from '@/ui/page/Alert'
import { Card } from '@/ui/page/Card'
import { BusinessTypeField } from '../demo/BusinessTypeField'
import { useCreateDemonstration, useDemonstration, useDemoSwitch } from '../demo/useDemonstration'

/** For who would like to see a company at work before he fills his own. */
export function DemonstrationCard() {
  const { exists, mayChange } = useDemonstration()
  if (exists === undefined || (!exists && !mayChange)) return null
  return (
    <>
      <LastAttempt />
      {exists ? <Ready /> : <NotYet />}
    </>
  )
}

interface DemoCardProps {
  title: string
  text: string
  children: ReactNode
}

const DemoCard = ({ title, text, children }: DemoCardProps) => (
  <Card className="grid gap-3 p-4">
    <div>
      <h2 className="font-semibold text-base">{title}</h2>
      <p className="text-muted-foreground text-sm">{text}</p>
    </div>
    {children}
  </Card>
)

function Ready() {
  const { isDemoMode } = usePortalContext()
  const switchTo = useDemoSwitch()
  const navigate = useNavigate()

  async function open() {
    if (!isDemoMode) await switchTo(true)
    navigate('/dashboard')
  }

  return (
    <DemoCard
      title="Demo System Ready!"
      text="Your demo system is loaded with products, food photos, sales history, and full operations data. Switch to it anytime from your dashboard."
    >
      <Button variant="outline" className="justify-self-start" onClick={open}>
        Go to Dashboard & Switch to Demo
      </Button>
    </DemoCard>
  )
}

function NotYet() {
  const navigate = useNavigate()
  const [type, setType] = useState<DemoBusinessType>('restaurant')
  const { create, isCreating, progress } = useCreateDemonstration(() => navigate('/dashboard'))
  return (
    <DemoCard
      title="Want to see Tillora in action first?"
      text="Select your business type and we'll create a fully loaded demo — complete with menu items, food photos, 30 days of sales, stock, finance records, and more."
    >
      <div className="flex flex-wrap items-end gap-2">
        <BusinessTypeField className="min-w-52" value={type} onChange={setType} disabled={isCreating} />
        <Button variant="outline" disabled={isCreating} onClick={() => create(type)}>
          {isCreating && <Loader2 className="animate-spin" />}
          <span aria-live="polite">{progress ?? 'Create My Demo'}</span>
        </Button>
      </div>
    </DemoCard>
  )
}

/** What became of it, for who has left the page meanwhile or finds no demonstration where one was expected. */
const OUTCOMES: Record<string, { title: string; variant?: AlertProps['variant'] }> = {
  success: { title: 'Demo creation succeeded', variant: 'success' },
  success_with_warnings: { title: 'Demo created with warnings', variant: 'success' },
  failed: { title: 'Demo creation failed', variant: 'destructive' },
  skipped_locked: { title: 'Another demo run is already in progress', variant: 'warning' },
  started: { title: 'Demo creation started' },
}

async function readLastAttempt(tenantId: string) {
  const { data } = await backendClient
    .from('demo_seed_audit')
    .select('status, phase, error_message, created_at, duration_ms')
    .eq('tenant_id', tenantId)
    .order('created_at', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data
}

function LastAttempt() {
  const { homeId } = useDemonstration()
  const { data: attempt } = useQuery({
    queryKey: ['demo_seed_audit', homeId],
    queryFn: () => readLastAttempt(homeId!),
    enabled: homeId !== undefined,
    staleTime: 0,
  })
  const outcome = attempt && OUTCOMES[attempt.status]
  if (!outcome) return null
  const { status, phase, error_message, created_at, duration_ms } = attempt
  return (
    <Alert variant={outcome.variant} title={outcome.title}>
      <p className="text-muted-foreground text-xs tabular-nums">
        {dateTime(created_at)}
        {duration_ms !== null && ` · ${(duration_ms / 1000).toFixed(1)}s`}
        {status === 'failed' && phase && ` · Failed during phase: ${phase}`}
      </p>
      {error_message && <p className="wrap-anywhere font-mono text-xs">{error_message}</p>}
    </Alert>
  )
}
