/*
 * Ties the course dialog to the till: the cart goes in, and each choice or firing goes back to the
 * till's own functions by line key, not by line.
 */
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { useTill, useTillCart, useTillDialog } from '../till/useTill'
import { CourseFiringDialog } from './CourseFiringDialog'
import { setCourse } from './courses'
import { fireLines } from './sendToKitchen'

export function CourseFiring() {
  const till = useTill()
  const hasTables = useCompanyOption('pos.tables')
  const { open, onOpenChange } = useTillDialog('courses')
  const { cart } = useTillCart(open)
  return (
    <CourseFiringDialog
      open={open}
      onOpenChange={onOpenChange}
      cart={cart}
      onChooseCourse={({ key }, course) => setCourse(till, key, course)}
      onFire={(lines) => {
        const keys = lines.map(({ key }) => key)
        // The promise is handed on, since the dialog stays locked until it settles.
        return fireLines(till, keys, { hasTables })
      }}
    />
  )
}
