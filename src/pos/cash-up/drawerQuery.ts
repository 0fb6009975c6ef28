import { queryOptions } from '@tanstack/react-query'
import { readDrawer, type Shift } from '@/terminal/cashup/drawer'

/** Begun with the press of the button, while the dialog is still on its way. */
export const drawerQuery = (shift: Shift) =>
  queryOptions({
    queryKey: ['drawer', shift.id],
    queryFn: () => readDrawer(shift),
    // Read anew for each count: the device decides, with or without a line.
    staleTime: 1000,
    gcTime: 10_000,
    networkMode: 'always',
  })
