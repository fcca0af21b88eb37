/*
 * Shows a table of recent orders with buttons, cut into pages.
 */
import type { Sample } from '../sample'

const text = (field: string, label: string) => ({ field, label, visible: true, coltype: '', width: 120 })

/**
 * Twelve rows at five a page make three pages, the last with two. The buttons mix two ways of
 * naming: `name` with `label`, and `btnid` with `btntitle`.
 */
export const samples: Sample[] = [
  {
    config: {
      type: 'tableview',
      key: 't1',
      name: 'table_1',
      title: '最近订单',
      datasource: 'orders',
      pagesize: 5,
      height: '240px',
      cols: [text('code', '订单号'), text('customer', '客户'), text('amount', '金额')],
      btns: [
        { name: 'more', label: '更多', btntype: 'primary' },
        { name: 'new', label: '新增', btntype: 'text' },
        { btnid: 'print', btntitle: '打印', type: 'success' },
      ],
      clickevent: 'console.info(btnname)',
    },
    remotedata: {
      orders: Array.from({ length: 12 }, (_, index) => ({
        code: `SO2026-${String(index + 1).padStart(3, '0')}`,
        customer: ['江南机械', '海岳电子', '北辰材料'][index % 3],
        amount: 1200 + index * 350,
      })),
    },
  },
]
