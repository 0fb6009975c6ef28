import { useSave } from '@/ui/record/useSave'
import { postVoucher } from './vouchers'

/** Whoever has checked a received voucher against the supplier's invoice puts it away. */
export const usePosting = () =>
  useSave(postVoucher, {
    success: { title: 'Success', description: 'GRV marked as posted' },
    failure: 'Error',
    refresh: ['grv_headers'],
  })
