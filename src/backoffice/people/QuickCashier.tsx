import { callServerFunction } from '@/core/serverFunctions'
import { failureText } from '@/shared/failures/failures'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PinField } from './PinField'
import { tellTills } from './tellTills'
import { quickCashierSchema } from './userForms'

/** What spares a cashier the manager's PIN at the till. */
const CAPABILITIES = [
  { name: 'mayCashUp', label: 'Can cash up', permission: 'cash_off' },
  { name: 'mayVoid', label: 'Can void sales', permission: 'void_transactions' },
  { name: 'mayRefund', label: 'Can refund', permission: 'return_item' },
  { name: 'mayDiscount', label: 'Can apply discount', permission: 'discount_invoice' },
] as const

export function QuickCashier({ tenantId, branchId }: { tenantId: string; branchId: string }) {
  const form = useRecordForm({
    schema: quickCashierSchema,
    record: {
      fullName: '',
      waiterCode: '',
      mayCashUp: false,
      mayVoid: false,
      mayRefund: false,
      mayDiscount: false,
    },
    async save({ id, values }) {
      const { fullName, waiterCode } = values
      const { userId } = await callServerFunction('invite-staff', {
        id,
        fullName,
        role: 'cashier',
        customerId: tenantId,
        branchId,
        waiterCode,
      })
      const permissions = CAPABILITIES.filter(({ name }) => values[name]).map(({ permission }) => permission)
      if (permissions.length > 0) await giveCapabilities(userId, permissions)
    },
    success: (_, { values }) => ({
      title: `Cashier "${values.fullName}" created`,
      description: `PIN: ${values.waiterCode}`,
    }),
    onSaved: () => void tellTills({ tenantId, branchId }),
  })
  const { control } = form

  /** The cashier stands all the same, so this is no reason to say that he wasn't created. */
  async function giveCapabilities(userId: string, permissions: string[]) {
    try {
      await callServerFunction('set-user-permissions', {
        user_id: userId,
        customer_id: tenantId,
        branch_id: branchId,
        permissions,
        apply_to_all_branches: false,
      })
    } catch (error) {
      notify.warning('The capabilities were not saved', {
        description: `${failureText(error)} Give them under "Permissions" in the cashier's row.`,
      })
    }
  }

  return (
    <RecordForm
      form={form}
      title="Quick add cashier"
      subtitle="No email needed. Name + PIN only — perfect for fast hiring at busy stores."
      saveLabel="Create cashier"
      savingLabel="Creating..."
    >
      <FormField control={control} name="fullName" label="Cashier name" required>
        {(field) => <Input {...field} placeholder="e.g. Sipho Dube" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="waiterCode" label="Login PIN (4–6 digits)" required>
        {(field) => <PinField {...field} digits={6} placeholder="••••" hidden />}
      </FormField>
      <fieldset className="grid gap-3 rounded-md border p-3">
        <legend className="px-1 text-muted-foreground text-xs">Capabilities</legend>
        {CAPABILITIES.map(({ name, label }) => (
          <FormSwitch key={name} control={control} name={name} label={label} />
        ))}
        <p className="text-muted-foreground text-xs">
          Voids and refunds that are left off need a manager’s PIN at the till, and so do discounts above 20%.
        </p>
      </fieldset>
    </RecordForm>
  )
}
