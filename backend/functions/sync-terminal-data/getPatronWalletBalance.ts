/*
 * Looks up a patron's wallet within the caller's tenant and replies with it and its balance, or
 * with null when none is found.
 */
import { z } from 'zod'
import { terminalAction } from './action'
import { findWallet, walletBalance } from './patronWallet'

export const getPatronWalletBalance = terminalAction<'get_patron_wallet_balance'>({
  fields: z.object({ patronId: z.uuid() }),
  async run({ sql, fields, place }) {
    const wallet = await findWallet(sql, fields.patronId, place.tenantId)
    return { wallet: wallet ? { ...wallet, balance: await walletBalance(sql, wallet.id) } : null }
  },
})
