import { BACKEND_URL } from '@/core/backendClient'
import { keepLine, type OpenedChannels } from '@/core/liveLine'
import {
  CUSTOMER_DISPLAY_EVENT,
  CUSTOMER_DISPLAY_PRESENCE_INTERVAL_MS,
  CUSTOMER_DISPLAY_PRESENCE_WINDOW_MS,
  type CustomerDisplayCartLine,
  type CustomerDisplayMessage,
  type CustomerDisplayPresence,
  type CustomerDisplaySnapshot,
  openRelay,
} from '@/pos/customer-display/messages'
import { storedJson } from '@/shared/stored'

type Extras = NonNullable<OpenedChannels['display']>

/** What stays on the device: an installed display starts without its code, and perhaps without a network. */
interface Pairing {
  code: string
  terminalId: string | null
  businessName: string
  logoUrl: string | null
}

export interface FollowedTill extends Pairing {
  /** Why the backend doesn't let this screen in. */
  refusal: string | null
  /** What the till shows its customer. Null while it is silent. */
  sale: CustomerDisplaySnapshot | null
  /** What has just been rung up. */
  added: CustomerDisplayCartLine | null
  pictures: string[]
  products: Extras['products']
}

const PAIRING_KEY = 'tillora.customerDisplay'
const SILENCE_CHECK_MS = 1000
const ADDED_SHOWN_MS = 2200
/**
 * Each reply has new addresses for the same pictures, good for eight hours. Loaded anew with each of them, they would
 * cost a tablet on mobile data gigabytes a month.
 */
const PICTURES_KEPT_MS = 6 * 3600_000

const rememberedPairing = () => storedJson<Partial<Pairing>>(PAIRING_KEY, {})

/** Of the till that this device showed last. */
export const rememberedCode = (): string | null => rememberedPairing().code ?? null

/** Shows what the till with this pairing code shows its customer, until it is closed. */
export function followTill(code: string, show: (till: FollowedTill) => void) {
  const known = rememberedPairing()
  let state: FollowedTill = {
    code,
    terminalId: null,
    businessName: 'Tillora',
    logoUrl: null,
    ...(known.code === code && known),
    refusal: null,
    sale: null,
    added: null,
    pictures: [],
    products: [],
  }
  let latest: CustomerDisplayMessage | null = null
  let heardAt = 0
  let picturesAt = 0
  let adding: ReturnType<typeof setTimeout> | undefined

  function change(changes: Partial<FollowedTill>): void {
    state = { ...state, ...changes }
    show(state)
  }
  function pair(changes: Partial<Pairing>): void {
    change(changes)
    const { terminalId, businessName, logoUrl } = state
    try {
      localStorage.setItem(PAIRING_KEY, JSON.stringify({ code, terminalId, businessName, logoUrl }))
    } catch {
      // Its address still has the code.
    }
  }
  function hear(message: CustomerDisplayMessage): void {
    if (message.terminalId !== state.terminalId || isOutdated(message, latest)) return
    const before = latest
    latest = message
    heardAt = Date.now()
    const { businessName, logoUrl } = message
    if (businessName !== state.businessName || logoUrl !== state.logoUrl) pair({ businessName, logoUrl })
    // Most answers say what is known.
    if (before?.page === message.page && before.changedAt === message.changedAt) return
    const added = before && addedLine(before.cart, message.cart)
    change(added ? { sale: message, added } : { sale: message })
    if (!added) return
    clearTimeout(adding)
    adding = setTimeout(() => change({ added: null }), ADDED_SHOWN_MS)
  }
  function fallSilent(): void {
    latest = null
    change({ sale: null, added: null })
  }

  const relay = openRelay()
  relay?.addEventListener('message', ({ data }: MessageEvent<CustomerDisplayMessage>) => {
    if (data.type === 'snapshot') hear(data)
  })
  function sayHere(): void {
    line.send('present', 'here', {})
    const { terminalId } = state
    if (terminalId) relay?.postMessage({ type: 'presence', terminalId } satisfies CustomerDisplayPresence)
  }

  const line = keepLine(() => ({ pairingCode: code }), {
    onMessage(channel, event, payload) {
      if (channel === 'shown' && event === CUSTOMER_DISPLAY_EVENT) hear(payload as CustomerDisplayMessage)
    },
    onOpen: sayHere,
    onReply({ display }) {
      if (!display) return
      const { terminal, products } = display
      const pictures = display.pictures.map((path) => BACKEND_URL + path)
      const areKept =
        Date.now() - picturesAt < PICTURES_KEPT_MS && filesOf(pictures) === filesOf(state.pictures)
      if (!areKept) picturesAt = Date.now()
      const isNew = terminal.id !== state.terminalId
      pair({ terminalId: terminal.id })
      change({ refusal: null, products, pictures: areKept ? state.pictures : pictures })
      if (isNew) sayHere()
    },
    onRefused({ message, reply }) {
      if (reply.code === 'NOT_PAIRED') {
        pair({ terminalId: null })
        fallSilent()
        const refusal = `Pairing code "${code}" not found. Check it in Setup & Help → Customer Display in the back office.`
        change({ refusal })
      } else if (!state.terminalId) {
        // Somebody else's wrong codes may shut out a display that is in the right: it then goes on with its pictures.
        change({ refusal: message })
      }
    },
  })
  const timers = [
    setInterval(sayHere, CUSTOMER_DISPLAY_PRESENCE_INTERVAL_MS),
    // By the clock: while a device sleeps, its timers stand still.
    setInterval(() => {
      if (latest && Date.now() - heardAt > CUSTOMER_DISPLAY_PRESENCE_WINDOW_MS) fallSilent()
    }, SILENCE_CHECK_MS),
  ]
  show(state)
  sayHere()

  return {
    retry: line.renew,
    close() {
      for (const timer of timers) clearInterval(timer)
      clearTimeout(adding)
      line.close()
      relay?.close()
    },
  }
}

function isOutdated(message: CustomerDisplayMessage, latest: CustomerDisplayMessage | null): boolean {
  if (!latest) return false
  return message.page === latest.page ? message.number <= latest.number : message.changedAt < latest.changedAt
}

/** Without the tokens that let them be read. */
const filesOf = (pictures: string[]) => pictures.map((address) => address.split('?')[0]).join()

/** The one line that has grown. An order that is taken back comes with all of its lines, and none is news. */
function addedLine(
  before: readonly CustomerDisplayCartLine[],
  cart: readonly CustomerDisplayCartLine[],
): CustomerDisplayCartLine | undefined {
  const quantities = new Map(before.map(({ key, quantity }) => [key, quantity]))
  const grown = cart.filter(({ key, quantity, price }) => price >= 0 && quantity > (quantities.get(key) ?? 0))
  return grown.length === 1 ? grown[0] : undefined
}
