import { defineDesign } from '@/components/designer/core/control-design'

export const tree = defineDesign({
  type: 'tree',
  defaults: {
    type: 'tree',
    title: '树形菜单',
    icon: 'icon iconfont qelu-common-icon_wangye',
    name: '',
    visible: true,
    nodeclick: '',
    size: 'mini',
    options: {
      showfilter: true,
      datasource: '',
      expandonclicknode: false,
      accordion: true,
      valuename: 'value',
      tablename: '',
      labelname: 'label',
      childrenname: 'children',
      width: '100%',
      tooltip: false,
      maxwords: 30,
      disabled: false,
    },
  },
})
