/*
 * Shows a carousel of two slides drawn as inline SVG, so that no image file is needed.
 */
import type { Sample } from '../sample'

/**
 * Without the encoding, the `#` of a colour would begin a URL fragment and cut the picture short.
 */
const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><rect width="16" height="9" fill="${colour}"/></svg>`,
  )}`

const options = { height: '200px', autoplay: true, interval: 3000, loop: true, arrow: 'hover' }

export const samples: Sample[] = [
  {
    config: {
      type: 'carousel',
      key: 'c1',
      name: 'carousel_1',
      clickevent: 'console.info(item)',
      options: { ...options, fromdatasource: true, datasource: 'news', field: 'picture', desfield: 'text' },
    },
    remotedata: {
      news: [
        { picture: picture('#2f6fdb'), text: '新品<b>上市</b>' },
        { picture: picture('#17803d'), text: '年终盘点安排' },
      ],
    },
  },
]
