import { prerender } from 'react-dom/static.edge'
import { unconfirmedClaims } from '../content/claims'
import { VISITORS_PAGES } from './pages'
import { VisitorsPage } from './VisitorsPage'

export { unconfirmedClaims }

/** A page's finished HTML, made while the application is built. */
export async function htmlOf(address: string): Promise<string> {
  const Page = await VISITORS_PAGES[address]!()
  const { prelude } = await prerender(<VisitorsPage Page={Page} />, {
    // By itself it would hide larger parts until a script puts them in their place.
    progressiveChunkSize: Number.POSITIVE_INFINITY,
    onError(error) {
      throw error
    },
  })
  return new Response(prelude as ReadableStream).text()
}
