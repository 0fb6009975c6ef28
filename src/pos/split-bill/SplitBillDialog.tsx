import { useState } from 'react'
import type { CartLine } from '@/sale/cart/cartLine'
import { spaced } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { SHEET, SHEET_TAB } from '../payment/sheet'
import type { BillsOfLines } from './bills'
import { SplitByItem } from './SplitByItem'
import { SplitByPerson } from './SplitByPerson'
import { SplitCustom } from './SplitCustom'

export interface SplitProps<State> {
  cart: CartLine[]
  total: number
  /** As far as anybody has said. */
  guests?: number | null
  /** What each bill comes to; together they are the total. */
  onSplit: (amounts: number[]) => void
  state: [State, (state: State) => void]
}

const NO_AMOUNTS = ['', '']

const WAYS = { person: 'By Person', item: 'By Item', custom: 'Custom' }

/** Divides the sale between several people. It takes no money itself. */
export function SplitBillDialog({
  open,
  onOpenChange,
  ...props
}: Omit<SplitProps<never>, 'state'> & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const [way, setWay] = useState('person')
  // Kept while the dialog is closed: somebody may look at the order again, and ask who had the wine.
  const person = useState(2)
  const item = useState<BillsOfLines>({})
  const custom = useState(NO_AMOUNTS)
  if (!open) return null
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className={SHEET} holdsPage={false} aria-describedby={undefined}>
        <DialogHeader className="low:py-1">
          <DialogTitle className="text-4xl tabular-nums leading-11 max-sm:text-2xl tracking-tight">
            Split Bill — {spaced(money(props.total))}
          </DialogTitle>
        </DialogHeader>
        <DialogBody className="flex flex-col overflow-hidden sm:pr-2 sm:pb-2">
          <Tabs value={way} onValueChange={setWay} className="min-h-0 flex-1">
            <TabsList className="w-full bg-key">
              {Object.entries(WAYS).map(([value, name]) => (
                <TabsTrigger key={value} value={value} className={SHEET_TAB}>
                  {name}
                </TabsTrigger>
              ))}
            </TabsList>
            <TabsContent value="person" className={FORM}>
              <SplitByPerson {...props} state={person} />
            </TabsContent>
            <TabsContent value="item" className={FORM}>
              <SplitByItem {...props} state={item} />
            </TabsContent>
            <TabsContent value="custom" className={FORM}>
              <SplitCustom
                {...props}
                state={custom}
                onSplit={(amounts) => {
                  // The next table has others.
                  custom[1](NO_AMOUNTS)
                  props.onSplit(amounts)
                }}
              />
            </TabsContent>
          </Tabs>
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/** Above the button that confirms it, in the corner where money is taken. */
const FORM = 'flex min-h-0 flex-1 flex-col gap-4 low:gap-2'
