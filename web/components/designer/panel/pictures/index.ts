import { h } from 'vue'
import { lazyView } from '@/lib/lazy-view'
import type { Panel } from '../panel'
import type { RowAction, Target } from '../rows'

/** Buttons beside an address: they offer the pictures that the client brings for big screens. */

const PictureChoice = lazyView(() => import('./PictureChoice.vue'))

type Choice = Pick<InstanceType<typeof PictureChoice>['$props'], 'offers' | 'paths'>

function pictureButton(title: string, choice: Choice): RowAction {
  const view = (given: { entry: Target; panel: Panel }) => h(PictureChoice, { ...given, ...choice })
  view.props = ['entry', 'panel']
  return {
    text: '选择图片',
    icon: 'el-icon-search',
    run: (entry, panel) => panel.openEntry({ title, entry, component: view }),
  }
}

/** For pictures and borders. The name is kept both as `src` and as `bgimg`. */
export const choosePicture = pictureButton('图片选择', {
  offers: ['partbg', 'parthead', 'icon'],
  paths: ['src', 'bgimg'],
})

/** For the ground of a whole screen. */
export const chooseScreenPicture = pictureButton('图片选择1', { offers: ['screenbg'], paths: ['bgimg'] })
