import { askShop, type Shop, type ShopCall } from './shop'

/** A shop that charges VAT takes its prices with it or without. One that charges none shows them as they come. */
export async function arePricesWithVat(shop: Shop, calls: ShopCall[]): Promise<boolean> {
  const isOn = async (path: string) => {
    const { reply } = await askShop<{ value?: unknown }>(shop, calls, 'settings.tax', `settings/${path}`)
    return reply.value === 'yes'
  }
  return (await isOn('tax/woocommerce_prices_include_tax')) || !(await isOn('general/woocommerce_calc_taxes'))
}
