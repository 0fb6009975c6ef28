/*
 * Draws the first column of the portal dialog: the global portal on top, then the active
 * companies. Selecting a company only reports it upwards so that its branches can be listed, while
 * opening one switches to its portal. On a phone the column gives way to a back button as soon as
 * a company is selected or a search runs.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronLeft } from 'lucide-react'
import { activeCompanies } from '@/core/activeCompanies'
import type { PortalScope } from '@/core/portal/portalScope'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Choice, Column, Loaded } from './Column'
import type { Named } from './portalChoices'

interface CustomerColumnProps {
  current: PortalScope
  selected: Named | null
  isSearching: boolean
  /**
   * Null means back to the full list.
   */
  onSelect: (customer: Named | null) => void
  onOpen: (customer: Named) => void
  onOpenGlobal: () => void
}

export function CustomerColumn(props: CustomerColumnProps) {
  const { current, selected, isSearching, onSelect, onOpen, onOpenGlobal } = props
  const customers = useQuery(activeCompanies)
  // Only the phone layout depends on this; on wider screens the list stays and the back button is
  // hidden, which keeps the grid at three columns.
  const isDone = selected !== null || isSearching
  return (
    <>
      {/* On a phone the next choice takes the place of the last. */}
      {isDone && (
        <Button
          variant="ghost"
          className="-ml-3 justify-self-start px-3 md:hidden"
          onClick={() => onSelect(null)}
        >
          <ChevronLeft /> All customers
        </Button>
      )}
      <Column title="Global & Customers" className={cn('max-md:order-last', isDone && 'max-md:hidden')}>
        <Choice
          title="Global Management"
          line="System-wide administration"
          isSelected={current.type === 'global'}
          isCurrent={current.type === 'global'}
          onSelect={onOpenGlobal}
        />
        <Loaded query={customers}>
          {(list) =>
            list.map((customer) => (
              <Choice
                key={customer.id}
                title={customer.name}
                line={customer.id === selected?.id ? 'Selected — view branches →' : 'Click to view branches'}
                isSelected={customer.id === selected?.id}
                onSelect={() => onSelect(customer)}
                open={{ label: 'Switch to customer portal', run: () => onOpen(customer) }}
              />
            ))
          }
        </Loaded>
      </Column>
    </>
  )
}
