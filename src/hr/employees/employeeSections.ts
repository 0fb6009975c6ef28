/*
 * Describes the employee form as data: which sections there are, in which order, and how each
 * field is labelled, laid out and filled in. Field names come from employeeSchema, options from
 * the lists of choices. Each field of the schema stands in exactly one section, either under
 * `fields`, with all that is needed to draw it, or under `more`, where only its name is given.
 * Whether a value is valid is decided by the schema and not here.
 */
import type { SelectOption } from '@/ui/fields/Select'
import {
  ACCOUNT_TYPES,
  CITIZENSHIPS,
  GENDERS,
  LEVY_STATES,
  PAY_FREQUENCIES,
  PAY_METHODS,
  RACES,
  SA_BANKS,
  SA_PROVINCES,
  TAX_STATES,
  TIME_SOURCES,
  TITLES,
} from './choices'
import type { employeeSchema } from './employeeRecord'

/**
 * Taken from the larger schema, so a misspelt name doesn't compile. A field that is added to the
 * schema and forgotten here does compile, and then has no place in any section.
 */
export type FieldName = keyof (typeof employeeSchema)['shape']

/**
 * A field that can be drawn from its description alone, without knowing the values of others. What
 * depends on another field, as directive_percent does on tax_status, is named under `more`
 * instead.
 */
export interface PlainField {
  name: FieldName
  label: string
  /** Of six columns; half of them by itself. */
  columns?: 2 | 6
  /**
   * Marks the fields that the schema never accepts empty: the employee number, first name and last
   * name. The last day of work is needed only for some and has no mark.
   */
  required?: true
  placeholder?: string
  hint?: string
  /**
   * Has to suit the type in the schema: 'switch' stands at booleans, and 'rand', 'rate' and
   * 'count' at numbers.
   */
  input?: 'email' | 'tel' | 'identity' | 'date' | 'lines' | 'switch' | 'rand' | 'rate' | 'count'
  /**
   * A field has either these or an `input`, and none in the sections below has both. The value of
   * the chosen option is what the record holds.
   */
  options?: readonly SelectOption[]
}

interface EmployeeSection {
  key: string
  label: string
  note?: string
  /** For who pays these people. */
  forPay?: true
  /**
   * May be empty, as in the employment section, whose fields are all under `more`.
   */
  fields: readonly PlainField[]
  /** Fields of the section that have a form of their own. */
  more?: readonly FieldName[]
}

/**
 * Widths add up to rows of six: title and employee number take three each, and the nine fields
 * after them make three rows of two each. Taking one out moves all that follow. The mark `forPay`
 * doesn't cover every field that papersSchema lacks: `email` in the contact section and `user_id`
 * in the employment section belong to pay too, so a form for the papers alone has to look at the
 * schema as well as at the mark.
 */
