import { BillingResult } from './BillingResult'

export default function BillingSuccessPage() {
  return <BillingResult />
}
