import { useState } from 'react'
import { ClientSelect } from '@/sales-documents/clients/ClientSelect'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { changeSerialUnitStatus, SET_BY_HAND, type SerialUnit } from './serialUnits'
import { SHOWS_UNITS } from './unitRegister'

interface ChangeUnitStatusProps {
  unit: SerialUnit
  onStatusChanged?: () => void
}

const NOTHING = { status: '', clientId: '', note: '' }

/** For what no document has moved. */
export function ChangeUnitStatus({ unit, onStatusChanged }: ChangeUnitStatusProps) {
  const [change, setChange] = useState(NOTHING)
  const { mutate: record, isPending } = useSave(() => changeSerialUnitStatus(unit, change), {
    success: 'Status updated',
    failure: 'Failed to update status',
    refresh: SHOWS_UNITS,
    onSaved() {
      setChange(NOTHING)
      onStatusChanged?.()
    },
  })
  const isSale = change.status === 'sold'
  return (
    <Section title="Change status">
      <form
        className="grid gap-4"
        onSubmit={(event) => {
          event.preventDefault()
          record()
        }}
      >
        <Field label="New status">
          {(field) => (
            <Select
              {...field}
              placeholder="Pick…"
              options={SET_BY_HAND.filter(({ value }) => value !== unit.status)}
              value={change.status}
              onValueChange={(status) => setChange({ ...change, status, clientId: '' })}
            />
          )}
        </Field>
        {isSale && (
          <Field
            label="Client who bought it"
            hint="A serialised unit cannot reach status “sold” without a counterparty on record. For firearms this is the Reg 37 buyer. Prefer creating a proper sales invoice — this manual path exists only for exceptional corrections."
          >
            {(field) => (
              <ClientSelect
                {...field}
                tenantId={unit.tenant_id}
                placeholder="Search clients by name or code…"
                value={change.clientId}
                onValueChange={(clientId) => setChange({ ...change, clientId })}
              />
            )}
          </Field>
        )}
        {isSale && !change.clientId && (
          <Alert variant="warning">Required: pick the client this unit is being sold to</Alert>
        )}
        <Field label="Note">
          {(field) => (
            <Input {...field} value={change.note} onValueChange={(note) => setChange({ ...change, note })} />
          )}
        </Field>
        <Button
          type="submit"
          className="justify-self-start"
          disabled={isPending || !change.status || (isSale && !change.clientId)}
        >
          Record
        </Button>
      </form>
    </Section>
  )
}
