import { ServerFunctionError } from '@/core/serverFunctions'
import { type ActionFields, type ActionReply, askAtTill } from '@/device/terminalProxy'
import type { ModifierChoice } from '@/pos/lines/modifiers'
import type { CartLine } from '@/sale/cart/cartLine'

export type KioskOrderType = 'dinein' | 'takeaway'

export const ORDER_TYPE_NAMES: Record<KioskOrderType, string> = { dinein: 'Dine In', takeaway: 'Take Away' }

/** A member who has said his number. Others read along, so he goes by his first name. */
export type KioskPatron = NonNullable<ActionReply<'greet_member'>['member']>

export type KioskVoucher = ActionReply<'order_at_kiosk'>['voucher']

/** Who orders, and how he wants to have it. */
export interface KioskGuest {
  orderType: KioskOrderType
  member: KioskPatron | null
  /** As he has typed it. */
  name: string
}

/** By whom the order is called out. */
export const calledName = ({ member, name }: KioskGuest) => (member ? member.firstName : name.trim())

/** A cart's line names its modifiers and what they cost. The backend wants to know which they are, and how many. */
export type KioskLine = CartLine & { choices?: readonly ModifierChoice[] }

type Goods = ActionFields<'order_at_kiosk'>['goods']

/** No prices and no names: those are the branch's to say. */
const goodsOf = (lines: readonly KioskLine[]): Goods =>
  lines.map(({ productId, quantity, choices = [], removedIngredients = [], specialNote }) => ({
    productId,
    quantity,
    modifiers: choices.map(({ modifierItemId: id, quantity: count }) => ({ id, quantity: count })),
    removedIngredients,
    note: specialNote,
  }))

/** How the guest wants a line, in words that he would use. */
export const wishesOf = ({ modifiers, removedIngredients, specialNote }: CartLine): string =>
  [
    ...(modifiers ?? []).map(({ name }) => name),
    ...(removedIngredients ?? []).map((name) => `no ${name.toLowerCase()}`),
    ...(specialNote ? [specialNote] : []),
  ].join(', ')

const ATTEMPTS = 2

/**
 * Puts orders on the tills' list. An answer may get lost: the same order is asked for under the same id, and gives the
 * same voucher, also when the guest has gone back to his menu in between.
 */
export function voucherDesk(newId: () => string) {
  const ids = new Map<string, string>()
  return async (branchId: string, guest: KioskGuest, lines: readonly KioskLine[]): Promise<KioskVoucher> => {
    const order = {
      customerName: calledName(guest),
      memberId: guest.member?.id,
      orderType: guest.orderType,
      goods: goodsOf(lines),
    }
    const contents = JSON.stringify(order)
    const id = ids.get(contents) ?? newId()
    ids.set(contents, id)
    for (let attempt = 1; ; attempt++) {
      try {
        return (await askAtTill('order_at_kiosk', branchId, { id, ...order })).voucher
      } catch (error) {
        const isLost = error instanceof ServerFunctionError && error.kind === 'connection'
        if (!isLost || attempt === ATTEMPTS) throw error
      }
    }
  }
}

/** Something in the order isn't sold here any more. */
export const isOffTheMenu = (error: unknown) =>
  error instanceof ServerFunctionError && error.reply.code === 'CHANGED'
