type Key = RequestInfo | URL

const urlOf = (key: Key) => (key instanceof Request ? key.url : new URL(key, 'https://tillora.test/').href)
const withoutQuery = (url: string) => url.split('?')[0]

/** The part of the browser's `Cache` that can be told apart by address and query. */
class FakeCache {
  readonly entries = new Map<string, { request: Request; response: Response }>()

  private found(key: Key, options?: CacheQueryOptions): string[] {
    const url = urlOf(key)
    const same = (stored: string) =>
      options?.ignoreSearch ? withoutQuery(stored) === withoutQuery(url) : stored === url
    return [...this.entries.keys()].filter(same)
  }

  async match(key: Key, options?: CacheQueryOptions): Promise<Response | undefined> {
    const [first] = this.found(key, options)
    return first === undefined ? undefined : this.entries.get(first)!.response.clone()
  }

  async put(key: Key, response: Response): Promise<void> {
    const url = urlOf(key)
    this.entries.set(url, { request: key instanceof Request ? key : new Request(url), response })
  }

  async delete(key: Key, options?: CacheQueryOptions): Promise<boolean> {
    const found = this.found(key, options)
    for (const url of found) this.entries.delete(url)
    return found.length > 0
  }

  async keys(): Promise<Request[]> {
    return [...this.entries.values()].map(({ request }) => request)
  }
}

/** Stands in for the browser's `caches` where there is no browser. */
export function createFakeCaches(): CacheStorage {
  const caches = new Map<string, FakeCache>()
  const storage = {
    open: async (name: string) => {
      if (!caches.has(name)) caches.set(name, new FakeCache())
      return caches.get(name)!
    },
    keys: async () => [...caches.keys()],
    delete: async (name: string) => caches.delete(name),
  }
  return storage as unknown as CacheStorage
}
