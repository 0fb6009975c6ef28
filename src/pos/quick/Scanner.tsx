import { notify } from '@/ui/layers/toast'
import { playNotSoldSound } from '../alertSounds'
import { useScannerKeys } from '../grid/useScannerKeys'
import { useTill, useTillState } from '../till/useTill'
import { addByBarcode } from './addByBarcode'

/** Puts on the order what is scanned anywhere on the till. Under the launcher, keys are somebody's staff code. */
export function Scanner() {
  const isLocked = useTillState(({ staff }) => staff.launcherOverlayOpen)
  return isLocked ? null : <Listening />
}

function Listening() {
  const till = useTill()
  useScannerKeys(
    (code) => void addByBarcode(till, code),
    () => {
      playNotSoldSound()
      notify.warning('Not added. Finish or close what is open, then scan it again.', { id: 'scanned' })
    },
  )
  return null
}
