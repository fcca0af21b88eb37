/** Tests import this first: the app reads its settings as soon as it is loaded. */
Object.assign(globalThis, { zolvaSettings: { encodingKey: '0123456789ABCDEF0123456789ABCDEF' } })
