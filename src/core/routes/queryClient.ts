import { notifyManager, QueryClient } from '@tanstack/react-query'
import { reportError } from '../errors/errorReporter'

// A task later, a busy page would take the second click of a double click first, and do twice what was asked once.
notifyManager.setScheduler(queueMicrotask)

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
