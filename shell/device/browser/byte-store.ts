/** Files of bytes in the browser's IndexedDB. */
const table = 'files'

function store(): Promise<IDBDatabase> {
  const request = indexedDB.open('phone', 1)
  request.onupgradeneeded = () => request.result.createObjectStore(table)
  return ended(request)
}

const ended = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The browser keeps no files'))
  })

export async function readBytes(name: string): Promise<Uint8Array | undefined> {
  const db = await store()
  try {
    return await ended<Uint8Array | undefined>(db.transaction(table).objectStore(table).get(name))
  } finally {
    db.close()
  }
}

export async function writeBytes(name: string, bytes: Uint8Array): Promise<void> {
  const db = await store()
  try {
    await ended(db.transaction(table, 'readwrite').objectStore(table).put(bytes, name))
  } finally {
    db.close()
  }
}
