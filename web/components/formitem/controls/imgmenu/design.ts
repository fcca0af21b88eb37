/*
 * Describes the picture menu to the designer. It has rows and a click script for forms only; the
 * data source is the number of a menu definition, and the script gets the clicked item.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow } from '@/components/designer/panel/common-rows'

export const imgmenu = defineDesign({
  type: 'imgmenu',
  defaults: {
    title: '图片导航',
    icon: 'icon iconfont qelu-common-liebiao',
    options: {},
    defaultValue: '',
    cols: [],
  },
  preview: { frame: 'grid' },
  rows: {
    form: [
      nameRow,
      { label: '高度', path: 'height' },
      { label: '宽度', path: 'width', placeholder: '默认100%' },
      { label: '*数据源编号', path: 'datasource', note: '图片菜单定义编号' },
    ],
  },
  events: { form: [{ key: 'clickevent', label: '点击事件', title: '点击事件,参数item' }] },
})
