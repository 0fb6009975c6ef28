import { SerialCapture } from '@/inventory/lines/SerialCapture'
import { counted } from '@/shared/counted'
import { figure } from '@/shared/officeText'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  captureMissing,
  type MissingSerials,
  missingUnitsSchema,
  SHOWS_UNITS,
  withSerials,
} from './unitRegister'

interface BackfillFormProps {
  branchId: string
  gap: MissingSerials
}

/** The serial numbers of goods that lay in the store before anybody took numbers down. */
export function BackfillForm({ branchId, gap }: BackfillFormProps) {
  const { product_name, branch_qty, live_units, missing, grv_line_id } = gap
  const form = useRecordForm({
    schema: missingUnitsSchema,
    record: {},
    save: captureMissing(branchId, gap),
    success: `Captured ${counted(missing, 'serial')}`,
    failure: 'Failed to backfill serials',
    refresh: SHOWS_UNITS,
  })
  const units = form.watch('units')
  return (
    <RecordForm
      form={form}
      title={`Capture missing serials — ${product_name}`}
      saveLabel={`Backfill ${counted(missing, 'serial')}`}
      incomplete={units.length < missing}
    >
      <p>
        On-hand stock is {figure(branch_qty)}, but only {counted(live_units, 'live serial unit')} on file.
        Enter the {counted(missing, 'missing serial number')}.
        {grv_line_id && ' They will be linked to the originating GRV line.'}
      </p>
      <SerialCapture
        label="Serial number"
        serials={units.map(({ serial_number }) => serial_number)}
        wanted={missing}
        onChange={(serials) => form.setValue('units', withSerials(units, serials), { shouldDirty: true })}
      />
    </RecordForm>
  )
}
