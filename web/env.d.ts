/// <reference types="vite/client" />

declare module 'element-plus/dist/index.full.min.mjs' {
  export * from 'element-plus'
}

/** The player without streaming formats. */
declare module 'video.js/core.es.js' {
  export { default } from 'video.js'
}

/** What we use of the legend that turns pages. */
declare module 'echarts/lib/component/legend/ScrollableLegendView.js' {
  import type { ComponentView, graphic } from 'echarts/core'

  interface Legend {
    getOrient(): { index: 0 | 1 }
  }
  export default class extends ComponentView {
    static override type: string
    getContentGroup(): InstanceType<typeof graphic.Group>
    /** Called at the end of each layout. */
    _updatePageInfoView(legend: Legend, page: { contentPosition: [x: number, y: number] }): void
  }
}
