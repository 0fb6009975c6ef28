import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { accountOptions, postingAccountsOf } from '../ledger/accounts'
import {
  type BankRule,
  bankRuleSchema,
  createBankRule,
  deleteRule,
  MATCH_TYPES,
  rulesOf,
  switchRule,
} from './banking'

/** What the bank writes, and to which account it belongs. */
export function BankRules({ bookId }: { bookId: string }) {
  const { data: rules, error, refetch } = useQuery(rulesOf(bookId))
  const { data: accounts } = useQuery(postingAccountsOf(bookId))
  const [isAdding, setAdding] = useState(false)
  const switching = useSave(switchRule, { refresh: ['bank_rules'] })
  const deleting = useSave(deleteRule, { success: 'Rule deleted', refresh: ['bank_rules'] })
  const columns = useMemo((): DataColumn<BankRule>[] => {
    const names = new Map(accountOptions(accounts ?? []).map(({ value, label }) => [value, label]))
    return [
      {
        key: 'is_active',
        header: 'Active',
        width: 80,
        sortable: false,
        cell: (rule) => (
          <Switch
            aria-label={`${rule.name} is active`}
            checked={rule.is_active}
            onCheckedChange={() => switching.mutate(rule)}
          />
        ),
      },
      { key: 'name', header: 'Name', searchable: true },
      {
        key: 'match_value',
        header: 'Match',
        searchable: true,
        hideOnPhone: true,
        cell: ({ match_type, match_value }) =>
          `${MATCH_TYPES.find(({ value }) => value === match_type)?.label ?? match_type} “${match_value}”`,
      },
      {
        key: 'gl_account_id',
        header: 'Posts To',
        value: ({ gl_account_id }) => names.get(gl_account_id) ?? '—',
        hideOnPhone: true,
      },
      { key: 'priority', header: 'Priority', width: 90, numeric: true, hideOnPhone: 'entirely' },
    ]
  }, [accounts, switching.mutate])
  return (
    <>
      <p className="text-muted-foreground">
        Auto-categorize imported transactions by description keywords. The lowest priority is tried first.
      </p>
      <DataTable
        label="Bank Rules"
        named
        name="rules"
        rows={rules}
        error={error}
        onRetry={refetch}
        columns={columns}
        rowMenu={(rule) => [{ label: 'Delete', destructive: true, onSelect: () => deleting.mutate(rule) }]}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            New Rule
          </Button>
        }
        empty={{
          title: 'No rules yet',
          description: 'Add your first to auto-categorize imported transactions.',
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <RuleForm bookId={bookId} />
      </FormDialog>
    </>
  )
}

function RuleForm({ bookId }: { bookId: string }) {
  const { data: accounts = [] } = useQuery(postingAccountsOf(bookId))
  const form = useRecordForm({
    schema: bankRuleSchema,
    record: { match_type: 'contains', priority: 100 },
    save: createBankRule(bookId),
    success: 'Rule created',
    failure: 'Error',
    refresh: ['bank_rules'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Bank Rule" saveLabel="Create Rule">
      <FormField control={control} name="name" label="Rule Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Eskom electricity bill" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="match_type" label="Match Type">
          {(field) => <Select {...field} options={MATCH_TYPES} />}
        </FormField>
        <FormField control={control} name="priority" label="Priority">
          {(field) => <NumberField {...field} min={1} decimals={0} />}
        </FormField>
      </div>
      <FormField control={control} name="match_value" label="Match Value" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. eskom" />}
      </FormField>
      <FormField control={control} name="gl_account_id" label="Post To GL Account" required>
        {(field) => (
          <SearchSelect {...field} placeholder="Select an account" options={accountOptions(accounts)} />
        )}
      </FormField>
    </RecordForm>
  )
}
