import { defineDesign } from '@/components/designer/core/control-design'

export const zolvaboxmenu = defineDesign({
  type: 'zolvaboxmenu',
  defaults: {
    type: 'zolvaboxmenu',
    title: '宫格导航',
    icon: 'icon iconfont qelu-common-shouye-yulixiang',
    name: '',
    visible: true,
    options: {
      fontsize: 12,
      itemwidth: 80,
      itemheight: 80,
      span: 6,
      radius: 50,
      iconsize: '30px',
      itemmargin: '',
    },
  },
})
