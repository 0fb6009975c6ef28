/*
 * Opens a dialog with three columns, customers, branches and terminals, and switches the portal to
 * what is picked there. The selected customer, the selected branch and the search text live here
 * and are passed down, so that a choice in one column can reset the others. Opening a customer, a
 * branch or the global portal ends in the same switch function, which reports the scope to the
 * caller and closes the dialog. Launching a terminal only closes it.
 */
import { ChevronDown, Globe, Lightbulb } from 'lucide-react'
import { useState } from 'react'
import type { PortalScope } from '@/core/portal/portalScope'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { BranchColumn } from './BranchColumn'
import { CustomerColumn } from './CustomerColumn'
import type { BranchChoice, Named } from './portalChoices'
import { TerminalColumn } from './TerminalColumn'

interface PortalSwitcherProps {
  currentContext: PortalScope | null
  onSwitch: (scope: PortalScope) => void
}

/**
 * Types without an entry here fall back to the branch label.
 */
const LABELS: Partial<Record<PortalScope['type'], string>> = {
  global: 'Global Management',
  customer: 'Customer Portal',
}

/** Lets the platform's operator work in any company and branch, and open any terminal. */
export function PortalSwitcher({ currentContext, onSwitch }: PortalSwitcherProps) {
  // The choices are kept outside the dialog's content, so they survive when it is merely dismissed
  // and are there at the next opening.
  const [isOpen, setIsOpen] = useState(false)
  const [customer, setCustomer] = useState<Named | null>(null)
  const [branch, setBranch] = useState<BranchChoice | null>(null)
  const [search, setSearch] = useState('')
  const current = currentContext ?? { type: 'global' }
  const label = LABELS[current.type] ?? 'Branch Portal'

  // Customer and search text exclude each other, and a branch belongs to the list it was picked
  // from, so all three are set together. With a customer selected, typing "harb" leaves no
  // customer, no branch and the text "harb"; selecting a customer afterwards empties the text
  // again. Emptying the field by hand bypasses this and keeps a selected branch.
  function select(customer: Named | null, search = '') {
    setCustomer(customer)
    setBranch(null)
    setSearch(search)
  }

  function switchTo(scope: PortalScope, name: string) {
    onSwitch(scope)
    setIsOpen(false)
    // After a switch the dialog starts afresh the next time, without the old customer, branch or
    // search.
    select(null)
    notify.success(`Switched to ${name}`)
  }

  const openCustomer = ({ id, name }: Named) =>
    switchTo({ type: 'customer', tenantId: id, tenantName: name }, `${name} portal`)

  // The company is taken from the branch itself, since a branch found by search is opened with no
  // customer selected.
  const openBranch = ({ id, name, customers }: BranchChoice) =>
    switchTo(
      {
        type: 'branch',
        tenantId: customers.id,
        tenantName: customers.name,
        branchId: id,
        branchName: name,
      },
      `${name} portal`,
    )

  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger asChild>
        <Button
          variant="outline"
          size="sm"
          aria-label={`${label}: switch portal`}
          className="max-md:border-transparent max-md:bg-transparent max-md:px-2.5"
        >
          <Globe />
          <span className="max-xl:hidden">{label}</span>
          <span className="max-md:hidden xl:hidden">Switch</span>
          <ChevronDown className="max-md:hidden" />
        </Button>
      </DialogTrigger>
      <DialogContent className="max-w-5xl">
        <DialogHeader>
          <DialogTitle>Switch Portal Context</DialogTitle>
          <DialogDescription>
            Select which portal you want to access. You can switch between global management, customer
            portals, and branch portals.
          </DialogDescription>
        </DialogHeader>
        {/* Of one height, whatever is chosen: else each choice would move the next one. */}
        <DialogBody className="grid h-[60dvh] flex-none auto-rows-max gap-4 md:auto-rows-fr md:grid-cols-3 md:overflow-hidden">
          <CustomerColumn
            current={current}
            selected={customer}
            isSearching={search !== ''}
            onSelect={select}
            onOpen={openCustomer}
            onOpenGlobal={() => switchTo({ type: 'global' }, 'Global Management Centre')}
          />
          <BranchColumn
            current={current}
            customer={customer}
            selected={branch}
            search={search}
            onSearch={(text) => (text ? select(null, text) : setSearch(''))}
            onSelect={setBranch}
            onOpen={openBranch}
          />
          <TerminalColumn branch={branch} onLaunched={() => setIsOpen(false)} />
        </DialogBody>
        <p className="border-t px-6 py-3 text-muted-foreground text-xs max-md:hidden">
          <Lightbulb aria-hidden className="mr-1 inline size-3.5 align-[-0.125rem]" />
          Tip: Click a customer → select a branch → view terminals. Double-click or use the arrow to switch
          portals.
        </p>
      </DialogContent>
    </Dialog>
  )
}
