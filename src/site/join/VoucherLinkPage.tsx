/*
 * Opens the voucher whose token is in the address, afresh for each token.
 */
import { useParams } from 'react-router'
import { readLinkedVoucher } from './customerAppApi'
import { VoucherPage } from './VoucherPage'

export default function VoucherLinkPage() {
  const { token = '' } = useParams()
  return <VoucherPage key={token} read={() => readLinkedVoucher(token)} />
}
