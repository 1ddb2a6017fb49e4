const keyOf = (request: RequestInfo | URL, ignoreSearch = false): string => {
  const url = new URL(request instanceof Request ? request.url : request);
  if (ignoreSearch) url.search = '';
  return url.href;
};

/** The browser's caches in memory, as far as the offline worker uses them. */
export function fakeCaches(): CacheStorage {
  const stores = new Map<string, Map<string, Response>>();
  const open = (name: string) => {
    const store = stores.get(name) ?? new Map<string, Response>();
    stores.set(name, store);
    return {
      match: async (request: RequestInfo | URL, options?: CacheQueryOptions) =>
        store.get(keyOf(request, options?.ignoreSearch))?.clone(),
      put: async (request: RequestInfo | URL, response: Response) => void store.set(keyOf(request), response.clone()),
      delete: async (request: RequestInfo | URL) => store.delete(keyOf(request)),
    };
  };
  return {
    open: async (name: string) => open(name),
    keys: async () => [...stores.keys()],
    delete: async (name: string) => stores.delete(name),
  } as unknown as CacheStorage;
}
