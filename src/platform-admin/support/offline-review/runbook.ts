/*
 * What a reviewer looks at to see that a shop's tills go on selling without a line. Each sentence is a promise about the till:
 * whoever changes how a till keeps and sends its sales looks here too. Saved reviews name the items by their texts.
 */

export const REVIEW_WIZARD_STEPS = [
  'Context selected',
  'Online preload confirmed',
  'IndexedDB coverage validated',
  'Offline reload test completed',
  'Queued-sale/idempotency test completed',
  'KDS BroadcastChannel test completed',
  'Recall and day-end checks completed',
  'Support sign-off completed',
] as const

interface Checklist {
  title: string
  items: readonly string[]
}

/** Stands beside the test of the kitchen's relay too. */
export const KITCHEN_CHECKLIST: Checklist = {
  title: 'KDS offline verification',
  items: [
    'The browser has BroadcastChannel, by which pages of one device tell each other.',
    'A test message was sent that makes no kitchen ticket.',
    'It has arrived within a moment.',
    'The order of its items is the same each time.',
    'A repeated message names the same ticket and the same sale.',
    'What the kitchen has on paper or on its screens is what was rung up.',
  ],
}

export const REVIEW_CHECKLISTS: readonly Checklist[] = [
  {
    title: 'Terminal setup',
    items: [
      'Client, branch and terminal are the right ones.',
      'The terminal has started online, and its name stands in the header of the till.',
      'Products, combos, modifiers, payment, floor plan and a receipt were opened once while online.',
      "The kitchen's screen is open on its own device.",
      'A small sale was made, found again and printed again while online.',
      "Nobody clears the browser's data on a terminal that sells.",
    ],
  },
  {
    title: 'Data coverage validation',
    items: [
      'All products stand on the till with their names, codes and departments.',
      'Tiles have their pictures, or their colours and initials.',
      "Prices are the branch's own, and those of price levels are there for members.",
      'VAT, discounts, tips and totals are the same as online.',
      'Combos and modifiers ask the same questions.',
      'Kitchen and receipt printers are known to the device.',
      "Members, waiters' codes and tables are known to it.",
      'A waiting sale shows its attempts, its last error and what a manager has to decide.',
    ],
  },
  {
    title: 'Offline catalog reload and queued-sale sync',
    items: [
      'Without a line, the reloaded till shows all of its products.',
      'Sales in cash, by card, split, discounted, with a tip, at a table, to take away, of combos and modifiers can be made.',
      'Closed and opened again without a line, the till still has its products and its waiting sales.',
      'When the line is back, the waiting sales are sent by themselves.',
      'Sent again by hand, a sale stays one sale.',
      'A sale that the backend refuses stays on the till and says why.',
    ],
  },
  KITCHEN_CHECKLIST,
  {
    title: 'Recall and reporting',
    items: [
      'Sales made without a line are found by time, waiter and receipt.',
      'Their lines, modifiers, VAT, discounts, tips and payments are those that were rung up.',
      'Their receipt printed again shows branch, VAT and payment.',
      'Each of them stands in the reports once.',
      'Cash-up and day end count them once.',
    ],
  },
  {
    title: 'Support sign-off',
    items: [
      'Terminal, client, branch, trading date and the person at the till are written down.',
      'Nothing waits on the till, or a manager has decided about each sale that does.',
      'The backend has one sale for each that was made.',
      'The kitchen has had all that was sold.',
      'A sale was found again and its receipt printed again.',
      'Cash-up and day end agree with the drawer.',
    ],
  },
]

export const OFFLINE_RUNBOOK_SECTIONS: readonly Checklist[] = [
  {
    title: '1. Offline readiness gate',
    items: [
      'A terminal that has been online once knows its branch, its staff, its products and its printers.',
      'Without a line it sells; what only the backend can do says so.',
      'The header shows whether there is a line, and how many sales wait.',
      'Everybody at the till can see what waits, what is tried again and what needs a manager.',
    ],
  },
  {
    title: '2. IndexedDB-first catalogue',
    items: [
      'The till sells from its own copy of the catalogue, with a line too.',
      'The copy holds products, prices, VAT, departments, combos, modifiers, buttons and pictures.',
      'It goes on selling from the last copy while a new one is fetched.',
      'A copy that lacks something is fetched whole as soon as there is a line.',
    ],
  },
  {
    title: '3. Sale queue mirrors online flow',
    items: [
      'Every sale is written on the device first, also with a line, and sent from there.',
      'Waiter, table, member, order type, combos, modifiers and payments stay with it.',
      'It outlives a reload, a restart and a power cut.',
      'Only a manager can discard a waiting sale, and their name is kept with it.',
    ],
  },
  {
    title: '4. Durable idempotency',
    items: [
      'Each sale has its own client_sale_id before it is sent for the first time.',
      'Reloads, repeats and lost answers change nothing about it.',
      'The backend knows a sale by it, and writes it once.',
      "The till's log names it, so that support can follow one sale.",
    ],
  },
  {
    title: '5. Offline KDS relay',
    items: [
      'Without a line the till prints the kitchen slips itself, on printers that it reaches.',
      'Slips that no printer took wait on the device and are printed later.',
      "A kitchen's screen shows an order as soon as the backend has it.",
      'A slip that may be out already is marked as a possible copy.',
    ],
  },
  {
    title: '6. Recall and audit trail',
    items: [
      'A sale made without a line is found on the till at once, and in the office when it has arrived.',
      'Its receipt can be printed again from what was stored.',
      'Reports and day end count it on the day on which it was made.',
      'A day end says which tills have not been heard of, and whose sales may be missing.',
    ],
  },
]

export const FAILURE_STATE_GUIDE = [
  { state: 'Synced', course: 'The backend has the sale. Nothing is left to do.' },
  {
    state: 'Retrying',
    course: "The till sends it again by itself. Leave the browser open and don't clear its data.",
  },
  {
    state: 'Failed',
    course:
      'Write down the error, check the line and send it once by hand. Then ask for help with its client_sale_id.',
  },
  {
    state: 'Needs manager review',
    course: "Look at the customer's receipt and at the payment before anybody sends it again or discards it.",
  },
] as const

export const OFFLINE_PASS_CRITERIA = [
  'Full catalogue loads after offline refresh',
  'Every sale has durable client_sale_id',
  'KDS tickets queue and relay offline',
  'Recall shows each synced sale once',
] as const

export const CHECKLIST_TEST_STATUS_OPTIONS = [
  { value: 'not_tested', label: 'Not tested' },
  { value: 'pass', label: 'Pass' },
  { value: 'fail', label: 'Fail' },
  { value: 'needs_review', label: 'Needs manager review' },
]

export const SIGN_OFF_OPTIONS = [
  { value: 'draft', label: 'Draft' },
  { value: 'signed_off', label: 'Signed off' },
  { value: 'blocked', label: 'Blocked' },
]

/** By which a ticked item is kept. */
export const checkKey = (title: string, item: string) => `${title}:${item}`

export const CHECKS = REVIEW_CHECKLISTS.reduce((sum, { items }) => sum + items.length, 0)
