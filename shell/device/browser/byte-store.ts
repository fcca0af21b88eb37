/** Files in the browser's IndexedDB: bytes of databases, and pictures that wait to be sent. */
const table = 'files'

/**
 * The table is made when the browser has no such database yet. A higher version would run this
 * again, where creating an existing table fails.
 */
function store(): Promise<IDBDatabase> {
  const request = indexedDB.open('phone', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(table)
  return ended(request)
}

/**
 * Must get the request before its events can fire, so without waiting in between.
 */
const ended = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The browser keeps no files'))
  })

async function use<T>(mode: IDBTransactionMode, work: (files: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const db = await store()
  try {
    return await ended(work(db.transaction(table, mode).objectStore(table)))
  } finally {
    // Also after failures. The browser lets a running transaction finish first.
    db.close()
  }
}

/**
 * Gives undefined for an unknown name.
 */
export const readFile = <Content>(name: string): Promise<Content | undefined> =>
  use('readonly', (files) => files.get(name) as IDBRequest<Content | undefined>)

/**
 * Replaces what had this name.
 */
export const writeFile = (name: string, content: unknown): Promise<unknown> =>
  use('readwrite', (files) => files.put(content, name))

export const removeFile = (name: string): Promise<unknown> => use('readwrite', (files) => files.delete(name))
