/*
 * Shows a portal page with its controls inside containers: an aside with a filter card, then a
 * main part with a card of inputs and a tab panel. `field` builds the inputs, `columns` deals them
 * into a layout, and the widgets with a data source read `depots` from the sample's `remotedata`.
 */
import type { ControlDescriptor } from '../../../common/design'
import type { Sample } from '../sample'

const choices = ['华东', '华南', '华北'].map((label, index) => ({ label, value: String(index + 1) }))
/**
 * `city` and `code` are columns of `depots`.
 */
const rows = { bremote: 1, datasource: 'depots', labelname: 'city', valuename: 'code' }
/**
 * `retfield` is the name that `field` gives the refer control, so the two must change together.
 */
const reference = { autorefer: 1, referformid: 'people', referfield: 'code', retfield: 'f_refer' }
/**
 * The colour's `#` must be encoded, since it would start a fragment in a URL.
 */
const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><rect width="4" height="3" fill="${colour}"/></svg>`,
  )}`

/**
 * Key, name and field come from the type, so a time control gets f_time for all three. A second
 * control of one type needs its own key through `more`: the text box in the aside passes q, and
 * keeps f_text as name and field.
 */
const field = (type: string, title: string, more: ControlDescriptor = {}): ControlDescriptor => ({
  type,
  title,
  key: `f_${type}`,
  name: `f_${type}`,
  field: `f_${type}`,
  ...more,
})

/**
 * `samples` cuts this list after six, so the order decides the column.
 */
const inputs: ControlDescriptor[] = [
  field('text', '客户'),
  field('refer', '业务员', { isfilter: true, options: { ...reference, placeholder: '请选择' } }),
  field('number', '金额', { options: { min: 0, precision: 2, controls: true } }),
  field('date', '日期', { isfilter: true }),
  field('time', '时间'),
  field('select', '仓库', { isfilter: true, options: { ...rows, multiple: true } }),
  field('radiogroup', '地区', { options: { options: choices, inline: true } }),
  field('checkboxgroup', '渠道', { options: { options: choices, inline: true } }),
  field('checkbox', '已结清'),
  field('switch', '提醒'),
  field('rate', '评分', { options: { max: 5 } }),
  field('slider', '折扣'),
]

const shown: ControlDescriptor[] = [
  field('step', '进度', { options: { options: [{ title: '下单' }, { title: '发货' }, { title: '收款' }] } }),
  field('image', '产品', {
    options: { datasource: 'depots', field: 'picture', labelfield: 'city', width: '90px', preview: 1 },
  }),
  { type: 'label', key: 'l1', options: { displaytext: '本月<b>销售</b>' } },
  { type: 'tag', key: 't1', options: { fromdatasource: true, datasource: 'depots', field: 'city' } },
  { type: 'btngroup', key: 'g1', size: 'small', cols: [{ type: 'button', key: 'b1', text: '查询' }] },
]

/**
 * The 24 units are shared out evenly, so two lists get 12 each; pass a number of lists that
 * divides 24. The key depends on that number alone: y2 for two lists.
 */
const columns = (...lists: ControlDescriptor[][]): ControlDescriptor => ({
  type: 'layout',
  key: `y${lists.length}`,
  gutter: 16,
  cols: lists.map((items) => ({ span: 24 / lists.length, items })),
})

/** The controls of a portal page in its containers. */
export const samples: Sample[] = [
  {
    config: {
      type: 'container',
      key: 'page',
      layout: 'lr',
      visible: true,
      aside: { visible: true, width: 200 },
      asideitems: [{ type: 'card', key: 'c0', title: '筛选', cols: [field('text', '', { key: 'q' })] }],
      mainitems: [
        {
          type: 'card',
          key: 'c1',
          title: '输入',
          titleline: 1,
          bcollapse: true,
          btnshap: 'button',
          btns: [{ name: 'more', label: '更多' }],
          cardstyle: 'margin:0 8px 8px 8px',
          cols: [columns(inputs.slice(0, 6), inputs.slice(6))],
        },
        {
          type: 'tabpanel',
          key: 'p1',
          value: 'one',
          cols: [
            { name: 'one', label: '显示', items: shown },
            { name: 'two', label: '其他', items: [{ type: 'clock', key: 'k', showtime: true }] },
          ],
        },
      ],
    },
    remotedata: {
      depots: [
        { code: 'sh', city: '上海', picture: picture('#2f6fdb') },
        { code: 'gz', city: '广州', picture: picture('#17803d') },
      ],
    },
    isOnPage: true,
    width: 1100,
  },
]
