import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { count } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createBackups } from './backups'

const LONGEST_LABEL = 120
const schema = z.object({ label: z.string().check(z.trim(), z.maxLength(LONGEST_LABEL)) })

/** Nothing tells the page of a finished backup: by then most of them are. */
const LOOK_AGAIN_AFTER_S = [3, 10, 30, 60, 120]

export function CreateBackups() {
  const client = useQueryClient()
  const isOperator = isOperatorRole(useAuth().userRole)
  const [record] = useState({})
  const form = useRecordForm({
    schema,
    record,
    save: ({ values }) => createBackups(values.label),
    success: ({ dispatched, breakdown: { global, customers, branches, terminals } }) => ({
      title: 'Backups Dispatched',
      description: `${count(dispatched)} jobs running in parallel: ${count(global)} global + ${count(customers)} customers + ${count(branches)} branches + ${count(terminals)} terminals. Refresh in ~1–2 min.`,
    }),
    failure: 'Backup Failed',
    refresh: ['system_backups'],
    onSaved() {
      for (const seconds of LOOK_AGAIN_AFTER_S) {
        setTimeout(() => client.invalidateQueries({ queryKey: ['system_backups'] }), seconds * 1_000)
      }
    },
  })
  return (
    <RecordForm
      form={form}
      title="Create Full System Backup"
      saveLabel="Backup Everything"
      savingLabel="Starting..."
    >
      <p className="text-pretty">
        Creates a complete set of backups: {isOperator && '1 global + '}1 per client + 1 per store + 1 per
        terminal
        {!isOperator && ' that you administer'}. They are made in the background, and each appears in the list
        when it is complete.
      </p>
      <FormField control={form.control} name="label" label="Backup Label (optional)">
        {(field) => (
          <Input
            {...field}
            maxLength={LONGEST_LABEL}
            placeholder="e.g. Pre-update snapshot, Weekly backup..."
            autoComplete="off"
          />
        )}
      </FormField>
    </RecordForm>
  )
}
