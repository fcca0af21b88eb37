import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'

/** The drawing kit of big screens comes with the first piece that is drawn. Each fills the box around it. */
function late<Piece extends Component>(loader: AsyncComponentLoader<Piece>): Piece {
  return defineAsyncComponent<Piece>({
    loader,
    // A screen on a wall has nobody who would load it again.
    onError(error, retry, _fail, attempts) {
      if (attempts === 1) console.error(error)
      setTimeout(retry, Math.min(attempts, 30) * 1000)
    },
  })
}

export const Decoration = late(() => import('./Decoration.vue'))

/** A frame around what stands in its slot, which doesn't wait for the kit. */
export { default as BorderBox } from './BorderBox.vue'
