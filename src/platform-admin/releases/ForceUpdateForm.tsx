import { useQuery } from '@tanstack/react-query'
import { activeCompanies } from '@/core/activeCompanies'
import { activeBranchesOf } from '@/core/companyBranches'
import { count } from '@/shared/officeText'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Textarea } from '@/ui/fields/Textarea'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  countReached,
  type DesktopTerminal,
  forcedUpdateSchema,
  orderUpdate,
  type Released,
  releasedVersions,
} from './releases'

interface ForceUpdateFormProps {
  /** Without one it is for all terminals of a company or branch. */
  terminal?: DesktopTerminal
}

export function ForceUpdateForm(props: ForceUpdateFormProps) {
  const { data: released, error, refetch } = useQuery(releasedVersions)
  if (error) return <LoadError what="The released versions" error={error} onRetry={refetch} />
  return released && <Fields {...props} released={released} />
}

function Fields({ terminal, released }: ForceUpdateFormProps & { released: Released }) {
  const schema = forcedUpdateSchema(released)
  const form = useRecordForm({
    schema,
    record: { customer_id: terminal?.customer_id },
    save: orderUpdate(terminal?.id),
    success: (_, { values }) => `Forced update to v${values.target_version} queued`,
    failure: 'Force update failed',
  })
  const { control, watch, setValue, submit } = form
  const companies = useQuery({ ...activeCompanies, enabled: !terminal })
  const branches = useQuery(activeBranchesOf(terminal ? '' : watch('customer_id')))

  async function ask() {
    const typed = schema.safeParse(watch())
    // The fields say what is missing.
    if (!typed.success) return submit()
    try {
      const reached = terminal ? null : await countReached(typed.data)
      const agreed = await confirm({
        title: `Update to v${typed.data.target_version}?`,
        consequence: [
          reached === null
            ? `Only ${terminal?.terminal_code} gets it.`
            : `Terminals that get it: ${count(reached)}.`,
          'The cashier is warned for 5 minutes. Then the program closes, installs the version and opens again.',
        ].join(' '),
        action: 'Issue force update',
      })
      if (agreed) submit()
    } catch (error) {
      notify.error(error)
    }
  }

  return (
    <RecordForm
      form={{ ...form, submit: ask }}
      title="Force desktop update"
      subtitle={
        terminal
          ? `Targets terminal ${terminal.terminal_code}, ${terminal.branch_name}`
          : 'Targets all terminals of a client, or of one branch'
      }
      saveLabel="Issue force update"
    >
      {!terminal && (
        <>
          <FormField control={control} name="customer_id" label="Client" required>
            {({ onValueChange, ...field }) => (
              <SearchSelect
                {...field}
                placeholder="Select a client"
                options={(companies.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
                onValueChange={(id) => {
                  onValueChange(id)
                  setValue('branch_id', '')
                }}
              />
            )}
          </FormField>
          <FormField control={control} name="branch_id" label="Branch">
            {(field) => (
              <SearchSelect
                {...field}
                options={[
                  { value: '', label: 'All branches' },
                  ...(branches.data ?? []).map(({ id, name }) => ({ value: id, label: name })),
                ]}
              />
            )}
          </FormField>
        </>
      )}
      <FormField
        control={control}
        name="target_version"
        label="Target version"
        required
        hint={`From ${released.minShell} to ${released.recommendedShell}.`}
      >
        {(field) => (
          <Input {...field} placeholder={released.recommendedShell} autoComplete="off" className="w-40" />
        )}
      </FormField>
      <FormField control={control} name="reason" label="Reason (audited)">
        {(field) => <Textarea {...field} rows={3} placeholder="Hotfix for sync queue freeze" />}
      </FormField>
      <p className="text-muted-foreground text-sm">
        Terminals will show a 5-minute countdown to the cashier before the standalone updater installs.
        Offline queue is flushed and snapshotted before the swap — sync is never broken by an update.
      </p>
    </RecordForm>
  )
}
