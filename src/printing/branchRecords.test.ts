/*
 * Checks what the device falls back on for a branch: its cached printers, the receipt template
 * chosen from several, and the address that is printed. The tests share localStorage, which is
 * cleared before each of them.
 */
import { beforeEach, expect, it } from 'vitest'
import {
  type BranchPrinter,
  cacheBranchPrinters,
  loadCachedBranchPrinterById,
  loadCachedBranchPrinters,
} from './branchPrinters'
import { addressOnReceipt, chooseReceiptTemplate, type ReceiptTemplate } from './receiptTemplate'

beforeEach(() => localStorage.clear())

it('finds a printer on the device by its id alone, beside a damaged list', () => {
  // JSON cut off in the middle: parsing it throws, and load turns that into an empty list. The
  // search by id has to get past this key to the one of b1.
  localStorage.setItem('tillora.branchPrinters.b0', '{"printers":')
  cacheBranchPrinters('b1', [{ id: 'p1', name: 'Bar' } as BranchPrinter])
  expect(loadCachedBranchPrinters('b0')).toEqual([])
  // The cached printer has no branch_id of its own; b1 is taken from the end of its storage key.
  expect(loadCachedBranchPrinterById('p1')).toMatchObject({ name: 'Bar', branch_id: 'b1' })
  expect(loadCachedBranchPrinterById('p2')).toBeNull()
})

/**
 * The day sets created_at only: the higher it is, the newer the template.
 */
const template = (id: string, branch_id: string | null, is_default: boolean, day: number) =>
  ({ id, branch_id, is_default, created_at: `2026-01-0${day}T08:00:00+00:00` }) as ReceiptTemplate

// Each case is asked for branch b1. A branch_id of null marks a template of the company. Where two
// are marked, as in the second case, the marks decide nothing and the newest wins, though it is
// unmarked itself.
it.each<[string, string, ReceiptTemplate[]]>([
  ['the marked one of the branch', 'a', [template('a', 'b1', true, 1), template('b', 'b1', false, 2)]],
  [
    'the newest of a branch that has marked two',
    'c',
    [template('a', 'b1', true, 1), template('b', 'b1', true, 2), template('c', 'b1', false, 3)],
  ],
  [
    'the company’s for a branch without one',
    'a',
    [template('a', null, true, 1), template('b', 'b2', true, 2)],
  ],
  [
    'the company’s unmarked one before another branch’s',
    'a',
    [template('a', null, false, 1), template('b', 'b2', true, 2)],
  ],
  [
    'the newest of any branch when nothing else is left',
    'b',
    [template('a', 'b3', true, 1), template('b', 'b2', false, 2)],
  ],
])('prints receipts with %s', (_case, chosen, templates) => {
  expect(chooseReceiptTemplate(templates, 'b1')?.id).toBe(chosen)
})

// The template's address counts only if it is filled in and the template isn't another branch's.
it.each<[string, Partial<ReceiptTemplate> | null, string]>([
  ['names none', { business_address: '' }, 'Pretoria'],
  ['is still to come', null, 'Pretoria'],
  ['was made for another branch', { branch_id: 'b2', business_address: 'Cape Town' }, 'Pretoria'],
  ['names one', { branch_id: 'b1', business_address: 'Hatfield' }, 'Hatfield'],
])("prints the branch's own address unless its template knows better: it %s", (_case, template, printed) => {
  const { businessAddress } = addressOnReceipt(template as ReceiptTemplate, { address: 'Pretoria' }, 'b1')
  expect(businessAddress).toBe(printed)
})
