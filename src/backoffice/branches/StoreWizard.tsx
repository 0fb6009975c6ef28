/*
 * Walks the user through five steps that fill one setup object, then creates the store with its
 * terminals and staff in a single save. The steps hold no data of their own: each gets the setup
 * and reports partial changes, which the wizard merges. Moving on runs a check over the steps up
 * to the present one and jumps back to the first that is wrong. If the store is created but some
 * additions are refused, the wizard stays on the last step and lists them until the user goes on.
 */
import { ClipboardCheck, Monitor, Plus, Settings2, Store, Users, X } from 'lucide-react'
import { useState } from 'react'
import { StepButtons } from '@/catalogue/import/StepButtons'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { StepStrip } from '@/dayend/wizard/StepStrip'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Progress } from '@/ui/figures/Progress'
import { useCard } from '@/ui/ground'
import { Alert } from '@/ui/page/Alert'
import { Facts } from '@/ui/page/Facts'
import { PageHeader } from '@/ui/page/PageHeader'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { LISTS_OF_BRANCHES, OWNERSHIP } from './branches'
import {
  firstWrongStep,
  hired,
  isMailAddress,
  MOST_TERMINALS,
  newSetup,
  newStaffMember,
  openStore,
  type StaffMember,
  type StoreSetup,
} from './storeSetup'

/**
 * The order matters beyond display: the position is the step number, and goOn compares it with the
 * number firstWrongStep returns. Moving a step means adjusting that function too. The components
 * are declared further down, which works because function declarations are hoisted.
 */
const STEPS = [
  { title: 'Store Details', Icon: Store, Content: DetailsStep },
  { title: 'Operations', Icon: Settings2, Content: OperationsStep },
  { title: 'Terminals', Icon: Monitor, Content: TerminalsStep },
  { title: 'Staff', Icon: Users, Content: StaffStep },
  { title: 'Review', Icon: ClipboardCheck, Content: ReviewStep },
] as const

/**
 * The values are what the setup stores; the labels are used again by the review step.
 * OperationsStep compares against 'client_managed' for its hint.
 */
const STOCK = [
  { value: 'client_managed', label: 'Client (HQ) Managed' },
  { value: 'branch_managed', label: 'Branch Managed' },
] as const

const ROLES = [
  { value: 'branch_manager', label: 'Manager' },
  { value: 'branch_user', label: 'Staff' },
] as const

/**
 * The wizard does not navigate by itself; where to go afterwards is up to the caller.
 */
interface StoreWizardProps {
  /**
   * Called when everything was added, or when the user accepts the refusals.
   */
  onComplete: () => void
  /**
   * Offered on the first step only; later steps show Back instead.
   */
  onCancel: () => void
}

