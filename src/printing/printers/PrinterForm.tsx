import { useQuery } from '@tanstack/react-query'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type BranchPrinter, isKitchenPrinter, isSlipPrinter } from '../branchPrinters'
import {
  connectionChoices,
  hasSystemName,
  isNetworkPrinter,
  MAX_COPIES,
  modelChoices,
  NEW_PRINTER,
  printerSchema,
  savePrinter,
  stationsOf,
  terminalsOf,
  typeChoices,
} from './printerRecord'
import { SystemPrinterField } from './SystemPrinterField'

interface PrinterFormProps {
  branchId: string
  /** Null for a new one. */
  printer: BranchPrinter | null
}

export function PrinterForm({ branchId, printer }: PrinterFormProps) {
  const form = useRecordForm({
    schema: printerSchema,
    record: printer ?? NEW_PRINTER,
    save: savePrinter(branchId),
    success: printer ? 'Printer updated' : 'Printer added',
  })
  const { control } = form
  const { data: stations = [] } = useQuery(stationsOf(branchId))
  const { data: terminals = [] } = useQuery(terminalsOf(branchId))
  const shown = { printer_type: form.watch('printer_type'), connection_type: form.watch('connection_type') }
  const model = form.watch('model')
  const isReceipt = isSlipPrinter(shown)
  const isKitchen = isKitchenPrinter(shown)
  return (
    <RecordForm
      form={form}
      title={printer ? 'Edit Printer' : 'Add Printer'}
      saveLabel={printer ? 'Update Printer' : 'Add Printer'}
    >
      <FormField control={control} name="name" label="Printer Name" required>
        {(field) => <Input {...field} placeholder="e.g. Kitchen Printer 1" />}
      </FormField>
      <FormField control={control} name="printer_type" label="Type">
        {(field) => <Select {...field} options={typeChoices(printer?.printer_type)} />}
      </FormField>
      <FormField control={control} name="connection_type" label="Connection">
        {(field) => <Select {...field} options={connectionChoices(printer?.connection_type)} />}
      </FormField>
      <FormField
        control={control}
        name="model"
        label="Model"
        hint={
          isNetworkPrinter(shown) &&
          model &&
          !/epson/i.test(model) &&
          'By its address only an Epson with ePOS prints. Choose its model, or another connection.'
        }
      >
        {(field) => (
          <Select {...field} options={modelChoices(printer?.model)} placeholder="Generic ESC/POS" />
        )}
      </FormField>
      {isNetworkPrinter(shown) && (
        <div className="grid grid-cols-[1fr_7rem] gap-4">
          <FormField control={control} name="ip_address" label="IP Address" required>
            {(field) => <Input {...field} placeholder="192.168.1.100" />}
          </FormField>
          <FormField control={control} name="port" label="Port">
            {(field) => <NumberField {...field} decimals={0} placeholder="9100" />}
          </FormField>
        </div>
      )}
      {hasSystemName(shown) && (
        <FormField control={control} name="qz_printer_name" label="OS Printer">
          {(field) => <SystemPrinterField {...field} />}
        </FormField>
      )}
      {isKitchen && (
        <FormField control={control} name="assigned_station_id" label="Kitchen Station">
          {(field) => (
            <Select
              {...field}
              options={[{ value: '', label: 'None: for all stations without a printer' }, ...stations]}
              placeholder="Select station"
            />
          )}
        </FormField>
      )}
      {(isReceipt || isKitchen) && (
        <FormField control={control} name="assigned_terminal_id" label="Assigned Terminal">
          {(field) => (
            <Select
              {...field}
              options={[{ value: '', label: 'None: for all terminals' }, ...terminals]}
              placeholder="Select terminal"
            />
          )}
        </FormField>
      )}
      {isReceipt && (
        <FormField
          control={control}
          name="receipt_copies"
          label="Receipt Copies"
          hint={`Number of identical copies to print for each invoice/receipt (1–${MAX_COPIES}). Use 2 to print a merchant copy and a customer copy. Copies after the first are labelled "CUSTOMER COPY".`}
        >
          {(field) => <NumberField {...field} decimals={0} min={1} max={MAX_COPIES} />}
        </FormField>
      )}
      <FormSwitch control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}