export const EMPLOYEE_SECTIONS: readonly EmployeeSection[] = [
  {
    key: 'personal',
    label: 'Personal',
    fields: [
      { name: 'title', label: 'Title', options: TITLES },
      { name: 'employee_number', label: 'Employee Number', required: true },
      { name: 'first_name', label: 'First Name', required: true, columns: 2 },
      { name: 'middle_names', label: 'Middle Names', columns: 2 },
      { name: 'last_name', label: 'Last Name', required: true, columns: 2 },
      { name: 'preferred_name', label: 'Preferred Name', columns: 2 },
      { name: 'id_number', label: 'SA ID Number', input: 'identity', columns: 2 },
      { name: 'passport_number', label: 'Passport Number (if no ID)', columns: 2 },
      { name: 'date_of_birth', label: 'Date of Birth', input: 'date', columns: 2 },
      { name: 'gender', label: 'Gender', options: GENDERS, columns: 2 },
      { name: 'citizenship', label: 'Citizenship', options: CITIZENSHIPS, columns: 2 },
    ],
  },
  {
    key: 'contact',
    label: 'Contact',
    fields: [
      { name: 'email', label: 'Email', input: 'email' },
      { name: 'phone_mobile', label: 'Mobile', input: 'tel', placeholder: '082 555 0142' },
      { name: 'phone_home', label: 'Home Phone', input: 'tel' },
      { name: 'address_line1', label: 'Address Line 1', columns: 6 },
      { name: 'address_line2', label: 'Address Line 2', columns: 6 },
      { name: 'city', label: 'City', columns: 2 },
      { name: 'province', label: 'Province', options: SA_PROVINCES, columns: 2 },
      { name: 'postal_code', label: 'Postal Code', columns: 2 },
    ],
  },
  {
    key: 'employment',
    label: 'Employment',
    fields: [],
    more: [
      'branch_id',
      'date_engaged',
      'employment_type',
      'employment_status',
      'date_terminated',
      'termination_reason',
      'department_id',
      'position_id',
      'cost_centre_id',
      'reports_to_employee_id',
      'user_id',
    ],
  },
  {
    key: 'pay',
    label: 'Pay',
    forPay: true,
    fields: [
      { name: 'pay_frequency', label: 'Pay Frequency', options: PAY_FREQUENCIES },
      { name: 'pay_method', label: 'Pay Method', options: PAY_METHODS },
      { name: 'basic_salary', label: 'Basic Salary (per period)', input: 'rand' },
      {
        name: 'hourly_rate',
        label: 'Hourly Rate',
        input: 'rate',
        hint: 'Beside a salary it pays overtime, Sundays and holidays only.',
      },
      {
        name: 'time_source',
        label: 'Time Source (for hourly payroll)',
        options: TIME_SOURCES,
        columns: 6,
        hint: 'When set to "clock", the payroll engine pulls clock-in/out totals from attendance records for the pay period.',
      },
      {
        name: 'works_sundays',
        label: 'Ordinarily works on Sundays',
        input: 'switch',
        columns: 6,
        hint: 'Sunday hours are then paid one and a half times, and else twice.',
      },
    ],
  },
  {
    key: 'tax',
    label: 'Tax',
    forPay: true,
    fields: [
      { name: 'tax_number', label: 'SARS Income Tax Reference', placeholder: '10-digit number' },
      { name: 'tax_status', label: 'Tax Status', options: TAX_STATES },
      { name: 'uif_status', label: 'UIF Status', options: LEVY_STATES },
      { name: 'sdl_status', label: 'SDL Status', options: LEVY_STATES },
      {
        name: 'medical_members',
        label: 'People on Medical Aid',
        input: 'count',
        hint: 'With the employee, where a medical aid is paid for.',
      },
    ],
    more: ['directive_percent'],
  },
  {
    key: 'banking',
    label: 'Banking',
    note: 'Banking details are only visible to HR admins.',
    forPay: true,
    fields: [
      { name: 'account_holder', label: 'Account Holder', columns: 6 },
      { name: 'bank_name', label: 'Bank', options: SA_BANKS },
      { name: 'account_type', label: 'Account Type', options: ACCOUNT_TYPES },
      { name: 'branch_code', label: 'Branch Code' },
      { name: 'account_number', label: 'Account Number' },
    ],
  },
  {
    key: 'equity',
    label: 'Equity',
    note: 'Used for EE reporting (EEA2 / EEA4). POPIA-sensitive — restricted to HR admins.',
    forPay: true,
    fields: [
      { name: 'race', label: 'Race', options: RACES },
      {
        name: 'is_disabled',
        label: 'Person with disability',
        input: 'switch',
        columns: 6,
        hint: 'For EE reporting',
      },
      {
        name: 'is_foreign_national',
        label: 'Foreign national',
        input: 'switch',
        columns: 6,
        hint: 'Non-SA citizen or PR',
      },
    ],
  },
  {
    key: 'notes',
    label: 'Notes',
    fields: [{ name: 'notes', label: 'Internal Notes', input: 'lines', columns: 6 }],
  },
]
