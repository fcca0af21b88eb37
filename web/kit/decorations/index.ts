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

export const ActiveRing = late(() => import('./ActiveRing.vue'))
export const CapsuleChart = late(() => import('./CapsuleChart.vue'))
export const DigitalFlop = late(() => import('./DigitalFlop.vue'))
export const GaugeChart = late(() => import('./GaugeChart.vue'))
export const PercentPond = late(() => import('./PercentPond.vue'))
export const ScrollBoard = late(() => import('./ScrollBoard.vue'))
export const ScrollRanking = late(() => import('./ScrollRanking.vue'))
export const WaterPond = late(() => import('./WaterPond.vue'))
