import type { Device, Tab } from './device'
import type { Shop } from './shop'

/** What everybody at a till needs of the application. */
export const loadTill = async () => ({
  ...(await import('@/pos/completion/requestPayment')),
  ...(await import('@/pos/completion/submitPayment')),
  ...(await import('@/pos/staff/staffSignIn')),
  ...(await import('@/pos/till/background')),
  ...(await import('@/pos/till/gates/signIn')),
  ...(await import('@/pos/till/testTill')),
  ...(await import('@/printing/queue/printQueue')),
  ...(await import('@/terminal/connectivity/connectivityMonitor')),
})

type Modules = Awaited<ReturnType<typeof loadTill>>
export type Till = ReturnType<Modules['testTill']>
export type Place = NonNullable<Parameters<Modules['testTill']>[0]>

interface TillPage<More extends Modules> {
  tab: Tab & More
  till: Till
}

/** A page with a till that also does what it does by itself: send, print, and look after its line. */
export async function openTillPage<More extends Modules>(
  device: Device,
  load: () => Promise<More>,
  place: Place,
  { tenant }: Shop,
): Promise<TillPage<More>> {
  const tab = await device.openTab(load)
  const till = await tab.run(async () => {
    const opened = tab.testTill(place)
    tab.runTill(opened)
    tab.printQueue.watch(tenant.branchId)
    tab.watchTerminal({ branchId: tenant.branchId, tenantId: tenant.id })
    tab.subscribeSyncStatus(() => opened.change('place', { isOnline: tab.getSyncStatus().isOnline }))
    return opened
  })
  return { tab, till }
}
