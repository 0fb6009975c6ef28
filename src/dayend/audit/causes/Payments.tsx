import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { Menu, MenuContent, MenuLabel, MenuTrigger } from '@/ui/layers/Menu'
import { MenuItems } from '@/ui/layers/menuActions'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  addMissingPayments,
  BALANCES,
  type BalanceIssue,
  correctPayments,
  type DailyBalance,
  salesText,
  type TakenBy,
} from '../balances'
import { IssueTable } from '../IssueTable'

export function Payments({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  const { branch_id: branchId, trading_date: date } = row
  const add = useSave(() => addMissingPayments(branchId, date), {
    success: (fixed) => `Payments of ${salesText(fixed.length)} added`,
    failure: 'The payments could not be added',
    refresh: [BALANCES],
  })
  const ask = useSave(() => addMissingPayments(branchId, date, true), {
    failure: 'The payments could not be added',
    async onSaved(planned) {
      if (planned.length === 0) {
        notify.info('Nothing can be added by itself', {
          description:
            'These sales were paid in several ways, by voucher or account, or their lines differ too. Correct them one by one.',
        })
        return
      }
      const agreed = await confirm({
        title: `Add the missing payments of ${salesText(planned.length)}?`,
        consequence: (
          <>
            <ul className="list-disc pl-4">
              {planned.map(({ sale_id, order_number, payment_method, added }) => (
                <li key={sale_id}>
                  {order_number ?? sale_id.slice(0, 8)}: {money(added)}, paid by {payment_method}
                </li>
              ))}
            </ul>
            <p>Add only what was really taken. What tills have counted stays as it is.</p>
          </>
        ),
        action: 'Add payments',
      })
      if (agreed) add.mutate()
    },
  })
  return (
    <Section
      title="Payments don’t add up to the sale"
      action={
        <Button
          size="sm"
          variant="outline"
          disabled={ask.isPending || add.isPending}
          onClick={() => ask.mutate()}
        >
          Add missing payments…
        </Button>
      }
    >
      <IssueTable issues={issues} compared="payments" actionOf={(issue) => <Correct issue={issue} />} />
    </Section>
  )
}

const TAKEN_BY: Record<TakenBy, string> = { cash: 'Cash', card: 'Card', eft: 'EFT' }

/** For what only a person knows. */
function Correct({ issue }: { issue: BalanceIssue }) {
  const { id, order_number: number, total, paid } = issue
  const lack = total - paid
  const correct = useSave((method: TakenBy) => correctPayments(id, method), {
    success: 'Payment corrected',
    failure: 'The payment could not be corrected',
    refresh: [BALANCES],
  })
  async function ask(method: TakenBy) {
    const what = lack > 0 ? `Add ${money(lack)} to` : `Take ${money(-lack)} off`
    const agreed = await confirm({
      title: `${what} ${number ?? 'this sale'}, by ${TAKEN_BY[method]}?`,
      consequence: 'Its payments then come to its total. What tills have counted stays as it is.',
      action: 'Correct',
    })
    if (agreed) correct.mutate(method)
  }
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button
          size="sm"
          variant="outline"
          disabled={correct.isPending}
          aria-label={`Correct the payment of ${number ?? 'this sale'}`}
        >
          Correct…
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuLabel>{lack > 0 ? `${money(lack)} was taken by` : `${money(-lack)} too much by`}</MenuLabel>
        <MenuItems
          actions={Object.entries(TAKEN_BY).map(([method, label]) => ({
            label,
            onSelect: () => ask(method as TakenBy),
          }))}
        />
      </MenuContent>
    </Menu>
  )
}
