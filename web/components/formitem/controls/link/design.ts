/*
 * Describes the link control to the form designer, borrowing its property rows and events from the
 * button.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import type { FormItem } from '../../item/item'
import { buttonEvents, buttonRows } from '../button/design'
import { placed } from '../placed'
import Link from './Link.vue'

/**
 * The preview's item inherits everything from the real one except config, where disabled is off,
 * so a disabled link looks enabled without its design being changed.
 */
export const link = defineDesign({
  type: 'link',
  defaults: {
    title: '超链接',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    text: '超链接',
    btntype: 'primary',
    size: 'small',
    margin: '',
    padding: '',
    disabled: false,
    clickevent: '',
  },
  preview: {
    still: true,
    component: placed(Link, (item, config) => ({
      item: Object.create(item, { config: { value: { ...config, disabled: false } } }) as FormItem,
    })),
  },
  rows: { form: buttonRows },
  events: { form: buttonEvents },
})
