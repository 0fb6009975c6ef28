import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2, UserCog } from 'lucide-react'
import { useState } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { deleteRow, updateExpected } from '@/core/writes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { useSave } from '@/ui/record/useSave'
import { AddAgentDialog } from './AddAgentDialog'
import { countAgents, type SupportAgent, supportAgents } from './agents'

const MAXIMA = [1, 3, 5, 10, 15, 20].map((chats) => ({ value: String(chats), label: chats }))
const refresh = ['support_agents']

const COLUMNS: DataColumn<SupportAgent>[] = [
  {
    key: 'name',
    header: 'Name',
    value: ({ profiles }) => profiles?.full_name || 'Unknown',
    sortable: false,
  },
  {
    key: 'email',
    header: 'Email',
    value: ({ profiles }) => profiles?.email,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
  },
  {
    key: 'max_concurrent_chats',
    header: 'Max Concurrent Chats',
    width: 190,
    sortable: false,
    cell: (agent) => <MaximumOf agent={agent} />,
  },
]

/** Who answers chats, and how many at once. */
export default function SupportAgentsPage() {
  const [isAdding, setAdding] = useState(false)
  useTableNews('support-agents-changes', [{ table: 'support_agents' }])
  const { data: number } = useQuery({ queryKey: ['support_agents', 'count'], queryFn: countAgents })
  const switching = useSave(
    ({ id, is_active }: SupportAgent) => updateExpected('support_agents', id, {}, { is_active: !is_active }),
    {
      success: ({ is_active }) => ({
        title: 'Success',
        description: `Agent ${is_active ? 'activated' : 'deactivated'}`,
      }),
      failure: { title: 'Error', description: 'Failed to update agent status' },
      refresh,
    },
  )
  const removing = useSave(({ id }: SupportAgent) => deleteRow('support_agents', id), {
    success: { title: 'Success', description: 'Support agent removed' },
    failure: { title: 'Error', description: 'Failed to remove support agent' },
    refresh,
  })
  return (
    <div className="flex h-full min-h-0 grow flex-col gap-3">
      <PageHeader
        title="Support Agents Management"
        actions={
          <Button onClick={() => setAdding(true)}>
            <Plus /> Add Agent
          </Button>
        }
      />
      <DataTable
        label={`Active Support Agents${number ? ` (${number.active}/${number.all})` : ''}`}
        named
        fill
        source={supportAgents}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        rowButtons={['Deactivate']}
        rowMenu={(agent) => [
          {
            label: agent.is_active ? 'Deactivate' : 'Activate',
            inRow: true,
            onSelect: () => switching.mutate(agent),
          },
          { label: 'Remove', icon: Trash2, destructive: true, onSelect: () => removing.mutate(agent) },
        ]}
        empty={{
          icon: UserCog,
          title: 'No support agents configured',
          description: 'Add your first agent to start.',
        }}
      />
      {isAdding && <AddAgentDialog onClose={() => setAdding(false)} />}
    </div>
  )
}

function MaximumOf({ agent: { id, max_concurrent_chats } }: { agent: SupportAgent }) {
  const changing = useSave(
    (chats: string) => updateExpected('support_agents', id, {}, { max_concurrent_chats: Number(chats) }),
    {
      success: { title: 'Success', description: 'Max concurrent chats updated' },
      failure: { title: 'Error', description: 'Failed to update max chats' },
      refresh,
    },
  )
  return (
    <Select
      aria-label="Max Concurrent Chats"
      className="h-control-sm w-20"
      options={MAXIMA}
      value={String(max_concurrent_chats)}
      placeholder={String(max_concurrent_chats)}
      disabled={changing.isPending}
      onValueChange={(chats) => changing.mutate(chats)}
    />
  )
}
