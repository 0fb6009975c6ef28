import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Switch } from '@/ui/fields/Switch'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { type Activation, readAddonsOnOffer, switchAddon } from './subscription'

interface BranchAddonsProps {
  subscriptionId: string
  branches: readonly { id: string; name: string; code: string | null }[]
  activations: readonly Activation[]
  /** Whoever has ended his subscription orders nothing more. */
  mayChange: boolean
}

export function BranchAddons({ subscriptionId, branches, activations, mayChange }: BranchAddonsProps) {
  const isPhone = useMediaQuery(PHONE)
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
  const parts: PartsProps = {
    branches,
    addons: addons.data,
    switchOf: (branch, addon) => (
      <Switch
        aria-label={`${addon.name} at ${branch.name}`}
        checked={isOn(branch.id, addon.id)}
        disabled={isPending || !mayChange}
        onCheckedChange={(on) => mutate({ subscriptionId, addonId: addon.id, branchId: branch.id, on })}
      />
    ),
  }
  return (
    <Section
      title="Manage Add-ons per Branch"
      note="Toggle add-on services for each branch. Each activation is billed per branch per month."
    >
      {branches.length === 0 && (
        <p className="border-t py-3 text-muted-foreground">No branches found. Add branches first.</p>
      )}
      {branches.length > 0 && (isPhone ? <Stacked {...parts} /> : <Grid {...parts} />)}
    </Section>
  )
}

interface PartsProps {
  branches: BranchAddonsProps['branches']
  addons: readonly { id: string; name: string; monthly_price: number }[]
  switchOf: (branch: { id: string; name: string }, addon: { id: string; name: string }) => ReactNode
}

function Grid({ branches, addons, switchOf }: PartsProps) {
  return (
    <Table className="border-t">
      <TableHeader>
        <TableRow>
          <TableHead className="pl-0">Branch</TableHead>
          {addons.map(({ id, name, monthly_price }) => (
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
            {addons.map((addon) => (
              <TableCell key={addon.id} className="text-center [&>button]:align-middle">
                {switchOf(branch, addon)}
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}

/** On a phone a column would stand outside the screen, and nobody would know of it. */
function Stacked({ branches, addons, switchOf }: PartsProps) {
  return branches.map((branch) => (
    <section key={branch.id} className="border-t py-3">
      <h3 className="font-medium">
        {branch.name} <span className="font-normal text-muted-foreground text-xs">{branch.code}</span>
      </h3>
      <ul>
        {addons.map((addon) => (
          <li key={addon.id} className="flex min-h-11 items-center gap-3">
            <span className="grow">{addon.name}</span>
            <span className="text-muted-foreground text-xs tabular-nums">
              {money(addon.monthly_price)}/mo
            </span>
            {switchOf(branch, addon)}
          </li>
        ))}
      </ul>
    </section>
  ))
}
