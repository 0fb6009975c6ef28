/*
 * Edits an existing branch on up to three tabs under one record form. The details tab is bound to
 * the form and saved through saveBranch, while online ordering and the sandbox are drawn in its
 * place and save by themselves. That is why the form turns read-only as soon as another tab is
 * shown. Leaving passes two checks, first that of the ordering tab and then that of the form.
 * Switching a branch off asks beforehand, but only changes the form until it is saved.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useCallback, useRef, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { Row } from '@/core/writes'
import { OnlineOrderingForm } from '@/online/app/OnlineOrderingForm'
import { Field } from '@/ui/fields/Field'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { FormSection } from '@/ui/page/Section'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { BranchSandboxToggle } from '../sandbox/BranchSandboxToggle'
import { mayDeactivate } from './askAboutBranch'
import { ContactFields, type DetailsControl, LegalFields, ThreeWay } from './BranchFields'
import {
  branchSchema,
  KDS_USE,
  LISTS_OF_BRANCHES,
  STOCK_KEEPERS,
  saveBranch,
  WITHOUT_STOCK,
} from './branches'

interface BranchFormProps {
  /**
   * The stored row. It fills the form and is also what switchTo compares with, so it has to stay
   * the saved state and not the edited one.
   */
  branch: Row<'branches'>
  /**
   * Also swaps the title for the branch's name. The ordering tab gets it as 'said', beside an
   * alert that already tells who manages those settings.
   */
  readOnly: boolean
}

export function BranchForm({ branch, readOnly }: BranchFormProps) {
  const [tab, setTab] = useState('details')
  const { isGlobalAdmin } = usePortalContext()
  const form = useRecordForm({
    schema: branchSchema,
    record: branch,
    save: saveBranch,
    success: 'Branch updated successfully',
    failure: 'Failed to update branch',
    refresh: LISTS_OF_BRANCHES,
  })
  // The shared fields are typed by BranchDetails and this form by its schema. The cast silences
  // the compiler about any difference, so a column renamed on one side has to be renamed by hand
  // on the other.
  const control = form.control as unknown as DetailsControl
  // Serves the sandbox toggle, which saves outside this form. Query keys match by their beginning,
  // so invalidating ['branches'] reaches the company's list and the opened record alike.
  const client = useQueryClient()

  // Null means that there is nothing to ask. The ref is handed to OnlineOrderingForm as its guard
  // and read only at the moment of leaving, so a guard set after the last render still counts.
  const orderingGuard = useRef<(() => Promise<boolean>) | null>(null)
  const mayLeaveOrdering = useCallback(async () => !orderingGuard.current || orderingGuard.current(), [])
  const { mayLeave: mayLeaveForm } = form
  // The ordering guard is asked first, and its refusal ends the matter without asking the form.
  // Taking mayLeaveForm out of the form lets this callback depend on that function alone and not
  // on the whole form object.
  const mayLeave = useCallback(
    async () => (await mayLeaveOrdering()) && mayLeaveForm(),
    [mayLeaveOrdering, mayLeaveForm],
  )

  // Saves nothing: the new value waits in the form until the user presses Update Branch.
  async function switchTo(isActive: boolean) {
    try {
      // Asks only when a branch stored as active is switched off. One stored as archived may be
      // switched on and off again before saving without a question, since that merely returns to
      // what is stored.
      if (!isActive && branch.is_active && !(await mayDeactivate(branch))) return
      // Without shouldDirty, setValue would change the value but not mark the field as changed.
      form.setValue('is_active', isActive, { shouldDirty: true })
    } catch (error) {
      // If the check itself fails, the error is shown and the switch stays where it was, because
      // setValue comes after the awaited answer.
      notify.error(error)
    }
  }

  // A change of tab asks only the ordering guard. The details form is held by this component,
  // above the tabs, so moving to another tab does not close it and its own question is kept for
  // leaving the record.
  return (
    <Tabs
      value={tab}
      onValueChange={async (next) => (await mayLeaveOrdering()) && setTab(next)}
      className="contents"
    >
      <RecordForm
        form={{ ...form, mayLeave }}
        title={readOnly ? branch.name : 'Edit Branch'}
        subtitle={!readOnly && branch.name}
        state={!branch.is_active && <State>Archived</State>}
        // The other tabs save by themselves.
        readOnly={readOnly || tab !== 'details'}
        saveLabel="Update Branch"
        savingLabel="Updating..."
        tabs={
          <TabsList>
            <TabsTrigger value="details">Details</TabsTrigger>
            <TabsTrigger value="online">Online ordering</TabsTrigger>
            {isGlobalAdmin && <TabsTrigger value="sandbox">Sandbox</TabsTrigger>}
          </TabsList>
        }
        instead={
          tab === 'online' ? (
            <>
              {readOnly && (
                <Alert
                  title="Online ordering & collection scheduling is managed by head office."
                  className="mb-4"
                />
              )}
              <OnlineOrderingForm branchId={branch.id} readOnly={readOnly && 'said'} guard={orderingGuard} />
            </>
          ) : (
            tab === 'sandbox' && (
              <BranchSandboxToggle
                branchId={branch.id}
                branchName={branch.name}
                isSandbox={branch.is_sandbox}
                onChanged={() => client.invalidateQueries({ queryKey: ['branches'] })}
              />
            )
          )
        }
      >
        <FormSection title="Basic Information">
          <ContactFields control={control} />
          <FormField control={form.control} name="latitude" label="Latitude" className="sm:col-span-3">
            {(field) => (
              <NumberField {...field} min={-90} max={90} decimals={6} trimZeros placeholder="-25.782500" />
            )}
          </FormField>
          <FormField control={form.control} name="longitude" label="Longitude" className="sm:col-span-3">
            {(field) => (
              <NumberField {...field} min={-180} max={180} decimals={6} trimZeros placeholder="28.275700" />
            )}
          </FormField>
          <p className="text-muted-foreground text-xs sm:col-span-6">
            Optional. Used by the customer mobile app to show this store on a map and sort by nearest. Leave
            blank if unknown.
          </p>
        </FormSection>
        <LegalFields
          control={control}
          isRegistered={form.watch('is_vat_registered') === true}
          leaveOpen="blank = inherit from client"
        />
        <FormSection title="Stock Management">
          <FormField
            control={form.control}
            name="stock_management_type"
            label="Who manages inventory?"
            hint="Determines who can receive stock, do stocktakes, and approve purchase orders for this branch."
            className="sm:col-span-6"
          >
            {(field) => <Select {...field} options={STOCK_KEEPERS} />}
          </FormField>
        </FormSection>
        <FormSection title="Stock Enforcement">
          <FormField
            control={form.control}
            name="stock_enforcement"
            label="When an item is out of stock at POS"
            className="sm:col-span-6"
          >
            {(field) => <Select {...field} options={WITHOUT_STOCK} />}
          </FormField>
        </FormSection>
        <FormSection title="Kitchen Display (KDS)">
          <FormField control={form.control} name="uses_kds" label="KDS usage" className="sm:col-span-6">
            {({ ref, ...field }) => <ThreeWay {...field} labels={KDS_USE} />}
          </FormField>
        </FormSection>
        <FormSection title="Status">
          <Field
            inline
            label="Active"
            hint={!form.watch('is_active') && 'Branch will be hidden from POS and dropdowns'}
            className="sm:col-span-6"
          >
            {(aria) => <Switch {...aria} checked={form.watch('is_active')} onCheckedChange={switchTo} />}
          </Field>
        </FormSection>
      </RecordForm>
    </Tabs>
  )
}
