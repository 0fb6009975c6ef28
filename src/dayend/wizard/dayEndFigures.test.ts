/*
 * Checks the figures and texts of a day end on hand-made days: whose count is compared with what,
 * when the card machine's total is still asked for, what is left outstanding, and what the
 * closure's notes say. The days hold just the fields that the functions read and are cast to
 * `DayEndState`, so a function that starts reading another field needs it added here.
 */
import { describe, expect, it } from 'vitest'
import type { DayEndState } from '../closeDay'
import type { DayEndDraft } from './dayEndDraft'
import { closingNotes, dayTotals, lacksCardTotal, outstandingOf } from './dayEndFigures'

type Cash = DayEndState['figures']['cash']

/**
 * With no `cash` given, `drawers` stays 0, so `countedBy` decides by `tills` alone: an empty list
 * or closed tills give 'whoever closes'.
 */
const dayOf = (cash: Partial<Cash>, tills: Partial<DayEndState['tills'][number]>[] = []) =>
  ({
    figures: {
      sales: { cash: 1000, card: 200, card_tips: 20 },
      cash: { drawers: 0, float: 0, expected: 0, counted: 0, card_expected: 0, card_counted: 0, ...cash },
    },
    tills,
  }) as unknown as DayEndState

/**
 * The coins come to 7 × 200 + 3 × 0.1 = 1400.3. Against cash sales of 1000 and the float of 400
 * that is 0.3 too much.
 */
const entered = { coins: { 200: 7, 0.1: 3 }, float: 400, cardTotal: null }

describe('what a day end compares', () => {
  const counted = {
    drawers: 2,
    float: 800,
    expected: 2600,
    counted: 2590,
    card_expected: 220,
    card_counted: 215,
  }
  it.each<[string, DayEndState, Partial<DayEndDraft>, object]>([
    ['what the tills have counted', dayOf(counted), entered, { float: 800, variance: -10, cardVariance: -5 }],
    ['the print-out that somebody typed in', dayOf(counted), { cardTotal: 220 }, { cardVariance: 0 }],
    [
      'the recount of all cash, against what the tills expect',
      dayOf(counted),
      { ...entered, isRecounting: true },
      { counted: 1400.3, expected: 2600, variance: -1199.7, cardVariance: -5 },
    ],
    [
      'the count of whoever closes, where no till has counted',
      dayOf({}, [{ is_closed: true }]),
      entered,
      { counted: 1400.3, expected: 1400, variance: 0.3, cardExpected: 220, cardCounted: null },
    ],
    [
      'nothing yet, while the only drawer is counted with a later day',
      dayOf({}, [{ is_closed: true, closure_status: 'skipped_offline' }]),
      entered,
      { counted: 0, expected: 0, variance: 0 },
    ],
  ])('is %s', (_, state, draft, totals) => {
    // The row's draft is laid over `entered`, and only the totals that the row names are compared.
    expect(dayTotals(state, { ...entered, ...draft })).toMatchObject(totals)
  })
})

// A card count of 0 is still a count, whether it comes from the tills or was typed in; only null
// is missing. Without drawers, the 220 expected are card sales of 200 and tips of 20.
it('asks for the total of the card machine where cards were charged and nobody has counted them', () => {
  const byTills = dayOf({ drawers: 1, card_expected: 220, card_counted: 0 })
  expect(lacksCardTotal(dayTotals(byTills, entered))).toBe(false)
  expect(lacksCardTotal(dayTotals(dayOf({}), entered))).toBe(true)
  expect(lacksCardTotal(dayTotals(dayOf({}), { ...entered, cardTotal: 0 }))).toBe(false)
})

// Table 4 has no waiter of its own and takes the order's, table 5 has no bill and so no amount,
// table 9 is known from its order only, and the order without a table becomes a tab.
it('names each table once, with its bill and who can settle it', () => {
  const order = { id: 'order-1', order_number: 'A-17', waiter_name: 'Sipho', total_amount: 450 }
  const blockers = {
    tables: [
      { id: 't4', table_number: '4', waiter_name: null },
      { id: 't5', table_number: '5', waiter_name: 'Ayanda' },
    ],
    orders: [
      { ...order, table_number: '4' },
      { ...order, table_number: '9' },
      { ...order, table_number: null },
    ],
    heldOrders: 1,
  }
  expect(outstandingOf({ blockers } as unknown as DayEndState)).toMatchObject({
    ...{ tables: 3, tabs: 1, held: 1 },
    lines: [
      { place: 'Table 4', waiter: 'Sipho', amount: 450 },
      { place: 'Table 5', waiter: 'Ayanda', amount: null },
      { place: 'Table 9', waiter: 'Sipho', amount: 450 },
      { place: 'Tab A-17', waiter: 'Sipho', amount: 450 },
    ],
  })
  const none = { tables: [], orders: [], heldOrders: 0 }
  expect(outstandingOf({ blockers: none } as unknown as DayEndState)).toBeNull()
})

it('writes down what was accepted, and whether the branch trades on', () => {
  expect(closingNotes(dayOf({ drawers: 3, counted: 350.5 }), { notes: ' Coins short ' }, true)).toBe(
    'Accepted all 3 terminal cash-up(s), total R350.50. Coins short [CLOSE BRANCH FOR TODAY — no further trading]',
  )
  expect(closingNotes(dayOf({}), { notes: '' }, false)).toBe('[Continue trading — branch remains open]')

  // The missing 38 count as -38 in the totals, while the notes name the amount without a sign.
  const day = dayOf({})
  day.figures.missingVouchers = [{ id: 'sale', order_number: 'A-17', till: 'T1', staff: null, amount: 38 }]
  expect(dayTotals(day, entered)).toMatchObject({ voucherVariance: -38 })
  expect(closingNotes(day, { notes: '' }, false)).toContain('none was charged: A-17 R38.00.')
})
