/*
 * Tells a till which wallet a member has, with its balance summed at that moment, or null if there
 * is none.
 */
import { z } from 'zod'
import { terminalAction } from '../action'
import { findWallet, walletBalance } from './patronWallet'

export default terminalAction({
  fields: z.object({ patronId: z.uuid() }),
  async run({ sql, fields, place }) {
    const wallet = await findWallet(sql, fields.patronId, place.tenantId)
    return { wallet: wallet ? { ...wallet, balance: await walletBalance(sql, wallet.id) } : null }
  },
})
