import { markRaw } from 'vue'
import videojs from 'video.js/core.es.js'
import type Player from 'video.js/dist/types/player'
import 'video.js/dist/video-js.css'
import texts from 'video.js/dist/lang/zh-CN.json'
import { getLang, isChinese } from '@/lib/translation'

export type { Player }

const unplayable = '此视频暂无法播放，请稍后再试'

// Whatever the reason is, the user can do no more than wait.
const reasons = Object.keys(texts).filter((text) => / media /.test(text) && text.endsWith('.'))
videojs.addLanguage('zh-CN', {
  ...texts,
  ...Object.fromEntries(reasons.map((reason) => [reason, unplayable])),
})

/** Makes a video element a player with controls. It is ended by its `dispose`, which removes the element too. */
export function createPlayer(element: Element): Player {
  return markRaw(
    videojs(element, {
      autoplay: true,
      controls: true,
      preload: 'auto',
      language: isChinese() ? 'zh-CN' : 'en',
      playbackRates: [0.5, 1, 1.5, 2],
      fluid: true,
      responsive: true,
      // Narrower ones would have no progress bar.
      breakpoints: { tiny: 0, xsmall: 0, small: 480 },
      aspectRatio: '16:9',
      playsinline: true,
      poster: 'img/video.jpeg',
      notSupportedMessage: getLang(unplayable),
      controlBar: {
        timeDivider: true,
        durationDisplay: true,
        remainingTimeDisplay: false,
        pictureInPictureToggle: false,
      },
    }),
  )
}
