import {
  Banknote,
  ChartNoAxesColumn,
  Coins,
  FileText,
  Globe,
  HandCoins,
  Inbox,
  LogOut,
  type LucideIcon,
  Printer,
  Quote,
  ReceiptText,
} from 'lucide-react'

interface OrderAction {
  /** The property by which the till hands it over. Without it the button isn't there. */
  name: string
  label: string
  /** Under "More", where there is room for it. */
  icon?: LucideIcon
  /** Only orders at a table have it. */
  isDineIn?: boolean
  /** Waits for the first line. */
  needsItems?: boolean
}

/** The buttons above the payment, by row from top to bottom. The last row is there for every kind of order. */
export const ORDER_ACTIONS = [
  [
    { name: 'onTables', label: 'Tables' },
    { name: 'onCourses', label: 'Courses', isDineIn: true, needsItems: true },
    { name: 'onTabs', label: 'Tabs' },
  ],
  [
    { name: 'onSend', label: 'Send', isDineIn: true },
    { name: 'onSplit', label: 'Split', isDineIn: true, needsItems: true },
    { name: 'onTransfer', label: 'Transfer', isDineIn: true, needsItems: true },
    { name: 'onPrintBill', label: 'Bill', isDineIn: true, needsItems: true },
  ],
  [
    { name: 'onHoldOrder', label: 'Hold' },
    { name: 'onDiscount', label: 'Disc', needsItems: true },
    { name: 'onSave', label: 'Save', needsItems: true },
    { name: 'onRefund', label: 'Refund' },
  ],
] as const satisfies readonly (readonly OrderAction[])[]

/** What stands under "More". A section shows when one of its buttons does. */
export const MORE_ACTIONS = [
  {
    title: 'Shift',
    actions: [
      { name: 'onOpenDrawer', label: 'Open Till', icon: Inbox },
      { name: 'onCashUp', label: 'Cash Up', icon: Coins },
      { name: 'onCloseShift', label: 'Close Shift', icon: LogOut },
      { name: 'onShiftReport', label: 'Shift Report', icon: ReceiptText },
      { name: 'onWaiterCashUp', label: 'My Cash-Up', icon: HandCoins },
    ],
  },
  {
    title: 'Documents',
    actions: [
      { name: 'onReprint', label: 'Reprint', icon: Printer },
      { name: 'onRecall', label: 'Recall Docs', icon: FileText },
      { name: 'onRecallQuote', label: 'Recall Quote', icon: Quote },
    ],
  },
  { title: 'Orders', actions: [{ name: 'onOnlineOrders', label: 'Online orders', icon: Globe }] },
  {
    title: 'Money',
    actions: [
      { name: 'onPayFromDrawer', label: 'Pay from Drawer', icon: Banknote },
      { name: 'onReports', label: 'Reports', icon: ChartNoAxesColumn },
    ],
  },
] as const satisfies readonly { title: string; actions: readonly OrderAction[] }[]

type ActionName =
  | (typeof ORDER_ACTIONS)[number][number]['name']
  | (typeof MORE_ACTIONS)[number]['actions'][number]['name']
  // At the foot of "More", apart from the rest: it puts what is sold on another day.
  | 'onHistoricalDayCapture'

/** What the till lets this cashier do with the order. */
export type OrderActionCallbacks = { [Name in ActionName]?: () => void }

export const offered = (actions: readonly OrderAction[], callbacks: OrderActionCallbacks, isDineIn = false) =>
  actions.filter(({ name, isDineIn: forTables }) => callbacks[name as ActionName] && (isDineIn || !forTables))

export const callbackOf = ({ name }: OrderAction, callbacks: OrderActionCallbacks) =>
  callbacks[name as ActionName]
