/*
 * Links a platform's stores to the branches of its company and sends menus to them. StoreLinks
 * reads the stores of the whole company and keeps those of its platform. Each gets a row with its
 * own MenuPush, and the same list tells NewLink which branches are taken. Linking a store names
 * the stores for refresh, and the new row appears once they are read again.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type LinkedStore, linkStore, type Platform, pushMenu, storesOf } from './deliveryPlatforms'
import { PlatformLabel } from './PlatformLabel'

/** Which of the platform's stores is which branch. */
export function StoreLinks({ platform }: { platform: Platform }) {
  // Asked by company, as in PlatformSettings, and narrowed to the platform here, so sections for
  // several platforms can share one result.
  const { data, error, refetch } = useQuery(storesOf(platform.tenant_id))
  // Undefined while loading, which leaves out the table; a platform without stores has no table
  // either, but the form below stays.
  const stores = data?.filter(({ platform_id }) => platform_id === platform.id)
  return (
    <Section
      title={
        <>
          <PlatformLabel platform={platform.platform} /> — Store Mapping
        </>
      }
    >
      {error && !data && <LoadError what="The linked stores" error={error} onRetry={refetch} />}
      {stores && stores.length > 0 && (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Branch</TableHead>
              <TableHead>Platform Store ID</TableHead>
              <TableHead>Status</TableHead>
              <TableHead>Actions</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {stores.map((store) => (
              <TableRow key={store.id}>
                <TableCell>{store.branches?.name ?? 'Unknown'}</TableCell>
                <TableCell className="font-mono text-xs">{store.platform_store_id}</TableCell>
                <TableCell>
                  <State>{store.is_active ? 'Active' : 'Inactive'}</State>
                </TableCell>
                <TableCell>
                  <MenuPush store={store} />
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
      <NewLink platform={platform} linked={stores ?? []} />
    </Section>
  )
}

/**
 * Sends the menu to one store. The save belongs to the row: its button is disabled and reads
 * "Syncing…" while the others can still be pressed.
 */
function MenuPush({ store }: { store: LinkedStore }) {
  // A run adds to the sync history, so the logs are named for refresh and not the stores, whose
  // rows stay the same.
  const push = useSave(() => pushMenu(store), {
    success: 'Menu Synced Successfully',
    failure: 'Sync Failed',
    refresh: ['delivery_menu_sync_logs'],
  })
  return (
    <Button size="sm" variant="outline" disabled={push.isPending} onClick={() => push.mutate()}>
      {push.isPending ? 'Syncing…' : 'Sync Menu'}
    </Button>
  )
}

/**
 * The form for one more link. It needs a branch and a store id; an id of nothing but spaces leaves
 * the button disabled, as it does while a link is being saved.
 */
function NewLink({ platform, linked }: { platform: Platform; linked: readonly LinkedStore[] }) {
  const [branchId, setBranchId] = useState('')
  const [storeId, setStoreId] = useState('')
  // Until the branches are loaded the choice is empty.
  const { data: branches = [] } = useQuery(activeBranchesOf(platform.tenant_id))
  // Takes the branch and the id as they stand in the fields when the button is pressed.
  const link = useSave(() => linkStore(platform, branchId, storeId), {
    success: 'Store Linked',
    refresh: ['delivery_platform_stores'],
    // Both fields are emptied after success alone, so a failed attempt can be repeated without
    // typing again. The branch has to go, since it is no longer among the options once the stores
    // are refreshed.
    onSaved() {
      setBranchId('')
      setStoreId('')
    },
  })
  // Branches that have a store on this platform are left out, even if that link is inactive. Of
  // the branches A, B and C with A linked, B and C can be chosen; on another platform A is still
  // open.
  return (
    <div className="mt-4 flex flex-wrap items-end gap-3">
      <Field label="Branch" className="w-72">
        {(aria) => (
          <SearchSelect
            {...aria}
            placeholder="Select branch..."
            options={branches
              .filter(({ id }) => !linked.some(({ branch_id }) => branch_id === id))
              .map(({ id, name, code }) => ({ value: id, label: `${name} (${code})` }))}
            value={branchId}
            onValueChange={setBranchId}
          />
        )}
      </Field>
      <Field label="Platform Store ID" className="w-72">
        {(aria) => (
          <Input
            {...aria}
            autoComplete="off"
            placeholder="e.g. abc123-store-id"
            value={storeId}
            onValueChange={setStoreId}
          />
        )}
      </Field>
      <Button
        variant="outline"
        disabled={!branchId || !storeId.trim() || link.isPending}
        onClick={() => link.mutate()}
      >
        Link Store
      </Button>
    </div>
  )
}
