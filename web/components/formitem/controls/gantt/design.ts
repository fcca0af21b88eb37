import { defineDesign } from '@/components/designer/core/control-design'

export const gantt = defineDesign({
  type: 'gantt',
  defaults: {
    type: 'gantt',
    title: '甘特图',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    accordion: false,
    defaultValue: '',
    datasource: '',
    options: {
      colwidth: 20,
      rowheight: 20,
      labelfield: '',
      idfield: '',
      startfield: '',
      durationfield: '',
      parentfield: '',
      displayhour: false,
      maxheight: 500,
      displayoperation: false,
      items: [
        { id: 1, label: 'ID', value: 'id', width: 40 },
        { id: 2, label: 'Description', value: 'label', width: 200, expander: true, html: true },
      ],
    },
  },
})
