import { usePortalContext } from '@/core/portal/PortalProvider'
import { OnlineOrderingForm } from '@/online/app/OnlineOrderingForm'
import { isVatRegistered } from '@/printing/receiptBusiness'
import { Alert } from '@/ui/page/Alert'
import { type Fact, Facts } from '@/ui/page/Facts'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormSection } from '@/ui/page/Section'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordBody } from '@/ui/record/RecordBody'
import { KDS_USE, OWNERSHIP, STOCK_KEEPERS, WITHOUT_STOCK } from '../branches/branches'
import { type BranchWithCompany, readBranchWithCompany } from './branchDetails'

const TITLE = 'Branch Details'

export default function BranchDetailsPage() {
  const { branchId } = usePortalContext().context
  if (!branchId) return null
  return (
    <RecordPage
      id={branchId}
      name="branch"
      title={TITLE}
      queryKey={['branches', 'details']}
      read={readBranchWithCompany}
    >
      {(found) => found && <BranchDetails {...found} />}
    </RecordPage>
  )
}

const labelOf = (choices: readonly { value: string; label: string }[], value: string | null) =>
  (choices.find((choice) => choice.value === value) ?? choices[0]!).label

/** A store that was given to a franchisee is "franchised", one that was opened as such a "franchise". */
const ownershipOf = (type: string | null) =>
  OWNERSHIP.find(({ value }) => type?.startsWith(value))?.label ?? null

const WITHOUT_STOCK_MEANS = {
  warn: 'A warning is shown but staff can still process the sale. Stock may go negative.',
  block: 'Out-of-stock items cannot be added to the cart. Staff must receive stock before selling.',
}

const KDS_SHOWN = ['Auto-detect (use KDS if stations exist)', ...KDS_USE.slice(1)]

const KDS_MEANS = [
  'System decides automatically based on whether kitchen stations are configured.',
  'KDS is always active for this branch.',
  'KDS is disabled: no kitchen tickets, no station lookups, no broadcasts.',
]

/** What slips, tills and reports go by: where the branch leaves something open, that is the company's. */
function BranchDetails({ branch, company }: BranchWithCompany) {
  const own = (label: string, value: string | null): Fact => ({ label, value: value || '—' })
  const inherited = (
    label: string,
    column:
      | 'trading_as'
      | 'registered_name'
      | 'registration_number'
      | 'vat_number'
      | `complaint_contact_${'name' | 'email' | 'phone'}`,
  ): Fact => ({
    label,
    value:
      branch[column] || (company?.[column] ? <Value note="The company’s">{company[column]}</Value> : '—'),
  })
  const isRegistered = isVatRegistered({ branch, company })
  const kds = branch.uses_kds === null ? 0 : branch.uses_kds ? 1 : 2
  const sections: [title: string, note: string, facts: Fact[]][] = [
    [
      'Branch Information',
      'Update branch name, contact details and address',
      [
        own('Branch Name', branch.name),
        own('Branch Code', branch.code),
        inherited('Trading As', 'trading_as'),
        own('Ownership Type', ownershipOf(branch.ownership_type)),
        own('Contact Email', branch.contact_email),
        own('Contact Phone', branch.contact_phone),
        own('Address', branch.address),
      ],
    ],
    [
      'Company Registration',
      'Legal registration and VAT details for this branch',
      [
        inherited('Registered Name', 'registered_name'),
        inherited('Registration Number', 'registration_number'),
        {
          label: 'VAT Registered',
          value: (
            <Value note={branch.is_vat_registered === null && 'As the company'}>
              {isRegistered ? 'Yes' : 'No'}
            </Value>
          ),
        },
        ...(isRegistered ? [inherited('VAT Number', 'vat_number')] : []),
      ],
    ],
    [
      'Complaint Contact',
      'POPIA-required complaint handling contact for this branch',
      [
        inherited('Contact Name', 'complaint_contact_name'),
        inherited('Email', 'complaint_contact_email'),
        inherited('Phone', 'complaint_contact_phone'),
      ],
    ],
    [
      'Stock Management',
      'Who is responsible for inventory at this branch',
      [
        {
          label: 'Who manages inventory?',
          value: (
            <Value note="Determines who can receive stock, do stocktakes, and approve purchase orders.">
              {labelOf(STOCK_KEEPERS, branch.stock_management_type)}
            </Value>
          ),
        },
      ],
    ],
    [
      'Stock Enforcement',
      'Control how the POS handles out-of-stock items',
      [
        {
          label: 'When an item is out of stock at POS',
          value: (
            <Value note={WITHOUT_STOCK_MEANS[branch.stock_enforcement === 'block' ? 'block' : 'warn']}>
              {labelOf(WITHOUT_STOCK, branch.stock_enforcement)}
            </Value>
          ),
        },
      ],
    ],
    [
      'Kitchen Display (KDS)',
      'Turn off if this branch doesn’t use a kitchen display. The system will skip all KDS lookups, broadcasts, and printing — reducing backend usage.',
      [{ label: 'KDS usage', value: <Value note={KDS_MEANS[kds]}>{KDS_SHOWN[kds]}</Value> }],
    ],
  ]
  return (
    <>
      <PageHeader title={TITLE} subtitle={branch.name} />
      <Alert title="Read-only — managed from HQ">
        Branch details can only be updated from the HQ / Customer Portal &gt; Stores &gt; Edit. Contact your
        franchisor or head office to change any of these settings.
      </Alert>
      <RecordBody>
        {sections.map(([title, note, facts]) => (
          <FormSection key={title} title={title} note={note}>
            <Facts facts={facts} className="sm:col-span-6" />
          </FormSection>
        ))}
      </RecordBody>
      <OnlineOrderingForm branchId={branch.id} readOnly="said" />
    </>
  )
}

function Value({ note, children }: { note?: string | false; children: string | null | undefined }) {
  return (
    <>
      {children}
      {note && <span className="block text-muted-foreground text-xs">{note}</span>}
    </>
  )
}
