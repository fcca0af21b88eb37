/*
 * Describes the big-screen number flipper to the designer: its starting values, its panel rows and
 * its click event. Paths with a dot, such as style.fill, reach into the nested style object, while
 * the others sit on the control itself. The data source row is hidden while the parent container's
 * source is used, so the panel asks for one or the other.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, spacing } from '@/components/designer/panel/common-rows'
import { off } from '@/components/designer/panel/conditions'
import { buttons, colour, dataSet, number, onOff } from '@/components/designer/panel/rows'

/**
 * Numbers fill the marks by position: with 1 and 2, the template '{nt}/{nt}' reads 1/2, so
 * reordering the numbers changes what each mark shows.
 */
const templateNote =
  'number中的元素将被用于替换content内容模版中的{nt}标记，其替换顺序与模版标记的顺序一一对应，' +
  "如number = [1, 2, 3, 4]，模板内容：'数字{nt},数字{nt},数字{nt},数字{nt}'，" +
  "实际显示效果：'数字1,数字2,数字3,数字4'"

/**
 * The row labelled 标题 edits description, not title, which starts as 翻牌器 and has no row here. The
 * background picker allows opacity, as its starting colour already has an alpha of 0.5.
 */
export const digital = defineDesign({
  type: 'digital',
  defaults: {
    title: '翻牌器',
    width: '100%',
    height: '120px',
    numheight: '50px',
    numwidth: '100px',
    description: '指标名称',
    unit: '',
    content: '',
    tofixed: 2,
    textalign: 'center',
    valuesplit: true,
    rowgap: 0,
    style: { fontsize: 30, fill: '#3de7c9', bgcolor: 'rgba(145, 161, 204, 0.5)' },
    colors: 'green,skyblue,orange',
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      display,
      ...spacing,
      {
        label: '数据源格式',
        editor: { kind: 'info', text: () => "数组，如[{value:50,name:'一月'},{value:60,name:'二月'}]" },
      },
      { label: '标题', path: 'description' },
      { label: '计量单位', path: 'unit' },
      { label: '标题字体大小', path: 'style.desfontsize', editor: number() },
      { label: '标题颜色', path: 'style.desfill', editor: colour() },
      { label: '使用父容器数据源', path: 'isbindparent', editor: onOff() },
      { label: '数据源', path: 'datasource', editor: dataSet(), when: off('isbindparent') },
      { label: '*值字段', path: 'valuefield' },
      { label: '内容模版(使用\\n进行换行)', path: 'content', note: templateNote },
      { label: '小数位数', path: 'tofixed', editor: number() },
      { label: '行间距', path: 'rowgap', editor: number() },
      { label: '字体大小', path: 'style.fontsize', editor: number() },
      { label: '文字颜色', path: 'style.fill', editor: colour() },
      { label: '背景颜色', path: 'style.bgcolor', editor: colour({ opacity: true }) },
      {
        label: '水平对齐方式',
        path: 'textalign',
        editor: buttons(['left', '居左'], ['center', '居中'], ['right', '居右']),
      },
      { label: '千分位显示', path: 'valuesplit', editor: onOff() },
      { label: '标题下边距', path: 'marginbottom', placeholder: '默认18' },
      { label: '控件高度', path: 'height' },
      { label: '控件宽度', path: 'width' },
      { label: '数字高度', path: 'numheight' },
      { label: '数字宽度', path: 'numwidth' },
    ],
  },
  events: { screen: [{ key: 'clickevent', label: '点击事件', title: '点击事件,参数:data' }] },
})
