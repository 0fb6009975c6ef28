import { useQueryClient } from '@tanstack/react-query'
import { LoaderCircle, Shield } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { createBackups } from './backups'

const LONGEST_LABEL = 120

/** Nothing tells the page of a finished backup: by then most of them are. */
const LOOK_AGAIN_AFTER_S = [3, 10, 30, 60, 120]

export function CreateBackups() {
  const client = useQueryClient()
  const isOperator = isOperatorRole(useAuth().userRole)
  const [label, setLabel] = useState('')
  const creating = useSave(() => createBackups(label.trim()), {
    success: ({ dispatched, breakdown: { global, customers, branches, terminals } }) => ({
      title: 'Backups Dispatched',
      description: `${count(dispatched)} jobs running in parallel: ${count(global)} global + ${count(customers)} customers + ${count(branches)} branches + ${count(terminals)} terminals. Refresh in ~1–2 min.`,
    }),
    failure: 'Backup Failed',
    refresh: ['system_backups'],
    onSaved() {
      setLabel('')
      for (const seconds of LOOK_AGAIN_AFTER_S) {
        setTimeout(() => client.invalidateQueries({ queryKey: ['system_backups'] }), seconds * 1_000)
      }
    },
  })
  return (
    <Section
      title="Create Full System Backup"
      icon={Shield}
      note={
        <>
          Creates a complete set of backups: {isOperator && <strong>1 global + </strong>}
          <strong>1 per client</strong> + <strong>1 per store</strong> + <strong>1 per terminal</strong>
          {!isOperator && ' that you administer'}. Jobs run in parallel in the background — the list refreshes
          as each snapshot finishes (usually within 1–2 minutes).
        </>
      }
    >
      <form
        className="flex flex-wrap items-end gap-3"
        onSubmit={(event) => {
          event.preventDefault()
          creating.mutate()
        }}
      >
        <Field label="Backup Label (optional)" className="w-96 max-sm:w-full">
          {(aria) => (
            <Input
              {...aria}
              value={label}
              onChange={(event) => setLabel(event.target.value)}
              maxLength={LONGEST_LABEL}
              placeholder="e.g. Pre-update snapshot, Weekly backup..."
              autoComplete="off"
            />
          )}
        </Field>
        <Button type="submit" disabled={creating.isPending} className="max-sm:w-full">
          {creating.isPending && <LoaderCircle className="animate-spin" />}
          {creating.isPending ? 'Creating all backups…' : 'Backup Everything'}
        </Button>
      </form>
    </Section>
  )
}
