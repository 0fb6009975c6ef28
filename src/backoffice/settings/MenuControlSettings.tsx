import { useQueryClient } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { type Row, updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import { Alert } from '@/ui/page/Alert'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { type RecordChange, useRecordForm } from '@/ui/record/useRecordForm'
import { readOwnCompany } from './ownCompany'

const TITLE = 'Menu Control'

const schema = z.object({ menu_control_level: z.string() })

/** There are two levels only, so the last word counts. */
const save = ({ id, changes }: RecordChange<z.output<typeof schema>>) =>
  updateExpected('customers', id, {}, changes)

export default function MenuControlSettings() {
  const { tenantId } = usePortalContext().context
  const userId = useAuth().user?.id
  if (!tenantId || !userId) return null
  return (
    <RecordPage
      id={tenantId}
      name="company"
      title={TITLE}
      queryKey={['customers', userId]}
      read={(id) => readOwnCompany(id, userId)}
    >
      {(found) => found && <MenuControlForm {...found} />}
    </RecordPage>
  )
}

function MenuControlForm({ company, mayChange }: { company: Row<'customers'>; mayChange: boolean }) {
  const client = useQueryClient()
  const saved = company.menu_control_level ?? 'branch'
  const form = useRecordForm({
    schema,
    record: { ...company, menu_control_level: saved },
    save,
    success: 'Menu control level updated',
    onSaved: () => client.invalidateQueries({ queryKey: ['menu-lock'] }),
  })
  const chosen = form.watch('menu_control_level')
  return (
    <RecordForm
      form={form}
      title={TITLE}
      subtitle="Decide whether each branch self-manages its menu, prices, and POS layout, or whether Head Office controls it for every branch."
      readOnly={!mayChange}
      saveLabel="Save changes"
    >
      {!mayChange && (
        <Alert title="Read-only">
          You do not have permission to change the menu control level. Contact a customer administrator.
        </Alert>
      )}
      <FormField control={form.control} name="menu_control_level" label="Menu & Pricing Control">
        {({ ref, onBlur, ...field }) => (
          <RadioGroup {...field} className="gap-4">
            <RadioItem
              value="branch"
              hint="Each store manages its own products, prices, and POS button layout. Best for independent locations."
            >
              Branch-controlled
            </RadioItem>
            <RadioItem
              value="franchisor"
              hint="Head Office manages products, per-branch prices, and POS layouts for every store. Branches become read-only."
            >
              Franchisor-controlled
            </RadioItem>
          </RadioGroup>
        )}
      </FormField>
      {chosen === 'franchisor' && saved !== 'franchisor' && (
        <Alert variant="destructive" title="Branches will lose edit access">
          <p>
            All branches will become read-only for products, prices, availability and POS button layouts. Use{' '}
            <b>Menus</b> to push changes from Head Office.
          </p>
        </Alert>
      )}
      {chosen === 'branch' && saved === 'franchisor' && (
        <Alert title="Branches will regain control">
          Each branch will once again be able to edit its own prices, availability, and POS layout. Existing
          per-branch overrides will remain in place.
        </Alert>
      )}
    </RecordForm>
  )
}
