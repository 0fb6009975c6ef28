/*
 * Explains how to return goods to a supplier, and stores nothing itself. The steps lead the user
 * to a goods received voucher with quantities below zero, so that -2 means two going back, and
 * then to matching it against the credit note.
 */
import { PackageMinus } from 'lucide-react'
import { useTabOpener } from '@/frame/navigation/useNavigation'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'

/** Returns have no document of their own: they are vouchers like any other delivery, the other way round. */
export default function SupplierReturnsPage() {
  // Gives a function that opens the vouchers tab, or nothing, in which case the empty state shows
  // its steps without a button.
  const openVouchers = useTabOpener()('grv')
  return (
    <>
      <PageHeader
        title="Supplier Returns"
        subtitle="Return goods to a supplier and raise the corresponding credit"
      />
      <EmptyState
        icon={PackageMinus}
        title="Capture returns as a goods received voucher"
        description="Today, capture returns as a negative-line GRV and match against a supplier credit note under Finance → Creditors."
        steps={[
          'Make a voucher for the supplier and enter what goes back with a quantity below zero, such as -2.',
          'Receive it: the goods leave your stock, with their serial numbers and batches.',
          'Match it against the supplier’s credit note under Finance → Creditors.',
        ]}
        action={openVouchers && { label: 'Open vouchers', onClick: openVouchers }}
      />
    </>
  )
}
