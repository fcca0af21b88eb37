/** Begins the next task: what waits for an answer has run by then, and the browser may have painted. */
export const nextTask = (): Promise<void> => new Promise((resolve) => setTimeout(resolve))
