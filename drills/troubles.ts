import type { LoopbackPrinter } from '@/printing/testing/loopbackPrinter'
import type { Clock } from './clock'
import type { Device, Fate } from './device'
import type { MortalBackend } from './mortalBackend'
import type { Random } from './random'

/* What fails around tills while they are open. Each trouble passes, and ends with the evening. */

const SECOND = 1000
const MINUTE = 60 * SECOND

interface Evening {
  clock: Clock
  isOpen: () => boolean
}

/** A cable that is out, and lines that break, hang or lose what comes back. */
export async function disturbLine({ clock, isOpen }: Evening, device: Device, random: Random): Promise<void> {
  const troubles: (() => Fate)[] = [
    () => 'cut',
    () => 'unheard',
    () => 'hanging',
    () => random.pick(['answered', 'cut', 'unheard', 'late', 'hanging']),
  ]
  for (;;) {
    await clock.sleep(random.upTo(2 * MINUTE))
    if (!isOpen()) return
    const isUnplugged = random.chance(0.25)
    if (isUnplugged) {
      device.onLine = false
      device.tell('offline')
    } else {
      device.line = random.pick(troubles)
    }
    await clock.sleep(10 * SECOND + random.upTo(MINUTE))
    device.line = () => 'answered'
    device.onLine = true
    if (isUnplugged) device.tell('online')
  }
}

export async function disturbPrinter(
  { clock, isOpen }: Evening,
  printer: LoopbackPrinter,
  random: Random,
): Promise<void> {
  for (;;) {
    await clock.sleep(random.upTo(3 * MINUTE))
    if (!isOpen()) return
    printer.state = random.pick(['out of paper', 'silent', 'hangs up'])
    await clock.sleep(20 * SECOND + random.upTo(2 * MINUTE))
    printer.state = 'ready'
  }
}

/** In the middle of something that it writes. */
export async function killBackend(
  { clock, isOpen }: Evening,
  backend: MortalBackend,
  random: Random,
): Promise<void> {
  for (;;) {
    await clock.sleep(random.upTo(5 * MINUTE))
    if (!isOpen()) return
    await backend.dieAfter(random.upTo(500))
    await clock.sleep(5 * SECOND + random.upTo(MINUTE))
    await clock.during(backend.revive())
  }
}
