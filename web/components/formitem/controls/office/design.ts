import { defineDesign } from '@/components/designer/core/control-design'

export const office = defineDesign({
  type: 'office',
  defaults: {
    type: 'office',
    title: '在线文档',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    name: '',
    visible: true,
    text: '在线文档',
    savedisable: true,
    savemode: 'file',
    nocopy: false,
    docpath: '',
    filename: '',
    disabled: false,
    width: '100%',
    height: '100%',
    margin: '',
    padding: '',
    clickevent: '',
  },
})
