import { counted } from '@/shared/counted'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { type Captures, captureProblem, uncapturedProblem } from './capture'
import { useReceipt } from './useReceipt'
import { readVoucher, receivableOf, type Voucher } from './vouchers'

/** Receives vouchers in the office: one that is open with what was captured for it, others from their list. */
export function useVoucherReceipt() {
  const { mutate, isPending } = useReceipt(() =>
    notify.success('Success', { description: 'GRV marked as received' }),
  )

  async function receive(voucher: Voucher, captures: Captures) {
    const lines = receivableOf(voucher)
    const problem = captureProblem(lines, captures)
    if (problem) return notify.error(problem.title, { description: problem.text })
    const unknown = voucher.lines.filter(({ product_id }) => !product_id)
    const agreed =
      unknown.length === 0 ||
      (await confirm({
        title: `${counted(unknown.length, 'line')} without a product`,
        consequence: `${unknown.map(({ product_name }) => product_name).join(', ')} will not come into stock, and a received voucher can’t be changed.`,
        action: 'Receive the rest',
      }))
    const desk = { branchId: voucher.branch_id ?? '', staffId: null }
    if (agreed) mutate({ desk, grvId: voucher.id, lines, captures })
  }

  /** Answers `false` where the voucher is gone. */
  async function receiveUnopened(id: string): Promise<boolean> {
    const voucher = await readVoucher(id)
    if (!voucher) return false
    const problem = uncapturedProblem(receivableOf(voucher))
    if (problem) notify.error(problem.title, { description: problem.text })
    else await receive(voucher, {})
    return true
  }

  return { receive, receiveUnopened, isPending }
}
