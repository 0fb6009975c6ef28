/*
 * Holds the lists that the select fields of an employee offer, and finds the label for a stored
 * value. A list is built from a record of stored value to label, or from plain words that are both
 * at once. The stored values are compared by name elsewhere, as 'terminated' and 'directive' are
 * in the employee schema, so a label can be reworded freely but a key can't.
 */
import type { SelectOption } from '@/ui/fields/Select'

/**
 * The options come in the order in which the record is written, since string keys keep it.
 */
const choices = <Value extends string>(labels: Record<Value, string>): SelectOption<Value>[] =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }))

/**
 * Stands first in lists where the answer may stay open. Its value is the empty string, so the
 * field still holds a string and not null.
 */
const NONE: SelectOption = { value: '', label: '—' }
/**
 * The word itself is stored, so another spelling here no longer matches the rows that hold the old
 * one.
 */
const same = (words: readonly string[]): SelectOption[] => words.map((word) => ({ value: word, label: word }))

export const TITLES = [NONE, ...same(['Mr', 'Mrs', 'Ms', 'Miss', 'Dr', 'Prof', 'Adv'])]

export const GENDERS = [NONE, ...choices({ male: 'Male', female: 'Female', other: 'Other' })]

export const CITIZENSHIPS = choices({
  sa_citizen: 'SA Citizen',
  permanent_resident: 'Permanent Resident',
  foreign: 'Foreign National',
})

export const SA_PROVINCES = [
  NONE,
  ...same([
    'Eastern Cape',
    'Free State',
    'Gauteng',
    'KwaZulu-Natal',
    'Limpopo',
    'Mpumalanga',
    'North West',
    'Northern Cape',
    'Western Cape',
  ]),
]

export const EMPLOYMENT_TYPES = choices({
  permanent: 'Permanent',
  fixed_term: 'Fixed-Term Contract',
  casual: 'Casual',
  contractor: 'Independent Contractor',
  intern: 'Intern',
  learner: 'Learner / Apprentice',
})

export const EMPLOYMENT_STATES = choices({
  active: 'Active',
  on_leave: 'On Leave',
  suspended: 'Suspended',
  terminated: 'Terminated',
})

export const PAY_FREQUENCIES = choices({
  monthly: 'Monthly',
  fortnightly: 'Fortnightly (every 2 weeks)',
  four_weekly: 'Four-Weekly',
  weekly: 'Weekly',
})

export const PAY_METHODS = choices({ eft: 'EFT', cash: 'Cash', cheque: 'Cheque' })

export const TIME_SOURCES = choices({
  manual: 'Manual entry per period',
  clock: 'Auto-import from POS clock-in',
})

export const TAX_STATES = choices({
  normal: 'Normal (PAYE tables)',
  directive: 'SARS Directive %',
  no_tax: 'No Tax',
})

export const LEVY_STATES = choices({ contributor: 'Contributor', exempt: 'Exempt' })

export const SA_BANKS = choices({
  absa: 'ABSA',
  fnb: 'First National Bank',
  nedbank: 'Nedbank',
  standard_bank: 'Standard Bank',
  capitec: 'Capitec',
  investec: 'Investec',
  tymebank: 'TymeBank',
  discovery: 'Discovery Bank',
  african_bank: 'African Bank',
  other: 'Other',
})

export const ACCOUNT_TYPES = choices({
  cheque: 'Cheque',
  savings: 'Savings',
  transmission: 'Transmission',
  bond: 'Bond',
})

/**
 * The keys are also those by which the equity profile counts. A key that it doesn't know would be
 * in a level's total but in none of its cells.
 */
export const RACES = [
  NONE,
  ...choices({ african: 'African', coloured: 'Coloured', indian: 'Indian', white: 'White', other: 'Other' }),
]

/** As positions store them. The equity returns call the fourth "skilled_technical". */
export const OCCUPATIONAL_LEVELS = choices({
  top_management: 'Top Management',
  senior_management: 'Senior Management',
  professional: 'Professionally Qualified & Mid-Management',
  skilled: 'Skilled Technical & Academically Qualified',
  semi_skilled: 'Semi-Skilled & Discretionary',
  unskilled: 'Unskilled & Defined Decision Making',
})

/**
 * Null and values that the list doesn't have give the same dash as NONE, so a caller can't tell
 * them apart by the label.
 */
export const labelIn = (options: readonly SelectOption[], value: string | null) =>
  options.find((option) => option.value === value)?.label ?? '—'
