import { defineDesign } from '@/components/designer/core/control-design'

export const tagdata = defineDesign({
  type: 'tagdata',
  defaults: {
    type: 'tagdata',
    title: '数据标签',
    icon: 'icon iconfont el-icon-tickets',
    name: '',
    visible: true,
    datasource: '',
    codefield: '',
    namefield: '',
    typefield: '',
    btntype: 'primary',
    btnsize: 'small',
    display: 'block',
    size: '',
    field: '',
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
  },
})

export const support = defineDesign({
  type: 'support',
  defaults: {
    type: 'support',
    title: '点赞',
    icon: 'icon iconfont qelu-common-zantianchong',
    name: '',
    visible: true,
    display: 'inline-block',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
  },
})

export const viewcount = defineDesign({
  type: 'viewcount',
  defaults: {
    type: 'viewcount',
    title: '查看计数',
    icon: 'icon iconfont el-icon-view',
    name: '',
    visible: true,
    display: 'inline-block',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
    showdetail: false,
  },
})

export const mystore = defineDesign({
  type: 'mystore',
  defaults: {
    type: 'mystore',
    title: '我的收藏',
    icon: 'icon iconfont el-icon-star-off',
    name: '',
    visible: true,
    display: 'inline-block',
    size: '',
    field: '',
    isbind: false,
    options: { fontsize: '16px', keyfield: '', vouchtype: '' },
  },
})