/** A new store with its tills and its people, in one go. */
export default function StoreWizard({ onComplete, onCancel }: StoreWizardProps) {
  const { tenantId } = usePortalContext().context
  // Passing the function makes React call it for the first render only, so this object stays the
  // same for the wizard's lifetime and can serve as the mark for "nothing changed".
  const [untouched] = useState(newSetup)
  const [setup, setSetup] = useState(untouched)
  // Compares by identity, not by content. Any change makes a new object, so text typed and then
  // deleted still counts as unsaved work.
  const { letGo } = useLeaveGuard(setup !== untouched)
  // Counts from zero; the progress bar adds one, so the first step shows as 1 of 5.
  const [step, setStep] = useState(0)
  // The highest step reached through Next. Going back does not lower it.
  const [furthest, setFurthest] = useState(0)
  // Turned on when Next first finds a wrong step and not turned off again, so from then on mail
  // errors follow the typing.
  const [isChecked, setIsChecked] = useState(false)
  // What could not be added although the store itself was created.
  const [refusals, setRefusals] = useState<string[]>([])
  // The assertion only satisfies the type checker: the wizard has to be opened with a tenant in
  // the portal context.
  const opening = useSave(() => openStore(tenantId!, setup), {
    failure: 'The store is not complete yet',
    refresh: [...LISTS_OF_BRANCHES, 'franchise-counts'],
    // A save that succeeds may still bring refusals. Only an empty list closes the wizard;
    // otherwise it stays open so that they can be read.
    onSaved(refused) {
      setRefusals(refused)
      if (refused.length === 0) finish()
    },
    // Claims full success only when nothing was refused; otherwise it says just that the store is
    // open, and the alert lists the rest.
    success: (refused) => (refused.length === 0 ? 'Store onboarded successfully!' : `${setup.name} is open`),
  })
  // The guard is released first, because the setup still differs from the untouched one and
  // leaving would count as abandoning changes.
  function finish() {
    letGo()
    onComplete()
  }
  const card = useCard()
  // Spaces alone do not count as a name or code. Without both, Next is disabled on whichever step
  // is showing.
  const isNamed = setup.name.trim() !== '' && setup.code.trim() !== ''
  const isLast = step === STEPS.length - 1
  const { title, Icon, Content } = STEPS[step]!
  // Only faults on this step or an earlier one hold the user up. Suppose firstWrongStep gives 3,
  // the staff step: from step 0 the user still moves on to 1, but from the review, step 4, the
  // wizard returns to 3 and shows the errors instead of saving.
  function goOn() {
    const wrong = firstWrongStep(setup)
    if (wrong !== undefined && wrong <= step) {
      setIsChecked(true)
      setStep(wrong)
    } else if (isLast) {
      opening.mutate()
    } else {
      setStep(step + 1)
      // After reaching step 4 and going back to 1, Next leads to 2 while furthest stays at 4.
      setFurthest(Math.max(furthest, step + 1))
    }
  }

  // Once named, the strip gets at least 1 as done, even before Next was pressed; without a name it
  // gets 0 however far the user had come. Steps opened from the strip bypass goOn, which is why
  // its check covers earlier steps as well. The form's noValidate leaves mail errors to the fields
  // instead of the browser.
  return (
    <div className="max-w-[46rem]">
      <PageHeader title="Create Store" />
      <StepStrip
        titles={STEPS.map(({ title }) => title)}
        current={step}
        done={isNamed ? Math.max(furthest, 1) : 0}
        onOpen={setStep}
      />
      <Progress label="Create Store" value={step + 1} max={STEPS.length} className="mt-3" />
      <form
        noValidate
        className={cn('mt-4 grid gap-4', card)}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // Repeats the submit button's condition, so that no submit event can start a second save
          // while one is running.
          if (isNamed && !opening.isPending) goOn()
        }}
      >
        <h2 className="flex items-center gap-2 font-semibold">
          <Icon aria-hidden className="size-4 text-primary" />
          {title}
        </h2>
        <Content
          setup={setup}
          isChecked={isChecked}
          onChange={(changes) => setSetup({ ...setup, ...changes })}
        />
        {isLast && refusals.length > 0 && (
          <Alert
            variant="warning"
            title={`${setup.name} is open, but not all was added`}
            actions={
              <Button variant="outline" size="sm" onClick={finish}>
                Go On Without Them
              </Button>
            }
          >
            <ul className="list-disc pl-5">
              {refusals.map((refusal) => (
                <li key={refusal}>{refusal}</li>
              ))}
            </ul>
          </Alert>
        )}
        <StepButtons onBack={step > 0 && !opening.isPending ? () => setStep(step - 1) : undefined}>
          {step === 0 && (
            <Button variant="outline" onClick={onCancel}>
              Cancel
            </Button>
          )}
          <Button type="submit" className="ml-auto" disabled={!isNamed || opening.isPending}>
            {isLast ? (opening.isPending ? 'Creating...' : 'Create Store') : 'Next'}
          </Button>
        </StepButtons>
      </form>
    </div>
  )
}

/**
 * Shared by all five steps, so that the wizard can render whichever is current in the same way.
 */
interface StepProps {
  setup: StoreSetup
  /** Whether addresses that nothing can reach are pointed out: not while the first one is typed. */
  isChecked: boolean
  /**
   * Takes only the fields that changed. The merge is shallow, so a changed staff list has to be
   * passed whole.
   */
  onChange: (changes: Partial<StoreSetup>) => void
}

/**
 * Name and code are required, but an empty one shows no message here; the wizard disables Next
 * instead.
 */
function DetailsStep({ setup, isChecked, onChange }: StepProps) {
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      <Field label="Store Name" required>
        {(aria) => (
          <Input
            {...aria}
            placeholder="Downtown Branch"
            maxLength={100}
            value={setup.name}
            onValueChange={(name) => onChange({ name })}
          />
        )}
      </Field>
      <Field label="Store Code" required>
        {(aria) => (
          <Input
            {...aria}
            placeholder="DTN001"
            maxLength={20}
            value={setup.code}
            onValueChange={(code) => onChange({ code })}
          />
        )}
      </Field>
      <Field label="Address" className="sm:col-span-2">
        {(aria) => (
          <Input
            {...aria}
            maxLength={500}
            value={setup.address}
            onValueChange={(address) => onChange({ address })}
          />
        )}
      </Field>
      <Field label="Contact Email" error={mailError(isChecked, setup.contactEmail)}>
        {(aria) => (
          <Input
            {...aria}
            type="email"
            value={setup.contactEmail}
            onValueChange={(contactEmail) => onChange({ contactEmail })}
          />
        )}
      </Field>
      <Field label="Contact Phone">
        {(aria) => (
          <Input
            {...aria}
            type="tel"
            maxLength={50}
            value={setup.contactPhone}
            onValueChange={(contactPhone) => onChange({ contactPhone })}
          />
        )}
      </Field>
    </div>
  )
}

/**
 * The hint follows the selected value, explaining the present choice and not both.
 */
