/*
 * Switches wallet and community features and sets the limits for top-ups. Top-ups can't be turned
 * on before the gateway is ready, which is checked before anything is saved; whether the limits
 * fit together is checked on the settings that `changeSettings` gives back.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { changeSettings } from './changeSettings'
import { GATEWAY, isReady } from './gateway'

/** Nothing stands for no limit. */
const cents = z
  .int32('This amount is too large')
  .min(0, 'A limit can’t be below zero')
  .nullable()
  .transform((value) => value ?? 0)

/** What members can do with their money, and what the company shares with them. */
export default centreAction({
  right: 'administrator',
  fields: z.object({
    /** Only what was changed. */
    patch: z
      .object({
        wallet_balance_enabled: z.boolean(),
        wallet_topups_enabled: z.boolean(),
        wallet_payment_authorization_enabled: z.boolean(),
        wallet_support_enabled: z.boolean(),
        support_tickets_enabled: z.boolean(),
        community_enabled: z.boolean(),
        marketing_push_enabled: z.boolean(),
        wallet_topup_min_cents: cents,
        wallet_topup_max_cents: cents,
        wallet_topup_daily_cap_cents: cents,
      })
      .partial(),
  }),
  async run({ fields: { patch }, ...call }) {
    // Turning top-ups off, or not mentioning them, needs no gateway.
    if (patch.wallet_topups_enabled && !isReady(GATEWAY)) {
      throw new Refusal('Wallet top-ups need the PayFast wallet settings captured first.', {
        code: 'gateway_not_configured',
      })
    }
    // A patch may bring a new minimum alone, so it has to be compared with the limits already
    // stored.
    const settings = await changeSettings(call, 'wallet_features.saved', patch)
    const least = settings.wallet_topup_min_cents || 0
    // 0 means no limit and becomes `Infinity`. With a minimum of 5000, no maximum and a daily cap
    // of 3000, `most` is 3000 and the settings are refused.
    const most = Math.min(
      settings.wallet_topup_max_cents || Infinity,
      settings.wallet_topup_daily_cap_cents || Infinity,
    )
    if (least > most) {
      throw new Refusal(
        'The top-up minimum is above the maximum or the daily cap: nobody could load anything.',
      )
    }
    return {}
  },
})
