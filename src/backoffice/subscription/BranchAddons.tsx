import { useQuery } from '@tanstack/react-query'
import { money } from '@/shared/officeText'
import { LoadError } from '@/ui/LoadError'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { Skeleton } from '@/ui/Skeleton'
import { Switch } from '@/ui/Switch'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/Table'
import { type Activation, readAddonsOnOffer, switchAddon } from './subscription'

interface BranchAddonsProps {
  subscriptionId: string
  branches: readonly { id: string; name: string; code: string | null }[]
  activations: readonly Activation[]
  /** Whoever has ended his subscription orders nothing more. */
  mayChange: boolean
}

export function BranchAddons({ subscriptionId, branches, activations, mayChange }: BranchAddonsProps) {
  const addons = useQuery({ queryKey: ['subscription_addons'], queryFn: readAddonsOnOffer })
  const { mutate, isPending, variables } = useSave(switchAddon, {
    success: (_, { on }) => (on ? 'Add-on activated for branch' : 'Add-on deactivated for branch'),
    refresh: ['tenant_subscription_addons'],
  })
  const isOn = (branchId: string, addonId: string) =>
    isPending && variables.branchId === branchId && variables.addonId === addonId
      ? variables.on
      : activations.some((active) => active.branch_id === branchId && active.addon_id === addonId)

  if (addons.error && !addons.data) {
    return <LoadError what="The add-ons" error={addons.error} onRetry={addons.refetch} />
  }
  if (!addons.data) return <Skeleton className="h-40" />
  return (
    <Section
      title="Manage Add-ons per Branch"
      note="Toggle add-on services for each branch. Each activation is billed per branch per month."
    >
      {branches.length === 0 ? (
        <p className="border-t py-3 text-muted-foreground">No branches found. Add branches first.</p>
      ) : (
        <Table className="border-t">
          <TableHeader>
            <TableRow>
              <TableHead className="pl-0">Branch</TableHead>
              {addons.data.map(({ id, name, monthly_price }) => (
                <TableHead key={id} className="py-1 text-center">
                  {name}
                  <span className="block font-normal">{money(monthly_price)}/mo</span>
                </TableHead>
              ))}
            </TableRow>
          </TableHeader>
          <TableBody>
            {branches.map((branch) => (
              <TableRow key={branch.id}>
                <TableCell className="min-w-36 pl-0">
                  {branch.name} <span className="text-muted-foreground text-xs">{branch.code}</span>
                </TableCell>
                {addons.data.map(({ id, name }) => (
                  <TableCell key={id} className="text-center">
                    <Switch
                      aria-label={`${name} at ${branch.name}`}
                      className="align-middle"
                      checked={isOn(branch.id, id)}
                      disabled={isPending || !mayChange}
                      onCheckedChange={(on) =>
                        mutate({ subscriptionId, addonId: id, branchId: branch.id, on })
                      }
                    />
                  </TableCell>
                ))}
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
    </Section>
  )
}