function OperationsStep({ setup, onChange }: StepProps) {
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      <Field label="Ownership Type">
        {(aria) => (
          <Select
            {...aria}
            options={OWNERSHIP}
            value={setup.ownershipType}
            onValueChange={(ownershipType) => onChange({ ownershipType })}
          />
        )}
      </Field>
      <Field
        label="Stock Management"
        hint={
          setup.stockManagement === 'client_managed'
            ? 'HQ controls pricing, menus and stock'
            : 'Store independently manages its own stock'
        }
      >
        {(aria) => (
          <Select
            {...aria}
            options={STOCK}
            value={setup.stockManagement}
            onValueChange={(stockManagement) => onChange({ stockManagement })}
          />
        )}
      </Field>
    </div>
  )
}

/**
 * The value is forced into range on every change: a cleared field or 0 becomes 1, and anything
 * above MOST_TERMINALS becomes that maximum.
 */
function TerminalsStep({ setup, onChange }: StepProps) {
  return (
    <Field
      label="Number of Terminals"
      hint="First terminal is auto-created. Additional terminals will be generated with sequential codes. The Terminals page gives each its password."
      className="max-w-60"
    >
      {(aria) => (
        <NumberField
          {...aria}
          decimals={0}
          min={1}
          max={MOST_TERMINALS}
          value={setup.terminalCount}
          onValueChange={(count) =>
            onChange({ terminalCount: Math.min(Math.max(count ?? 1, 1), MOST_TERMINALS) })
          }
        />
      )}
    </Field>
  )
}

/**
 * Edits the list inside the setup, always by passing on a new array, so that the wizard sees a
 * change.
 */
function StaffStep({ setup: { staff }, isChecked, onChange }: StepProps) {
  // Finds the member by id and copies only that one; the other entries stay the same objects.
  const changeMember = (id: string, changes: Partial<StaffMember>) =>
    onChange({ staff: staff.map((member) => (member.id === id ? { ...member, ...changes } : member)) })
  // Rows are keyed by id and not by position, so removing one from the middle leaves the inputs of
  // the others, and the focus, where they were.
  return (
    <div className="grid gap-4">
      <div className="flex items-center justify-between gap-4">
        <h3 className="font-medium">Staff Members</h3>
        <Button variant="outline" size="sm" onClick={() => onChange({ staff: [...staff, newStaffMember()] })}>
          <Plus /> Add
        </Button>
      </div>
      {staff.map(({ id, email, fullName, role }) => (
        <div
          key={id}
          className="grid grid-cols-[minmax(0,1fr)_auto] items-end gap-3 max-sm:border-b max-sm:pb-4 sm:grid-cols-[minmax(0,1fr)_minmax(0,1fr)_8rem_auto]"
        >
          <Field label="Email" error={mailError(isChecked, email)} className="max-sm:col-span-2">
            {(aria) => (
              <Input
                {...aria}
                type="email"
                placeholder="thandi@example.co.za"
                value={email}
                onValueChange={(email) => changeMember(id, { email })}
              />
            )}
          </Field>
          <Field label="Name" className="max-sm:col-span-2">
            {(aria) => (
              <Input
                {...aria}
                maxLength={100}
                value={fullName}
                onValueChange={(fullName) => changeMember(id, { fullName })}
              />
            )}
          </Field>
          <Field label="Role">
            {(aria) => (
              <Select
                {...aria}
                options={ROLES}
                value={role}
                onValueChange={(role) => changeMember(id, { role })}
              />
            )}
          </Field>
          <Button
            variant="ghost"
            size="icon"
            aria-label="Remove"
            onClick={() => onChange({ staff: staff.filter((member) => member.id !== id) })}
          >
            <X />
          </Button>
        </div>
      ))}
      <p className="text-muted-foreground text-xs">
        Leave empty to skip staff creation. You can add staff later.
      </p>
    </div>
  )
}

/**
 * Gives no error until the check is on, whatever the address holds.
 */
const mailError = (isChecked: boolean, address: string) =>
  isChecked && !isMailAddress(address) ? 'Invalid email' : undefined

/**
 * Gives undefined when no option has that value.
 */
const labelOf = (options: readonly { value: string; label: string }[], value: string) =>
  options.find((option) => option.value === value)?.label

/**
 * Shows what will be sent without changing it; corrections are made by going back.
 */
function ReviewStep({ setup }: StepProps) {
  // Counts the people hired picks out of the setup, not the rows on the staff step, so the two
  // figures can differ.
  const count = hired(setup).length
  return (
    <div>
      <h3 className="font-medium">Review Store Setup</h3>
      <Facts
        facts={[
          { label: 'Store', value: `${setup.name} (${setup.code})` },
          { label: 'Address', value: setup.address || '—' },
          { label: 'Ownership', value: labelOf(OWNERSHIP, setup.ownershipType) },
          { label: 'Stock Mgmt', value: labelOf(STOCK, setup.stockManagement) },
          { label: 'Terminals', value: setup.terminalCount },
          { label: 'Staff', value: count === 1 ? '1 user' : `${count} users` },
        ]}
      />
    </div>
  )
}
