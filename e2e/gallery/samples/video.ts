/*
 * Offers one video that plays a film of the demo documents and reports its events through strings
 * of code, and one that is titled as unplayable.
 */
import type { Sample } from '../sample'
import film from '../../../server/demo/documents/doc/samples/delivery.mp4?url'

/**
 * The `?url` import gives only the film's address, which `new URL` makes absolute. That needs
 * `location`, so the module has to be loaded in a page.
 */
export const samples: Sample[] = [
  {
    config: {
      type: 'video',
      key: 'v1',
      name: 'video_1',
      videourl: new URL(film, location.href).href,
      readyvent: 'console.info("ready", player.currentTime())',
      playevent: 'console.info("play", config.name)',
      endevent: 'console.info("end", player.cache_.duration)',
    },
  },
  {
    config: {
      type: 'video',
      title: 'of a fixed size, unplayable',
      key: 'v2',
      height: '180px',
      videourl: 'none.mp4',
    },
  },
]
