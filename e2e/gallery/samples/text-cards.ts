/*
 * Pairs three widget configurations with data of their own, where `datasource` names a list under
 * `remotedata` and options such as `number` or `field` name properties of its rows.
 */
import type { Sample } from '../sample'

const notice = { color: '#ff0000', bgcolor: '#ccc', height: 40, scrollamount: '10', scrolldelay: '150' }

/**
 * The amounts differ in what `decimals: 2` has to deal with: three decimals in 1234567.891, one in
 * 98.5, and a word in place of a number. The second row of the first sample has no icon, and the
 * last unit and the news contain markup.
 */
export const samples: Sample[] = [
  {
    config: {
      type: 'statistic',
      key: 's1',
      name: 'statistic_1',
      clickevent: 'console.info(data)',
      options: {
        ...{ datasource: 'months', title: 'month', number: 'amount', iconfield: 'icon' },
        ...{ decimals: 2, span: 8, span1: 24, iconcolor: 'green' },
      },
    },
    remotedata: {
      months: [
        { month: '一月', amount: 1234567.891, icon: 'el-icon-goods' },
        { month: '二月', amount: 98.5 },
        { month: '三月', amount: '无', icon: 'el-icon-goods' },
      ],
    },
    width: 640,
  },
  {
    config: {
      type: 'datatext',
      key: 'd1',
      name: 'datatext_1',
      clickevent: 'console.info(data)',
      options: {
        ...{ datasource: 'months', title: 'month', number: 'amount', note: 'unit' },
        ...{ decimals: 2, span: 8, span1: 24 },
      },
    },
    remotedata: {
      months: [
        { month: '一月', amount: 1234567.891, unit: '元' },
        { month: '二月', amount: 98.5, unit: '元' },
        { month: '三月', amount: '无', unit: '<b>元</b>' },
      ],
    },
    width: 640,
  },
  {
    config: { type: 'marquee', key: 'm1', fromdatasource: 1, datasource: 'news', field: 'text', ...notice },
    remotedata: { news: [{ text: '新品<b>上市</b>，欢迎选购' }] },
  },
]
