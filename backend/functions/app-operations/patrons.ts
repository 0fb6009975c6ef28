/*
 * Serves one page of members with what their wallets hold. `readPage` does the searching, sorting
 * and counting first; a second query then fetches balances for the ids on that page alone, and the
 * two are merged by member id.
 */
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'
import { anyOf, anywhereIn, pageFields, readPage, withNumber } from './pages'

interface Found {
  id: string
  name: string | null
  /** Missing once he has been forgotten, and where an import had none. */
  phone_number: string | null
  email: string | null
  memberCode: string | null
  tier: string | null
  loyalty_points: number
  /**
   * Sorting needs a value in every row, because Postgres puts nulls first when descending. With
   * `epoch` in their place, members who never came stand last when the latest visits are asked for
   * first.
   */
  last_visit: string | null
  /** His last visit, or long ago. */
  seen: string
}

/**
 * `id` is the member's id, not the wallet's, so that it can be matched with `Found`.
 */
interface Held {
  id: string
  postedBalanceCents: number
  availableBalanceCents: number
}

/** The company's members. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    const { rows, total } = await readPage<Found>(
      sql,
      scope,
      {
        rows: `select member.id, name, member.email, tier, loyalty_points, last_visit, member_code as "memberCode",
            coalesce(last_visit, 'epoch') as seen, member.created_at,
            case when phone_number !~ '^(legacy|deleted)-' then phone_number end as phone_number
          from patrons as member left join patron_app_profiles as profile on profile.patron_id = member.id
          where member.customer_id = $1`,
        columns: ['seen', 'created_at', 'loyalty_points'],
        search: anyOf(anywhereIn('name', 'email', '"memberCode"'), withNumber('phone_number')),
      },
      fields,
    )
    // Of the page alone: nobody sorts by what is in a wallet.
    const wallets = await jsonRows<Held>(
      sql,
      `select profile.patron_id as id, cents as "postedBalanceCents",
         case when wallet.status = 'active' then cents else 0 end as "availableBalanceCents"
       from patron_app_profiles as profile join patron_wallets as wallet on wallet.patron_id = profile.id
       cross join lateral (select round(internal.wallet_balance(wallet.id) * 100)::int as cents) as held
       where profile.patron_id = any ($1::uuid[])`,
      [rows.map(({ id }) => id)],
    )
    // A wallet's `patron_id` points to the app profile, so the query goes through the profile to
    // get back to the member. A wallet with 12.34 gives 1234 cents posted; available is 1234 too
    // if it is active and 0 otherwise.
    const held = new Map(wallets.map((wallet) => [wallet.id, wallet]))
    const nothing = { postedBalanceCents: 0, availableBalanceCents: 0 }
    // Later spreads win: the zeros stand unless a wallet was found. `held.get` gives undefined for
    // a member without one, and spreading that adds nothing.
    return { patrons: rows.map((member) => ({ ...nothing, ...member, ...held.get(member.id) })), total }
  },
})
