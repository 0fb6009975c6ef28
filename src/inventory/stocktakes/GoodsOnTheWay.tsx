import { useQuery } from '@tanstack/react-query'
import { Alert } from '@/ui/page/Alert'
import { goodsOnTheWayQuery } from './stocktakes'

/** More of them say no more. */
const MOST_NAMED = 5

const named = (numbers: readonly string[]) =>
  numbers.length > MOST_NAMED
    ? `${numbers.slice(0, MOST_NAMED).join(', ')} and ${numbers.length - MOST_NAMED} more`
    : numbers.join(', ')

/** Deliveries that may stand on the shelf already. Counted now, they would be there twice once they are received. */
export function GoodsOnTheWay({ branchId }: { branchId: string }) {
  const { data } = useQuery(goodsOnTheWayQuery(branchId))
  if (!data || data.vouchers.length + data.transfers.length === 0) return null
  return (
    <Alert variant="warning" title="Deliveries that are not in stock yet">
      {data.vouchers.length > 0 && <p>{`Draft vouchers: ${named(data.vouchers)}`}</p>}
      {data.transfers.length > 0 && <p>{`Transfers on the way: ${named(data.transfers)}`}</p>}
      <p>Receive first what is on the shelves, or leave it out of the count. Else it comes in twice.</p>
    </Alert>
  )
}
