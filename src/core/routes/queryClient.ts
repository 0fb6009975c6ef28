import { notifyManager, onlineManager, QueryClient } from '@tanstack/react-query'
import { reportError } from '../errors/errorReporter'

// A task later, a busy page would take the second click of a double click first, and do twice what was asked once.
notifyManager.setScheduler(queueMicrotask)

// The library takes every page for one that begins with a line. A till that was switched on without one would then see
// no change when it comes, and go on all day without what it couldn't read. Tests outside a browser have no navigator.
onlineManager.setOnline(globalThis.navigator?.onLine !== false)

/** What the application has read from the backend. A mutation with an `onError` of its own reports for itself. */
export const queryClient = new QueryClient({
  defaultOptions: {
    // By itself the library holds everything back while the browser says "offline": a till would wait for its own
    // local catalogue, and a form for ever.
    queries: { retry: 1, networkMode: 'always', refetchOnReconnect: true },
    mutations: {
      networkMode: 'always',
      onError: (error) => void reportError(error, 'MUTATION_ERROR', { type: 'query_cache_mutation' }, 'high'),
    },
  },
})
