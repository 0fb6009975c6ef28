import { readLinkedVoucher, resolveRegistration } from './customerAppApi'

/*
 * The pages for guests by themselves: their phones have none of the application's files, and wait for each of them on a
 * slow line. Where a host doesn't know of this entrance, the application shows the same pages.
 */

/** Asked for while the page itself is still on its way. Whoever tries again asks anew. */
function askedEarly<Data>(read: () => Promise<Data>): () => Promise<Data> {
  let early: Promise<Data> | null = read()
  // It is told by whoever waits for it.
  early.catch(() => {})
  return () => {
    const answer = early ?? read()
    early = null
    return answer
  }
}

/** The guest has his page by then, and keeps it where something blocks this. */
const countVisit = () =>
  import('../analytics/siteAnalytics').then(
    ({ trackPageView }) => trackPageView(),
    () => {},
  )

const [, section = '', first = '', second] = location.pathname.split('/').map(decodeURIComponent)
const page = import('./guestPage')
if (section.toLowerCase() === 'count') {
  const pin = new URLSearchParams(location.search).get('pin') ?? ''
  void page.then(({ showCount }) => showCount({ token: first, pin }))
} else if (first === 'v' && second) {
  const read = askedEarly(() => readLinkedVoucher(second))
  void page.then(({ showVoucher }) => showVoucher({ read }))
} else {
  const branchId = second || undefined
  const resolve = askedEarly(() => resolveRegistration(first, branchId))
  void page.then(({ showJoinPage }) => showJoinPage({ branchId, resolve })).then(countVisit)
}
