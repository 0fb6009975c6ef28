/*
 * Shows whether seeding is on and switches it with a click. The state is read by a query, and a
 * save names the settings and admin actions as what to refresh. Switching on needs a confirmation,
 * switching off does not.
 */
import { useQuery } from '@tanstack/react-query'
import { Sprout } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { allowSeeding, robotSeeding } from './seeding'

const askBefore = () =>
  confirm({
    title: 'Enable ROBOT- test seeding?',
    consequence:
      'This allows the robot suite to create test products/suppliers in this environment. Only do this in non-production tenants.',
    action: 'Enable',
  })

/** Whether the robot may trade in a company of its own. Without it, it only reads. */
export function SeedingSwitch() {
  const { data: isOn, isError, refetch } = useQuery(robotSeeding)
  const saving = useSave(allowSeeding, {
    // The second argument is the value that was sent, that is, the new state.
    success: (_, on) => (on ? 'ROBOT- seeding enabled' : 'ROBOT- seeding disabled (production-safe)'),
    failure: 'Failed',
    refresh: ['platform_settings', 'admin_actions'],
  })
  // With the state unknown there is nothing to turn round, so the button only reads it again.
  if (isError) {
    return (
      <Button size="sm" variant="outline" title="Read again" onClick={() => refetch()}>
        Seeding: unknown
      </Button>
    )
  }
  return (
    <Button
      size="sm"
      variant="outline"
      className={cn(isOn ? 'border-warning bg-warning/15 text-warning' : 'border-success/50 text-success')}
      title={
        isOn
          ? 'ROBOT- seeding is currently ENABLED. Click to disable (production-safe).'
          : 'ROBOT- seeding is BLOCKED. Click to allow the robot suite to create test products.'
      }
      disabled={isOn === undefined || saving.isPending}
      onClick={async () => {
        // If it is on, the question is skipped and false is sent. If it is off, true is sent only
        // after a yes. An undefined state can't get here, as the button is disabled until it is
        // known.
        if (isOn || (await askBefore())) saving.mutate(!isOn)
      }}
    >
      <Sprout />
      {isOn === undefined ? 'Seeding…' : isOn ? 'Seeding: ON' : 'Seeding: OFF'}
    </Button>
  )
}
