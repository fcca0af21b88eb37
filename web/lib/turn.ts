/** Milliseconds after which a page no longer lets others go first. */
const patience = 5000

/**
 * Ends when the browser has nothing more urgent to do. Pages of one window share its time: so each does its longest piece
 * at a stretch, and the first is there soon, where all would else be there late.
 */
export const ownTurn = (): Promise<unknown> =>
  Promise.race([
    window.scheduler?.postTask(() => {}, { priority: 'background' }),
    new Promise((resolve) => setTimeout(resolve, patience)),
  ])
