/*
 * Holds a made-up order with its food and drinks, and a made-up cash-up, from which the slip
 * designer renders its samples. Food and drinks share the one order, and `item` fills in what a
 * line needs unless `more` says otherwise. The keys of the cash-up, except `counts`, are also the
 * fields that the designer offers, so a key added there shows up in that list.
 */
import type { KitchenTicketContext } from '../kitchen/kitchenSlip'
import type { CashUpRecord, KitchenItem } from '../templates/slipRecord'

/*
 * What the slips are filled with while they are designed: an order and a cash-up as tills hand them over.
 */

const item = (productName: string, quantity: number, more: Partial<KitchenItem> = {}): KitchenItem => ({
  productName,
  quantity,
  kitchenStationId: null,
  ...more,
})

export const SAMPLE_ORDER: KitchenTicketContext = {
  branchId: '',
  saleId: '',
  orderNumber: 'ORD-260507-042',
  tableNumber: '12',
  orderType: 'dine_in',
  waiterName: 'THANDI',
  sentAt: '2026-05-07T14:32:00',
}

export const SAMPLE_FOOD = [
  item('Beef Burger', 2, { modifiers: [{ name: 'Extra Cheese' }], notes: 'No onions' }),
  item('Chicken Wrap', 1, { specialNote: 'Gluten free' }),
]

export const SAMPLE_DRINKS = [
  item('Lager 340ml', 2),
  item('House White', 1, { modifiers: [{ name: 'Ice' }] }),
]

/**
 * The counted amounts agree with each other: the notes make 2000 + 1500 + 500 + 200 = 4200, as
 * `totalCountedR` says, and with 8250 for cards that is 12450.
 */
export const SAMPLE_CASH_UP: CashUpRecord = {
  businessName: 'Tillora Demo',
  dateTime: '2026-05-07 18:42',
  terminalShort: 'a1b2c3d4',
  cashUpByName: 'THANDI NKOSI',
  txCount: '47',
  totalRevenueR: 'R12450.00',
  cashSalesR: 'R4200.00',
  cardSalesR: 'R7250.00',
  splitSalesR: 'R1000.00',
  totalVatR: 'R1624.78',
  totalDiscountsR: 'R320.00',
  totalRefundsR: 'R0.00',
  openingFloatR: 'R0.00',
  totalCountedR: 'R4200.00',
  expectedR: 'R4200.00',
  varianceR: '+R0.00',
  cardCountedR: 'R8250.00',
  otherCountedR: 'R0.00',
  grandCountedR: 'R12450.00',
  grandExpectedR: 'R12450.00',
  grandVarianceR: '+R0.00',
  counts: [
    [200, 10],
    [100, 15],
    [50, 10],
    [20, 10],
  ].map(([denomination, quantity]) => ({
    denomination: denomination!,
    quantity: quantity!,
    subtotal: denomination! * quantity!,
  })),
}
