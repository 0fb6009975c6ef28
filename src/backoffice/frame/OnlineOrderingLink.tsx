import { useQuery } from '@tanstack/react-query'
import { ArrowRightLeft } from 'lucide-react'
import { Link } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { buttonVariants } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/layers/Tooltip'

const INTEGRATION = tabPath('integration')

async function isOrderingConnected(): Promise<boolean> {
  const { data, error } = await backendClient
    .from('integration_connections')
    .select('id')
    .eq('partner_system', 'tqonline')
    .eq('is_active', true)
    .limit(1)
  return !error && data.length > 0
}

/** Whether online orders arrive, and the way to the page that mends it. */
export function OnlineOrderingLink() {
  const canOpen = useCanOpen()(INTEGRATION)
  const { data: connected } = useQuery({
    queryKey: ['integration_connections', 'is-connected'],
    queryFn: isOrderingConnected,
    enabled: canOpen,
    staleTime: Number.POSITIVE_INFINITY,
  })
  if (!canOpen || connected === undefined) return null
  const state = `TQ Online: ${connected ? 'Connected' : 'Not Connected'}`
  return (
    <Tooltip content={state}>
      <Link
        to={INTEGRATION}
        aria-label={state}
        className={buttonVariants({ variant: 'ghost', size: 'icon', className: 'relative' })}
      >
        <ArrowRightLeft />
        <span
          aria-hidden
          className={cn(
            'absolute top-2 right-2 size-2 rounded-full',
            connected ? 'bg-success' : 'bg-muted-foreground',
          )}
        />
      </Link>
    </Tooltip>
  )
}
