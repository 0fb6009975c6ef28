import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { type CashSession, sessionState } from './cashUps'
import { Variance } from './Variance'

export function SessionDialog({ session, onClose }: { session: CashSession; onClose: () => void }) {
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-md">
        <DialogHeader>
          <DialogTitle>Session {session.session_number}</DialogTitle>
          <DialogDescription>
            {session.terminals?.name ?? 'Terminal'} · {session.branches.name}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Facts
            facts={[
              { label: 'Status', value: sessionState(session) },
              { label: 'Opened', value: dateTime(session.opened_at) },
              { label: 'Closed', value: dateTime(session.closed_at) },
              { label: 'Opening Float', value: money(session.opening_balance) },
              { label: 'Expected', value: money(session.expected_balance) },
              { label: 'Counted', value: money(session.closing_balance) },
              {
                label: 'Variance',
                value: (
                  <b>
                    <Variance amount={session.variance} />
                  </b>
                ),
              },
            ]}
          />
        </DialogBody>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline">Close</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
