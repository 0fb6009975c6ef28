/*
 * Draws the middle column of the portal dialog, where branches are found by search text or listed
 * for one customer. The column holds no choice of its own: customer, branch and search text come
 * in as props and changes go back through the callbacks. Both kinds of list read their data
 * through Loaded and end in Groups, which sorts the branches by who runs them. A single function
 * for drawing a branch is handed down, so an entry looks and acts alike in either list.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import type { PortalScope } from '@/core/portal/portalScope'
import { Input } from '@/ui/fields/Input'
import { Choice, Column, ColumnNote, Loaded } from './Column'
import {
  type BranchChoice,
  fullName,
  groupBranches,
  type Named,
  readBranches,
  readFranchisees,
  searchBranches,
} from './portalChoices'

interface BranchColumnProps {
  current: PortalScope
  customer: Named | null
  selected: BranchChoice | null
  search: string
  onSearch: (text: string) => void
  onSelect: (branch: BranchChoice) => void
  onOpen: (branch: BranchChoice) => void
}

export function BranchColumn(props: BranchColumnProps) {
  const { current, customer, selected, search, onSearch, onSelect, onOpen } = props
  // A search spans companies, so the title then carries the company's name before the branch's.
  // The branch being worked in stays highlighted beside a newly selected one, and only the former
  // gets the badge.
  const choice = (branch: BranchChoice) => (
    <Choice
      key={branch.id}
      title={search ? fullName(branch) : branch.name}
      line={`Code: ${branch.code}`}
      isSelected={branch.id === selected?.id || branch.id === current.branchId}
      isCurrent={branch.id === current.branchId}
      onSelect={() => onSelect(branch)}
      open={{ label: 'Switch to branch portal', run: () => onOpen(branch) }}
    />
  )
  return (
    <Column
      title={customer ? `Branches — ${customer.name}` : 'Branches'}
      above={
        <Input
          type="search"
          aria-label="Search branches"
          placeholder="Search branches..."
          value={search}
          onValueChange={onSearch}
        />
      }
    >
      {search && <FoundBranches search={search} choice={choice} />}
      {customer && <BranchesOf tenantId={customer.id} choice={choice} />}
      {!search && !customer && (
        // On a phone the customers follow at once.
        <ColumnNote className="max-md:hidden">Select a customer to view their branches</ColumnNote>
      )}
    </Column>
  )
}

type DrawChoice = (branch: BranchChoice) => ReactNode

function FoundBranches({ search, choice }: { search: string; choice: DrawChoice }) {
  // The search text is not part of the key: the whole list is read once, and each further
  // keystroke only filters what is cached.
  const branches = useQuery({ queryKey: ['all-branches-for-search'], queryFn: () => readBranches() })
  return (
    <Loaded query={branches}>
      {(all) => {
        const found = searchBranches(all, search)
        if (found.length === 0) return <ColumnNote>No branches found matching your search</ColumnNote>
        // Without a list of franchisees, groups arise from the found branches alone, so no owner
        // without a match shows up.
        return <Groups branches={found} franchisees={[]} choice={choice} />
      }}
    </Loaded>
  )
}

function BranchesOf({ tenantId, choice }: { tenantId: string; choice: DrawChoice }) {
  const branches = useQuery({
    queryKey: ['branches-for-portal', tenantId],
    queryFn: () => readBranches(tenantId),
  })
  // Both reads start in the same render and are drawn only once both have data. Owners are read
  // separately because one without a store appears in no branch row.
  const franchisees = useQuery({
    queryKey: ['franchisees-for-portal', tenantId],
    queryFn: () => readFranchisees(tenantId),
  })
  return (
    <Loaded query={franchisees}>
      {(owners) => (
        <Loaded query={branches}>
          {(list) =>
            list.length || owners.length ? (
              <Groups branches={list} franchisees={owners} choice={choice} />
            ) : (
              <ColumnNote>No active branches for this customer</ColumnNote>
            )
          }
        </Loaded>
      )}
    </Loaded>
  )
}

const HEADING = 'px-3 pt-2 font-medium text-xs'

function Groups(props: { branches: BranchChoice[]; franchisees: Named[]; choice: DrawChoice }) {
  // The corporate heading is left out when there are no franchisee groups to tell those stores
  // from.
  const { corporate, groups } = groupBranches(props.branches, props.franchisees)
  return (
    <>
      {corporate.length > 0 && groups.length > 0 && <h4 className={HEADING}>Corporate Stores</h4>}
      {corporate.map(props.choice)}
      {groups.map(({ id, name, branches }) => (
        <div key={id} className="space-y-1">
          <h4 className={HEADING}>{name}</h4>
          {branches.length === 0 && <p className="px-3 text-muted-foreground text-xs">No stores assigned</p>}
          {branches.map(props.choice)}
        </div>
      ))}
    </>
  )
}
