/*
 * Shows `JoinPage` for the customer and store in the address; its key starts everything afresh
 * when either changes.
 */
import { useParams } from 'react-router'
import { resolveRegistration } from './customerAppApi'
import { JoinPage } from './JoinPage'

export default function LoyaltyJoinPage() {
  const { customerId = '', branchId } = useParams()
  return (
    <JoinPage
      key={`${customerId} ${branchId}`}
      branchId={branchId}
      resolve={() => resolveRegistration(customerId, branchId)}
    />
  )
}
