/*
 * Moves a user to another customer, or to another branch, through the `reassign_user` action. The
 * chosen customer decides which branches are loaded, and the branch choice is complete only when
 * those have arrived. Saving turns the choice for the whole customer into a null branch.
 * Afterwards the tills of both the former companies and the new one are told, and the dialog
 * closes.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { tellTills } from '@/backoffice/people/tellTills'
import { activeCompanies } from '@/core/activeCompanies'
import { activeBranchesOf } from '@/core/companyBranches'
import { callServerFunction } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { useSave } from '@/ui/record/useSave'
import { type DirectoryUser, namedOf, namedPlace, placeText } from './directory'
import { REFRESH, tellHisTills } from './useAccountActions'

/**
 * Stands for "all branches" in the select, where null already means that nothing has been chosen.
 * It never goes to the server: the save sends null in its place.
 */
const WHOLE_CLIENT = 'all'

export function MoveDialog({ user, onClose }: { user: DirectoryUser; onClose: () => void }) {
  const [clientId, setClientId] = useState<string | null>(null)
  // Who works at a branch would else manage a whole company by oversight.
  const usualPlace = user.role === 'customer_admin' ? WHOLE_CLIENT : null
  // A `customer_admin` starts with the whole customer chosen; with any other role the field starts
  // empty and somebody has to choose. This is set once on mounting, and again at each change of
  // customer.
  const [branchId, setBranchId] = useState(usualPlace)
  const clients = useQuery(activeCompanies)
  // The query follows `clientId`, so choosing another customer asks for that customer's branches.
  const branches = useQuery(activeBranchesOf(clientId ?? ''))
  // The customer is handed over as the mutation's argument, though it is also in state, because
  // `onSaved` then receives the very id that was sent. The branch is read from state.
  const moving = useSave(
    (newCustomerId: string) =>
      callServerFunction('manage-user', {
        action: 'reassign_user',
        userId: user.id,
        newCustomerId,
        newBranchId: branchId === WHOLE_CLIENT ? null : branchId,
      }),
    {
      success: ({ message }) => message ?? 'User reassigned',
      failure: 'Reassignment failed',
      refresh: REFRESH,
      onSaved(_, tenantId) {
        // `user` still holds the places from before the move, so this reaches the companies being
        // left. The new company is not among them unless the user already worked there, hence the
        // separate call that follows.
        tellHisTills(user)
        void tellTills({ tenantId })
        onClose()
      },
    },
  )
  // Takes the first query with an error, customers before branches, and the retry button repeats
  // that one alone. If both failed, the branches' error shows once the customers have loaded.
  const failed = [clients, branches].find(({ error }) => error)
  // A customer without branches shows no branch field, so an empty list counts as a complete
  // choice. A user with another role than `customer_admin` then keeps `branchId` null, and null is
  // sent, the same as for "all branches".
  const hasPlace = branchId || branches.data?.length === 0
  // Requiring `branches.data` keeps the button disabled while branches are loading, when it is not
  // yet known whether a branch must be chosen.
  const isReady = clientId && branches.data && hasPlace && !moving.isPending
  return (
    <Dialog open onOpenChange={() => moving.isPending || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Reassign User</DialogTitle>
          <DialogDescription>
            Reassign <strong className="text-foreground">{namedOf(user)}</strong> to a different customer or
            branch. Present assignments, permissions and the PIN end. At another customer they start anew with
            the same address and password.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-4">
          {user.places.length > 0 && (
            <div className="rounded-md bg-muted px-3 py-2">
              <p className="font-medium">Current assignment:</p>
              <ul className="max-h-32 overflow-y-auto">
                {user.places.map((place) => (
                  <li key={placeText(place)}>{namedPlace(place)}</li>
                ))}
              </ul>
            </div>
          )}
          {failed && (
            <LoadError what="Customers and branches" error={failed.error} onRetry={failed.refetch} />
          )}
          <Field label="New Customer" required>
            {(aria) => (
              <SearchSelect
                {...aria}
                options={clients.data?.map(({ id, name }) => ({ value: id, label: name })) ?? []}
                value={clientId}
                onValueChange={(id) => {
                  setClientId(id)
                  // A branch belongs to one customer, so the choice must not outlive a change of
                  // customer. Without this the id of a former customer's branch could be sent with
                  // the new customer.
                  setBranchId(usualPlace)
                }}
                placeholder="Select customer"
              />
            )}
          </Field>
          {branches.data && branches.data.length > 0 && (
            <Field label="Branch" required>
              {(aria) => (
                <SearchSelect
                  {...aria}
                  options={[
                    { value: WHOLE_CLIENT, label: 'Customer Level (all branches)' },
                    ...branches.data.map(({ id, name, code }) => ({ value: id, label: `${name} (${code})` })),
                  ]}
                  value={branchId}
                  onValueChange={setBranchId}
                  placeholder="Select branch"
                />
              )}
            </Field>
          )}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={moving.isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={!isReady} onClick={() => clientId && moving.mutate(clientId)}>
            {moving.isPending ? 'Reassigning...' : 'Reassign'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
