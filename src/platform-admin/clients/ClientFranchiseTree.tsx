import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { counted } from '@/shared/counted'
import { State } from '@/ui/figures/State'
import { WIDE_CARD } from '@/ui/ground'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { type ClientNode, readClientTree, type Store, storeCount } from './clientTree'

/** Which companies and franchisees are open. One list for both: a franchisee stays open while its company is closed. */
interface Opened {
  value: string[]
  onValueChange: (ids: string[]) => void
}

/** Every company with its stores and franchisees, to look up who runs what. */
export default function ClientFranchiseTree() {
  const { data, error, refetch } = useQuery({ queryKey: ['client-tree'], queryFn: readClientTree })
  const [value, onValueChange] = useState<string[]>([])
  const opened = { value, onValueChange }
  return (
    <>
      <PageHeader title="Client & Franchise Tree" />
      {error && !data && <LoadError what="The tree" error={error} onRetry={refetch} />}
      {!data && !error && (
        <div role="status" className="grid gap-2">
          <span className="sr-only">Loading tree...</span>
          {['first', 'second', 'third'].map((place) => (
            <Skeleton key={place} className="h-12" />
          ))}
        </div>
      )}
      {data?.length === 0 && <EmptyState title="No clients found." />}
      {data && data.length > 0 && (
        <Accordion type="multiple" {...opened} className={`${WIDE_CARD} px-3`}>
          {data.map((client) => (
            <Branching
              key={client.id}
              node={client}
              note={`${counted(storeCount(client), 'store')} · ${counted(client.franchisees.length, 'franchisee')}`}
            >
              <StoresOfClient client={client} opened={opened} />
            </Branching>
          ))}
        </Accordion>
      )}
    </>
  )
}

interface BranchingProps {
  node: { id: string; name: string; is_active: boolean }
  note: string
  children: ReactNode
}

/** A line that opens what hangs on it. */
function Branching({ node: { id, name, is_active }, note, children }: BranchingProps) {
  return (
    <AccordionItem value={id}>
      <AccordionTrigger>
        <span className="min-w-0 flex-1">
          <span className="block truncate">{name}</span>
          <span className="block font-normal text-muted-foreground text-xs">{note}</span>
        </span>
        <ActiveState isActive={is_active} />
      </AccordionTrigger>
      <AccordionContent className="pl-4">{children}</AccordionContent>
    </AccordionItem>
  )
}

const ActiveState = ({ isActive }: { isActive: boolean }) => (
  <span className="font-normal">
    <State>{isActive ? 'Active' : 'Inactive'}</State>
  </span>
)

function StoresOfClient({ client, opened }: { client: ClientNode; opened: Opened }) {
  const { ownStores, franchisees } = client
  if (ownStores.length === 0 && franchisees.length === 0) return <Nothing>No stores or franchisees</Nothing>
  return (
    <div className="grid gap-4">
      {ownStores.length > 0 && (
        <section>
          <h3 className="font-semibold text-xs">Corporate Stores</h3>
          <Stores stores={ownStores} />
        </section>
      )}
      {franchisees.length > 0 && (
        <section>
          <h3 className="font-semibold text-xs">Franchisees</h3>
          <Accordion type="multiple" {...opened}>
            {franchisees.map((franchisee) => (
              <Branching
                key={franchisee.id}
                node={franchisee}
                note={counted(franchisee.stores.length, 'store')}
              >
                {franchisee.stores.length > 0 ? (
                  <Stores stores={franchisee.stores} />
                ) : (
                  <Nothing>No stores</Nothing>
                )}
              </Branching>
            ))}
          </Accordion>
        </section>
      )}
    </div>
  )
}

const Stores = ({ stores }: { stores: readonly Store[] }) => (
  <ul>
    {stores.map(({ id, name, code, is_active }) => (
      <li key={id} className="flex items-center gap-4 border-hairline border-b py-2 last:border-b-0">
        <span className="min-w-0 flex-1">
          <span className="block truncate">{name}</span>
          <span className="block text-muted-foreground text-xs">Code: {code}</span>
        </span>
        <ActiveState isActive={is_active} />
      </li>
    ))}
  </ul>
)

const Nothing = ({ children }: { children: ReactNode }) => <p className="text-muted-foreground">{children}</p>
