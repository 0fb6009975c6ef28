/*
 * Shows the form for one new register row, in one of three ways: blank, filled from the row it
 * corrects, or filled from a stock movement that lacks its buyer. The register type picks the
 * schema and the goods fields, and original or movement picks the starting values and what is
 * locked. On save, saveEntry gets the ids of the movement and of the corrected row beside the
 * values, which ties the new row to them. Queries that show entries are refreshed afterwards.
 */
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  DIRECTIONS,
  entrySchema,
  type Movement,
  newEntry,
  REGISTER_TYPES,
  type RegisterEntry,
  type RegisterType,
  SHOWS_ENTRIES,
  SIGNATURE_MODES,
  type Store,
  saveEntry,
  toEntryForm,
} from './registers'

/**
 * Leave out both original and movement for a blank entry. Where both are given, the starting
 * values and the wording come from original.
 */
type RegisterEntryFormProps = {
  store: Store
  /**
   * Decides the schema, the register that is saved to, and whether ammunition fields or GOODS are
   * shown.
   */
  type: RegisterType
  /** The row that this one corrects. */
  original?: RegisterEntry
  /** A sale whose buyer nobody has named. What the system knows of it is filled in. */
  movement?: Movement
}

/**
 * Field names with their labels, for every register but ammunition. The names must be fields of
 * the entry form; "as const" keeps them as literals, so that the compiler can check them against
 * it.
 */
const GOODS = [
  ['make', 'Make'],
  ['model', 'Model'],
  ['calibre', 'Calibre'],
  ['serial_numbers', 'Serial number'],
] as const

/**
 * Asked for in every register, ammunition included.
 */
const PARTY = [
  ['party_full_names', 'Counterparty full names'],
  ['party_surname', 'Counterparty surname'],
  ['party_id_number', 'SA ID / passport'],
  ['party_registration_no', 'Registration number'],
] as const

/** Adds a row. Nobody changes one: a wrong row gets another that stands in its place. */
export function RegisterEntryForm({ store, type, original, movement }: RegisterEntryFormProps) {
  // A correction starts from a copy of the old row, but the reason, the recorder and the signature
  // mode belong to the new row and are reset. The date goes back to the day of the event where one
  // is kept: a row entered on 20 June for something that happened on 18 June opens with 18 June. A
  // movement likewise brings its own day. The schema is told whether this is a correction, by the
  // same condition that shows the reason field below.
  const form = useRecordForm({
    schema: entrySchema(type, original !== undefined),
    record: original
      ? {
          ...toEntryForm(original),
          correction_reason: null,
          recorded_by_name: null,
          signature_mode: 'wet_ink',
          entry_date: original.happened_on ?? original.entry_date,
        }
      : movement
        ? { ...toEntryForm(movement), entry_date: movement.happened_on }
        : newEntry(),
    save: saveEntry(store, type, {
      source_event_id: movement?.source_event_id,
      supersedes_entry_id: original?.id,
    }),
    success: original
      ? 'Correction filed — original row is preserved and shown struck through.'
      : 'Entry recorded',
    refresh: SHOWS_ENTRIES,
  })
  const { control } = form
  // Date and direction come from the movement and are locked, so that the row can't contradict it.
  // The goods and the counterparty stay open for typing.
  const isKnown = movement !== undefined
  // Ammunition is entered by calibre, make and a whole number of cartridges from 0 up, in fields
  // of its own (ammo_*), while the other registers use the GOODS fields. Switching the type
  // therefore changes which columns of the row are filled.
  return (
    <RecordForm
      form={form}
      title={
        original
          ? `Correct entry #${original.entry_seq}`
          : `Add manual entry — ${REGISTER_TYPES.find(({ value }) => value === type)?.label}`
      }
      subtitle={
        original
          ? 'The original row is preserved (Reg 37(6)–(7)). This creates a new superseding row linked to it.'
          : 'Entry becomes permanent on save. Corrections must be added as a new superseding row.'
      }
      saveLabel={original ? 'File correction' : 'Save entry'}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="entry_date" label="Date" required>
          {(field) => <DateField {...field} disabled={isKnown} />}
        </FormField>
        <FormField control={control} name="direction" label="Direction">
          {(field) => <Select {...field} options={DIRECTIONS} disabled={isKnown} />}
        </FormField>
        {type === 'stock_ammunition' ? (
          <>
            <FormField control={control} name="ammo_calibre" label="Calibre" required>
              {(field) => <Input {...field} autoComplete="off" />}
            </FormField>
            <FormField control={control} name="ammo_make" label="Make">
              {(field) => <Input {...field} autoComplete="off" />}
            </FormField>
            <FormField
              control={control}
              name="ammo_quantity"
              label={original ? 'Corrected quantity' : 'Quantity'}
              hint="In cartridges"
              required
            >
              {(field) => <NumberField {...field} min={0} decimals={0} />}
            </FormField>
          </>
        ) : (
          GOODS.map(([name, label]) => (
            <FormField key={name} control={control} name={name} label={label}>
              {(field) => <Input {...field} autoComplete="off" />}
            </FormField>
          ))
        )}
      </div>
      <div className="grid gap-4 sm:grid-cols-2">
        {PARTY.map(([name, label]) => (
          <FormField key={name} control={control} name={name} label={label}>
            {(field) => <Input {...field} autoComplete="off" />}
          </FormField>
        ))}
        <FormField control={control} name="recorded_by_name" label="Recorded by">
          {(field) => <Input {...field} autoComplete="off" placeholder="You" />}
        </FormField>
        <FormField control={control} name="signature_mode" label="Signature mode">
          {(field) => <Select {...field} options={SIGNATURE_MODES} />}
        </FormField>
      </div>
      {original && (
        <FormField control={control} name="correction_reason" label="Reason (required)">
          {(field) => <Textarea {...field} rows={3} />}
        </FormField>
      )}
    </RecordForm>
  )
}
