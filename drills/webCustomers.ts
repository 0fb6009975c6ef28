import type { Bought, Item, StandInShop } from '../backend/storefront/standIn'
import type { Random } from './random'

/*
 * Who buys in a web shop, and what becomes of the notices that tell of it: some get lost, some come twice or after later ones,
 * and some are sent by somebody else.
 */

export interface WebCustomers {
  /** Stands on every paper and in every row of a dish: "#1042.2" is the second of order 1042's. */
  marksOf: (wcId: number) => string[]
  act: () => Promise<string>
  /** Everything that was on its way arrives. */
  settle: () => Promise<void>
}

type Notice = StandInShop['sent'][number]

const METHODS = ['payfast', 'payfast', 'payfast', 'cod'] as const

export function newWebCustomers(web: StandInShop, goods: readonly number[], random: Random): WebCustomers {
  const marks = new Map<number, string[]>()
  const onTheWay: Notice[] = []
  let orders = 0

  const { send } = web
  web.send = async (notice) => {
    const fate = random.upTo(10)
    if (fate === 0) return send({ ...notice, hook: { ...notice.hook, delivery_url: 'http://127.0.0.1:1' } })
    if (fate === 1) {
      onTheWay.push(notice)
      return 200
    }
    if (fate === 2) await send(notice)
    return send(notice)
  }

  async function order() {
    const name = ++orders
    const own: string[] = []
    const items = Array.from({ length: 1 + random.upTo(3) }, (_, at): Bought => {
      own.push(`#${name}.${at + 1}`)
      return {
        product_id: random.pick(goods),
        name: 'Burger',
        quantity: 1 + random.upTo(3),
        // Three for R100 come to no price for one.
        total: (100 + random.upTo(30_000)) / 100,
        choices: { Mark: own[at]! },
      }
    })
    const method = random.pick(METHODS)
    const isPaid = method !== 'cod' && random.chance(0.7)
    const status = method === 'cod' ? 'processing' : undefined
    const delivery = random.chance(0.3) ? 35 : 0
    // Its mark must be known before the kitchen's slip is.
    marks.set(web.orders.size, own)
    const { id } = await web.order({ items, delivery, method, isPaid, status })
    marks.set(id, own)
    return `#${name} is ordered as ${id}${isPaid ? '' : `, unpaid (${method})`}`
  }

  const anyOrder = (test: (order: Item) => boolean = () => true) => {
    const found = [...web.orders.values()].filter(test)
    return found.length > 0 ? random.pick(found) : undefined
  }
  const isPending = ({ status }: Item) => status === 'pending'

  async function pay() {
    const late = anyOrder(isPending)
    if (!late) return 'nobody owes anything'
    await web.pay(late.id)
    return `${late.id} is paid`
  }

  async function moveOn() {
    const changed = anyOrder()
    if (!changed) return 'nothing was ordered'
    const status = random.pick(
      isPending(changed) ? ['cancelled', 'failed', 'on-hold'] : ['cancelled', 'refunded', 'completed'],
    )
    await web.change(changed.id, { status })
    return `${changed.id} is ${status}`
  }

  async function forge() {
    const [sent] = web.sent.slice(-1)
    if (!sent) return 'nobody forges'
    const body = JSON.stringify({ ...JSON.parse(sent.body), id: 1, status: 'processing', total: '1.00' })
    const status = await send({ ...sent, hook: { ...sent.hook, secret: 'guessed', failures: 0 }, body })
    if (status === 200) throw new Error('A forged notice was taken in')
    return 'somebody forges a notice'
  }

  async function arrive() {
    const [late] = onTheWay.splice(random.upTo(onTheWay.length), 1)
    if (late) await send(late)
    return 'a late notice arrives'
  }

  return {
    marksOf: (wcId) => marks.get(wcId) ?? [],
    act: () => random.pick([order, order, order, order, pay, pay, moveOn, forge, arrive])(),
    async settle() {
      web.send = send
      for (const notice of onTheWay.splice(0)) await send(notice)
    },
  }
}
