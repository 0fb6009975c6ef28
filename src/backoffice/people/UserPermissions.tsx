import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { branchesOf } from '@/core/companyBranches'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { ALL_PERMISSION_KEYS, ROLE_TEMPLATES } from '@/frame/permissions/permissionCatalogue'
import { layOver } from '@/shared/layOver'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useDraft } from '@/ui/record/drafts'
import { useSave } from '@/ui/record/useSave'
import { PermissionGroups } from './PermissionGroups'
import { type Member, nameOf, templatesOf } from './people'
import { changedRights, type ShownGrants, shownGrants } from './shownGrants'
import { tellTills } from './tellTills'
import { UserEditor } from './UserEditor'

const grantsOf = (userId: string, tenantId: string) => ({
  queryKey: ['user_permissions', userId, tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('user_permissions')
        .select('permission, branch_id')
        .eq('user_id', userId)
        .eq('customer_id', tenantId)
        .order('id')
        .range(from, to),
    ),
})

/** Head office needn't choose where somebody has rights at one branch alone. */
function onlyBranch(grants: readonly { branch_id: string | null }[]): string | undefined {
  const [first, ...others] = new Set(grants.map(({ branch_id }) => branch_id))
  return others.length === 0 ? (first ?? undefined) : undefined
}

interface Edited extends ShownGrants {
  /** What was ticked when he began. */
  before: string[]
}

interface UserPermissionsProps {
  member: Member
  tenantId: string
  branchId?: string
  /** Whoever works at some branches alone gives nothing at the others. */
  worksEverywhere: boolean
}

export function UserPermissions({ member, tenantId, branchId, worksEverywhere }: UserPermissionsProps) {
  const client = useQueryClient()
  const templatesPath = useTabLink()('permission-templates')
  const grants = useQuery(grantsOf(member.id, tenantId))
  const branches = useQuery(branchesOf(tenantId))
  const templates = useQuery(templatesOf(tenantId))
  const [chosen, choose] = useState(branchId)
  const [edited, setEdited] = useDraft<Edited>('permissions', member.id)
  const [search, setSearch] = useState('')

  const active = (branches.data ?? []).filter(({ is_active }) => is_active)
  const activeIds = active.map(({ id }) => id)
  function startAt(branch: string): ShownGrants {
    const start = shownGrants(grants.data ?? [], activeIds, branch || null)
    return { ...start, forAll: start.forAll && worksEverywhere }
  }
  const at = chosen ?? onlyBranch(grants.data ?? []) ?? ''
  const stored = startAt(at)
  const forAll = edited ? edited.forAll : stored.forAll
  // What somebody else has given or taken meanwhile shows too, and isn't taken back.
  const permissions = edited
    ? layOver(edited.before, edited.permissions, stored.permissions)
    : stored.permissions
  const edit = (next: Partial<ShownGrants>) =>
    setEdited({ forAll, permissions, ...next, before: stored.permissions })
  const isWithoutBranch = !forAll && !at

  const saving = useSave(
    () =>
      callServerFunction('set-user-permissions', {
        user_id: member.id,
        customer_id: tenantId,
        branch_id: forAll ? null : at || null,
        permissions,
        changed: changedRights(
          grants.data ?? [],
          { branches: forAll ? activeIds : [at], forAll },
          permissions,
        ),
        apply_to_all_branches: forAll,
      }),
    {
      success({ scope, branches }) {
        if (scope !== 'all_branches') return 'Permissions saved successfully'
        return `Permissions saved across ${branches} ${branches === 1 ? 'branch' : 'branches'}`
      },
      failure: 'Failed to save permissions',
      async onSaved() {
        void tellTills({ tenantId, branchId: forAll ? null : at })
        // The old ones would show for a moment.
        await client.invalidateQueries({ queryKey: ['user_permissions', member.id] })
        setEdited(null)
      },
    },
  )

  const error = grants.error ?? branches.error
  const isRead = grants.data && branches.data
  const editor = {
    title: 'Permissions',
    userName: nameOf(member),
    isChanged: edited !== null,
    isSaving: saving.isPending,
    missing: isWithoutBranch && 'Select a branch first',
    saveLabel: 'Save Permissions',
    onSave: () => saving.mutate(),
    onDiscard: () => setEdited(null),
  }
  if (!isRead) {
    return (
      <UserEditor {...editor}>
        {error ? (
          <LoadError
            what="The permissions"
            error={error}
            onRetry={() => Promise.all([grants.refetch(), branches.refetch()])}
          />
        ) : (
          <Skeleton className="h-72" />
        )}
      </UserEditor>
    )
  }

  function chooseBranch(id: string) {
    choose(id)
    // Where all branches have the same, what was ticked since is meant for this one.
    const before = startAt(id).permissions
    const kept = startAt('').forAll ? permissions : before
    setEdited({ forAll: false, permissions: kept, before })
  }

  function applyTemplate(key: string) {
    const own = templates.data?.find(({ id }) => id === key)
    const template = own ?? ROLE_TEMPLATES[key as keyof typeof ROLE_TEMPLATES]
    edit({ permissions: [...template.permissions] })
    notify.info(`Applied "${template.name}" template`)
  }

  const branchName = branches.data.find(({ id }) => id === at)?.name ?? 'the branch that you choose'
  return (
    <UserEditor {...editor}>
      <div className="grid gap-4 border-t pt-4">
        <div className="flex flex-wrap items-end gap-x-4 gap-y-2">
          <Field label="Apply Template:" className="w-full sm:w-96">
            {(aria) => (
              <Select
                {...aria}
                value={null}
                placeholder="Select a template..."
                onValueChange={applyTemplate}
                options={[
                  ...Object.entries(ROLE_TEMPLATES).map(([value, { name, description }]) => ({
                    value,
                    label: `${name} — ${description}`,
                  })),
                  ...(templates.data ?? []).map(({ id, name }) => ({ value: id, label: name })),
                ]}
              />
            )}
          </Field>
          <p className="pb-2 text-muted-foreground tabular-nums">
            {permissions.length} of {ALL_PERMISSION_KEYS.length} permissions enabled
          </p>
          {templatesPath && (
            <Link to={templatesPath} className="pb-2 text-primary hover:underline sm:ml-auto">
              Edit templates
            </Link>
          )}
        </div>
        <Field
          inline
          label="Apply to all branches in this tenant"
          hint={
            forAll
              ? 'These permissions will be granted at every branch of this tenant (recommended). New branches added later will need a re-save.'
              : `Permissions will apply only at ${branchName}. The user may be denied at other branches.`
          }
        >
          {(aria) => (
            <Switch
              {...aria}
              checked={forAll}
              disabled={!worksEverywhere}
              onCheckedChange={(isOn) => edit({ forAll: isOn })}
            />
          )}
        </Field>
        {!forAll && !branchId && (
          <Field label="Branch" className="w-full sm:w-96">
            {(aria) => (
              <SearchSelect
                {...aria}
                placeholder="Select a branch"
                value={at}
                onValueChange={chooseBranch}
                options={active.map(({ id, name, code }) => ({ value: id, label: name, detail: code }))}
              />
            )}
          </Field>
        )}
        <Input
          type="search"
          aria-label="Search permissions"
          placeholder="Search permissions..."
          className="sm:w-96"
          value={search}
          onValueChange={setSearch}
        />
      </div>
      <fieldset disabled={isWithoutBranch}>
        <PermissionGroups
          startOpen
          search={search}
          permissions={permissions}
          onChange={(permissions) => edit({ permissions })}
        />
      </fieldset>
    </UserEditor>
  )
}
