import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { LookupField, type LookupOption } from '@/ui/fields/LookupField'
import { NumberField } from '@/ui/fields/NumberField'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { findCandidates } from './agents'

const USUAL_CHATS = 5
const MOST_CHATS = 20

export function AddAgentDialog({ onClose }: { onClose: () => void }) {
  const [id] = useState(newId)
  const [person, setPerson] = useState<LookupOption | null>(null)
  const [chats, setChats] = useState<number | null>(USUAL_CHATS)
  const isPossible = chats !== null && chats >= 1 && chats <= MOST_CHATS
  const adding = useSave(
    async (agent: { user_id: string; max_concurrent_chats: number }) => {
      const { error } = await backendClient.from('support_agents').insert({ id, ...agent })
      // An attempt without an answer has added him, or somebody else has.
      if (error && error.code !== '23505') throw error
    },
    {
      success: { title: 'Success', description: 'Support agent added successfully' },
      failure: { title: 'Error', description: 'Failed to add support agent' },
      refresh: ['support_agents'],
      onSaved: onClose,
    },
  )
  function add() {
    if (!person) notify.error('Error', { description: 'Please select a user' })
    else if (isPossible) adding.mutate({ user_id: person.value, max_concurrent_chats: chats })
  }
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Add Support Agent</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Field label="Select User">
            {(aria) => (
              <LookupField
                {...aria}
                autoFocus
                placeholder="Choose a user"
                shown={person?.label ?? ''}
                onChoose={setPerson}
                queryKey={['support_agents', 'candidates']}
                search={findCandidates}
              />
            )}
          </Field>
          <Field label="Max Concurrent Chats">
            {(aria) => (
              <NumberField
                {...aria}
                value={chats}
                onValueChange={setChats}
                min={1}
                max={MOST_CHATS}
                decimals={0}
              />
            )}
          </Field>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={adding.isPending || !isPossible} onClick={add}>
            Add Agent
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
