/** The viewer's library needs it, in the page and in its worker, and brings it for no browser. Safari has it since 17.4. */
if (!('withResolvers' in Promise))
  Object.assign(Promise, {
    withResolvers() {
      let ends = {}
      const promise = new Promise((resolve, reject) => (ends = { resolve, reject }))
      return { promise, ...ends }
    },
  })

export {}
