/** One object store of a browser database, opened once and shared. */
export interface ObjectStore {
  get<T>(key: string): Promise<T | undefined>;
  put(key: string, value: unknown): Promise<void>;
  getMany<T>(keys: readonly string[]): Promise<(T | undefined)[]>;
  putMany(entries: readonly (readonly [string, unknown])[]): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
  keys(): Promise<string[]>;
}

export function objectStore(databaseName: string): ObjectStore {
  const storeName = 'entries';
  let opening: Promise<IDBDatabase> | null = null;

  function open(): Promise<IDBDatabase> {
    opening ??= new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(databaseName, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(storeName);
      request.onsuccess = () => {
        request.result.onversionchange = () => {
          request.result.close();
          opening = null;
        };
        resolve(request.result);
      };
      request.onerror = () => {
        opening = null;
        reject(request.error);
      };
    });
    return opening;
  }

  async function run<T>(
    mode: IDBTransactionMode,
    work: (store: IDBObjectStore) => IDBRequest<T> | void,
  ): Promise<T | undefined> {
    const database = await open();
    return new Promise((resolve, reject) => {
      const transaction = database.transaction(storeName, mode);
      const request = work(transaction.objectStore(storeName));
      transaction.oncomplete = () => resolve(request ? request.result : undefined);
      transaction.onerror = transaction.onabort = () => reject(transaction.error);
    });
  }

  return {
    get: <T>(key: string) => run<T>('readonly', (store) => store.get(key) as IDBRequest<T>),
    put: async (key, value) => void (await run('readwrite', (store) => store.put(value, key))),
    async getMany<T>(keys: readonly string[]) {
      let requests: IDBRequest<T | undefined>[] = [];
      await run('readonly', (store) => void (requests = keys.map((key) => store.get(key))));
      return requests.map(({ result }) => result);
    },
    putMany: async (entries) =>
      void (await run('readwrite', (store) => {
        for (const [key, value] of entries) store.put(value, key);
      })),
    remove: async (keys) =>
      void (await run('readwrite', (store) => {
        for (const key of keys) store.delete(key);
      })),
    keys: async () => ((await run('readonly', (store) => store.getAllKeys())) ?? []).map(String),
  };
}
