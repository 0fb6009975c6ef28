import { clearProblem } from '@/auth/problem'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import type { ActivePriceLevel } from '@/sale/cart/priceLevel'
import { isDebtor, type SelectedPatron, type TillPatronAccount } from '@/sale/saleSnapshot'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { hasTillPermission } from '../till/tillRights'
import { logPriceLevelAudit } from './priceLevelAudit'

/** The sale goes on meanwhile, at the ordinary prices. */
const ANSWER_LIMIT_MS = 8000

/**
 * Makes the sale this patron's, with his account and, where he has a price level, with its prices. Null takes the
 * patron off, and the cart goes back to its ordinary prices.
 */
export async function selectPatronWithPriceLevel(till: Till, patron: SelectedPatron | null): Promise<void> {
  if (till.cart.refusesChange()) return
  const isSomebody = Boolean(patron?.id)
  till.change('sale', {
    selectedPatron: isSomebody ? patron : null,
    patronAccount: patron && isDebtor(patron) ? debtorAccount(patron, 0) : null,
    priceLevel: null,
  })
  if (!patron || !isSomebody) return
  // That somebody was missing.
  clearProblem()

  const hasLevel = Boolean(patron.price_level_id)
  const mayApply = hasTillPermission(till, 'apply_price_level')
  if (hasLevel && !mayApply) {
    notify.warning('Patron has tier pricing, but you lack permission to apply it')
    audit(till, patron, 'denied_permission')
  }
  if (!hasLevel) audit(till, patron, 'no_level')

  const terms = await readTerms(till, patron, mayApply)
  // By now the till may serve the next customer, or the goods may have been paid for.
  if (till.read().sale.selectedPatron !== patron || till.cart.readCart().chargedTender) return
  if (terms) till.change('sale', { patronAccount: accountOf(patron, terms) })
  if (hasLevel && mayApply) applyPriceLevel(till, patron, terms?.priceLevel ?? null)
}

type Terms = Awaited<ReturnType<typeof askForTerms>>

/** Null without an answer. */
async function readTerms(till: Till, patron: SelectedPatron, mayApply: boolean): Promise<Terms | null> {
  const branchId = till.read().place.session?.branch_id
  // Who has just joined without a line has neither an account nor a price level.
  if (!branchId || !navigator.onLine || patron.id.startsWith('local-')) return null
  try {
    return await askForTerms(branchId, patron, mayApply)
  } catch (error) {
    console.warn('[POS] Account and price level of the patron not read:', error)
    return null
  }
}

function askForTerms(branchId: string, patron: SelectedPatron, mayApply: boolean) {
  const who = isDebtor(patron) ? { clientId: patron.fin_customer_id ?? patron.id } : { patronId: patron.id }
  const fields = { ...who, priceLevelId: mayApply ? patron.price_level_id : null }
  return askAtTill('get_patron_terms', branchId, fields, { timeoutMs: ANSWER_LIMIT_MS })
}

/** A client on hold or without credit pays at once. */
function debtorAccount(patron: SelectedPatron, balance: number): TillPatronAccount | null {
  const limit = Number(patron.credit_limit ?? 0)
  if (patron.is_on_hold || patron.credit_status === 'suspended' || limit <= 0) return null
  return {
    id: `fc:${patron.fin_customer_id ?? patron.id}`,
    account_number: patron.client_code ?? '',
    balance,
    credit_limit: limit,
    status: 'active',
    patronName: patron.name,
    kind: 'debtor',
  }
}

function accountOf(patron: SelectedPatron, { account, outstanding }: Terms): TillPatronAccount | null {
  if (isDebtor(patron)) return debtorAccount(patron, Number(outstanding ?? 0))
  return (
    account && {
      id: account.id,
      account_number: account.account_number ?? '',
      balance: Number(account.balance),
      credit_limit: Number(account.credit_limit),
      status: account.status,
      patronName: patron.name,
    }
  )
}

function applyPriceLevel(till: Till, patron: SelectedPatron, level: PriceLevel | null): void {
  if (!level?.is_active) {
    // A trader who pays the ordinary price comes back to complain.
    if (!level) notify.warning('The price level could not be read — ordinary prices apply')
    audit(till, patron, 'inactive_level', level?.name)
    return
  }
  till.change('sale', { priceLevel: activeLevel(level) })
  notify.success(`Price level applied: ${level.name}`)
  audit(till, patron, 'applied', level.name)
}

type PriceLevel = NonNullable<ActionReply<'get_patron_terms'>['priceLevel']>

const activeLevel = ({ id, name, default_discount_percent, prices }: PriceLevel): ActivePriceLevel => ({
  id,
  name,
  default_discount_percent: Number(default_discount_percent ?? 0),
  prices: Object.fromEntries(Object.entries(prices).map(([productId, price]) => [productId, Number(price)])),
})

function audit(
  till: Till,
  patron: SelectedPatron,
  outcome: Parameters<typeof logPriceLevelAudit>[0]['outcome'],
  priceLevelName?: string,
): void {
  const { session } = till.read().place
  void logPriceLevelAudit({
    branchId: session?.branch_id ?? null,
    patronId: patron.id,
    patronName: patron.name,
    priceLevelId: patron.price_level_id ?? null,
    priceLevelName,
    outcome,
  })
}
