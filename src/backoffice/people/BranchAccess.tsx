/*
 * Edits at which branches of one company a member may work. The stored assignments are turned into
 * a draft of one switch and a list of branch ids, which the checkboxes change and which is sent as
 * a whole on saving. After that the assignments are read again and the draft is dropped, so the
 * screen goes back to showing what is stored. Until both lists are there, the same editor frame
 * holds a skeleton or the load error.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { branchesOf } from '@/core/companyBranches'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useEdited } from '@/ui/record/useEdited'
import { useSave } from '@/ui/record/useSave'
import { type Member, nameOf } from './people'
import { tellTills } from './tellTills'
import { UserEditor } from './UserEditor'

/**
 * The user comes before the company in the key, so that invalidating ['user_assignments', userId]
 * after a save reaches this query as well.
 */
const assignmentsOf = (userId: string, tenantId: string) => ({
  queryKey: ['user_assignments', userId, tenantId],
  // Read page by page, which needs the fixed order by id: without it, rows could be repeated or
  // left out between two ranges.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('user_assignments')
        .select('branch_id')
        .eq('user_id', userId)
        .eq('customer_id', tenantId)
        .order('id')
        .range(from, to),
    ),
})

/**
 * The draft behind the checkboxes. A row whose branch_id is null stands for the whole company, so
 * rows with null and 'a' become everywhere: true and branchIds: ['a'].
 */
interface Access {
  everywhere: boolean
  /** Kept while he works everywhere. */
  branchIds: string[]
}

export function BranchAccess({ member, tenantId }: { member: Member; tenantId: string }) {
  const client = useQueryClient()
  const assignments = useQuery(assignmentsOf(member.id, tenantId))
  const branches = useQuery(branchesOf(tenantId))
  // Empty while the assignments load. No checkboxes are drawn then, so nobody makes a choice on
  // top of that empty list.
  const held = (assignments.data ?? []).map(({ branch_id }) => branch_id)
  const edited = useEdited<Access>(
    {
      everywhere: held.includes(null),
      branchIds: held.filter((id) => id !== null),
    },
    'branch access',
    member.id,
  )
  const { everywhere, branchIds } = edited.value

  // Sends the complete selection, not the differences, and in seen the ids as they were read, null
  // included. Say null and 'a' were read and the switch is turned off: customer_level is false,
  // branch_ids is ['a'] and seen is [null, 'a'].
  const saving = useSave(
    () =>
      callServerFunction('set-user-branch-access', {
        user_id: member.id,
        customer_id: tenantId,
        customer_level: everywhere,
        branch_ids: branchIds,
        seen: held,
      }),
    {
      success: 'Branch access saved',
      failure: 'Failed to save branch access',
      refresh: ['profiles', 'user_assignments'],
      // The order matters: the draft goes only after the assignments have been read again, or the
      // checkboxes would jump back to the old rows for a moment. The tills are told without
      // waiting for them.
      async onSaved() {
        void tellTills({ tenantId })
        await client.invalidateQueries({ queryKey: ['user_assignments', member.id] })
        edited.discard()
      },
    },
  )

  const error = assignments.error ?? branches.error
  // Shared by both returns below, so the title and the buttons stay the same while the content
  // loads. An empty selection is reported as missing only when the switch for all branches is off.
  const editor = {
    title: 'Branch Access',
    userName: nameOf(member),
    isChanged: edited.isDirty,
    isSaving: saving.isPending,
    missing:
      !everywhere &&
      branchIds.length === 0 &&
      'Select at least one branch. Whoever has left is removed with "Delete".',
    saveLabel: 'Save Access',
    onSave: () => saving.mutate(),
    onDiscard: edited.discard,
  }
  // The error is shown only as long as one of the lists has no data. If a later read fails, the
  // lists already there stay on screen. Retrying reads both again.
  if (!assignments.data || !branches.data) {
    return (
      <UserEditor {...editor}>
        {error ? (
          <LoadError
            what="The branches"
            error={error}
            onRetry={() => Promise.all([assignments.refetch(), branches.refetch()])}
          />
        ) : (
          <Skeleton className="h-72" />
        )}
      </UserEditor>
    )
  }

  // Replaces the list and leaves the switch alone, so a selection made before "all branches" was
  // ticked is back when it is unticked.
  const choose = (ids: string[]) => edited.change((now) => ({ ...now, branchIds: ids }))
  // Inactive branches are listed too, marked with a badge, and "Select All" takes them along.
  const listed = branches.data
  return (
    <UserEditor {...editor}>
      <div className="flex flex-wrap items-start gap-3 border-t pt-4">
        <Field
          inline
          label="Customer-Level Access (All Branches)"
          hint="Grants access to all current and future branches"
        >
          {(aria) => (
            <Checkbox
              {...aria}
              checked={everywhere}
              onCheckedChange={(isOn) => edited.change((now) => ({ ...now, everywhere: isOn === true }))}
            />
          )}
        </Field>
        {everywhere && <Badge>All Access</Badge>}
      </div>
      <Section
        title="Individual Branches"
        note={`${branchIds.length} of ${listed.length} branches selected`}
        action={
          <span className="flex gap-2">
            <Button
              size="sm"
              variant="outline"
              disabled={everywhere}
              onClick={() => choose(listed.map(({ id }) => id))}
            >
              Select All
            </Button>
            <Button size="sm" variant="outline" disabled={everywhere} onClick={() => choose([])}>
              Deselect All
            </Button>
          </span>
        }
      >
        {listed.length === 0 && <p className="text-muted-foreground">No branches found</p>}
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-3">
          {listed.map(({ id, name, code, is_active }) => (
            <Field
              key={id}
              inline
              className="rounded-md border px-3 py-2.5"
              label={
                <>
                  {name} {!is_active && <Badge variant="secondary">Inactive</Badge>}
                </>
              }
              hint={code}
            >
              {(aria) => (
                <Checkbox
                  {...aria}
                  disabled={everywhere}
                  checked={everywhere || branchIds.includes(id)}
                  onCheckedChange={(isOn) =>
                    choose(isOn === true ? [...branchIds, id] : branchIds.filter((other) => other !== id))
                  }
                />
              )}
            </Field>
          ))}
        </div>
      </Section>
    </UserEditor>
  )
}
