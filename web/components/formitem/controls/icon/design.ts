/*
 * Describes the icon control to the designer: its starting values, a preview component of its own
 * and the three rows of its form panel. The icon is a string of classes or an expression in double
 * braces, and iconfield names a field for it instead.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { area } from '@/components/designer/panel/rows'
import IconPreview from './IconPreview.vue'

/**
 * There are rows for forms only.
 */
export const icon = defineDesign({
  type: 'icon',
  defaults: {
    title: '图标',
    icon: 'icon iconfont el-icon-view',
    display: 'inline-block',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
    iconfield: '',
    showdetail: false,
  },
  preview: { component: IconPreview },
  rows: {
    form: [
      { label: '样式style', path: 'iconstyle', editor: area(3) },
      {
        label: '图标',
        path: 'icon',
        note: "支持表达式，如 {{formdata.bmain=='1'?'el-icon-star-on':'el-icon-star-off'}}",
      },
      { label: '图标字段名', path: 'iconfield' },
    ],
  },
})
