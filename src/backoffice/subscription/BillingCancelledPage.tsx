import { BillingResult } from './BillingResult'

export default function BillingCancelledPage() {
  return <BillingResult wasCancelled />
}
