/*
 * Shows the stores of one franchisee in a dialog, where they can be taken away, assigned from
 * those still free, or newly created. One query brings the company's stores, and both lists are
 * filtered from it, so a store changes lists once the query is refreshed after a move. Assigning
 * and unassigning both go through moveStore and differ in what they pass. Assigning also names the
 * administrators who get access, all of them unless the user unticks some.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Label } from '@/ui/fields/Label'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { confirm } from '@/ui/layers/confirm'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { administratorsQuery, type Franchisee, moveStore, storesQuery } from './franchisees'
import { NewBranchForm } from './NewBranchForm'

interface FranchiseeStoresProps {
  /**
   * The company whose stores are offered, and to which a newly created one will belong.
   */
  tenantId: string
  /** Closed without one. */
  franchisee: Franchisee | null
  onClose: () => void
}

/**
 * Shared by both moves and the dialog for a new store. Assignments of users are among them because
 * moving a store also changes which administrators may run it.
 */
const REFRESHED = ['branches', 'franchisees', 'user_assignments']

export function FranchiseeStores({ tenantId, franchisee, onClose }: FranchiseeStoresProps) {
  // onClose is called only when the dialog reports that it closes, not when it opens. The key on
  // Stores starts it afresh for another franchisee, so a chosen store or an unticked administrator
  // is not carried over.
  return (
    <Dialog open={franchisee !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{`Stores — ${franchisee?.name ?? ''}`}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {franchisee && <Stores key={franchisee.id} tenantId={tenantId} franchisee={franchisee} />}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function Stores({ tenantId, franchisee }: { tenantId: string; franchisee: Franchisee }) {
  const { data: stores, error, refetch } = useQuery(storesQuery(tenantId))
  const { data: administrators = [] } = useQuery(administratorsQuery(franchisee.id))
  const [chosen, setChosen] = useState('')
  const [isAdding, setAdding] = useState(false)
  // Holds the administrators who were unticked, not the ticked ones. Thus everybody starts out
  // ticked without copying the query's answer into state. With administrators a, b and c and b in
  // this list, a and c are passed on.
  const [left, setLeft] = useState<readonly string[]>([])

  // Passes the store alone: without a franchiseeId the move takes it away from its franchisee.
  const unassigning = useSave((storeId: string) => moveStore({ storeId }), {
    success: 'Store unassigned from franchisee',
    failure: 'Failed to unassign store',
    refresh: REFRESHED,
  })
  const assigning = useSave(
    () =>
      moveStore({
        storeId: chosen,
        franchiseeId: franchisee.id,
        administrators: administrators.map(({ user_id }) => user_id).filter((id) => !left.includes(id)),
      }),
    {
      success: 'Store assigned to franchisee',
      failure: 'Failed to assign store',
      refresh: REFRESHED,
      // Emptying the choice disables the Assign button until another store is picked, so the same
      // one is not sent twice. The unticked administrators stay as they are and apply to the next
      // store as well.
      onSaved: () => setChosen(''),
    },
  )

  // Access is lost at once, so nothing is sent before the user has agreed; declining leaves
  // everything as it was.
  async function unassign(store: { id: string; name: string }) {
    const agreed = await confirm({
      title: `Take ${store.name} back from ${franchisee.name}?`,
      consequence: 'Its administrators lose their access to this store at once.',
      action: 'Unassign store',
      destructive: true,
    })
    if (agreed) unassigning.mutate(store.id)
  }

  // Has to stay below the hooks, since React needs them called in the same order at every render.
  // A failure to read the stores replaces the whole body, as both lists depend on them.
  if (error) return <LoadError what="The stores" error={error} onRetry={refetch} />
  const own = stores?.filter(({ franchisee_id }) => franchisee_id === franchisee.id) ?? []
  // Takes only stores without any franchisee. One that belongs to another franchisee is in neither
  // list, so it has to be unassigned there before it can be chosen here.
  const free = stores?.filter(({ franchisee_id }) => !franchisee_id) ?? []
  return (
    <div className="grid gap-4">
      <Section title="Assigned Stores">
        {own.length === 0 ? (
          <p className="text-muted-foreground">No stores assigned to this franchisee yet.</p>
        ) : (
          <ul className="divide-y divide-hairline border-y">
            {own.map((store) => (
              <li key={store.id} className="flex min-h-row items-center justify-between gap-3">
                {`${store.name} (${store.code})`}
                <Button
                  size="icon"
                  variant="ghost"
                  aria-label={`Unassign ${store.name}`}
                  disabled={unassigning.isPending}
                  onClick={() => unassign(store)}
                >
                  <X />
                </Button>
              </li>
            ))}
          </ul>
        )}
      </Section>
      <Section title="Assign a Store" className="grid gap-3">
        {free.length === 0 ? (
          <p className="text-muted-foreground">No unassigned stores available.</p>
        ) : (
          <>
            <Field label="Store">
              {(aria) => (
                <SearchSelect
                  {...aria}
                  placeholder="Select a store to assign"
                  options={free.map(({ id, name, code }) => ({ value: id, label: name, detail: code }))}
                  value={chosen}
                  onValueChange={setChosen}
                />
              )}
            </Field>
            {administrators.map(({ user_id, full_name }) => (
              <Label key={user_id} className="flex items-center gap-2">
                <Checkbox
                  checked={!left.includes(user_id)}
                  onCheckedChange={(checked) =>
                    setLeft(checked ? left.filter((id) => id !== user_id) : [...left, user_id])
                  }
                />
                {`${full_name} may run it`}
              </Label>
            ))}
            <Button
              className="justify-self-start"
              disabled={!chosen || assigning.isPending}
              onClick={() => assigning.mutate()}
            >
              Assign
            </Button>
          </>
        )}
        <Button variant="outline" className="justify-self-start" onClick={() => setAdding(true)}>
          <Plus /> Create New Store
        </Button>
        <FormDialog
          open={isAdding}
          onClose={() => setAdding(false)}
          className="sm:max-w-3xl"
          refresh={REFRESHED}
        >
          <NewBranchForm tenantId={tenantId} franchiseeId={franchisee.id} />
        </FormDialog>
      </Section>
    </div>
  )
}
