import { defineDesign } from '@/components/designer/core/control-design'

export const wpsdoc = defineDesign({
  type: 'wpsdoc',
  defaults: {
    type: 'wpsdoc',
    title: 'WPS文档',
    icon: 'icon el-icon-edit-outline',
    name: '',
    visible: true,
    text: 'WPS文档',
    savedisable: true,
    savemode: 'file',
    nocopy: false,
    docpath: '',
    filename: '',
    doctype: 'Writer',
    read: true,
    disabled: false,
    width: '100%',
    height: '100%',
    margin: '',
    padding: '',
    clickevent: '',
  },
})
