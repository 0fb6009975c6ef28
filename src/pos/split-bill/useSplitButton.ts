/*
 * Supplies the split action, or none where the company option is off. The callback stays the same
 * when only the tracking modes change, because it reads them from a ref at the press.
 */
import { useLayoutEffect, useMemo, useRef } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import type { TrackingModes } from '../lines/trackedLines'
import type { OrderActionCallbacks } from '../order/orderButtons'
import { useTill } from '../till/useTill'
import { requestSplit } from './requestSplit'

/** The order panel's "Split": the same function for each line that is rung up. */
export function useSplitButton(modes: TrackingModes): Pick<OrderActionCallbacks, 'onSplit'> {
  const till = useTill()
  const maySplit = useCompanyOption('pos.split_bill')
  const latestModes = useRef(modes)
  useLayoutEffect(() => {
    // Set before the browser paints, so a press finds the modes of the render on screen.
    latestModes.current = modes
  })
  return useMemo(
    () => ({ onSplit: maySplit ? () => void requestSplit(till, latestModes.current) : undefined }),
    [till, maySplit],
  )
}
