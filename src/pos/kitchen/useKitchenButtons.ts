/*
 * Gives the order panel its kitchen callbacks, with `undefined` for one that isn't on offer.
 * Sending needs both the company's option and the permission; courses need their option alone.
 */
import { useMemo } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import type { OrderActionCallbacks } from '../order/orderButtons'
import { hasTillPermission } from '../till/tillRights'
import { useTill } from '../till/useTill'
import { requestKitchenSend } from './sendToKitchen'

/** What the order panel offers of the kitchen. */
export function useKitchenButtons(): Pick<OrderActionCallbacks, 'onSend' | 'onCourses'> {
  const till = useTill()
  // The hook stands left of `&&`, so it runs at every render, as hooks must.
  const maySend = useCompanyOption('pos.send_to_kitchen') && hasTillPermission(till, 'send_order')
  const hasCourses = useCompanyOption('pos.courses')
  const hasTables = useCompanyOption('pos.tables')
  return useMemo(
    () => ({
      onSend: maySend ? () => void requestKitchenSend(till, { hasTables }) : undefined,
      onCourses: hasCourses ? () => void till.ask('courses') : undefined,
    }),
    [till, maySend, hasCourses, hasTables],
  )
}
