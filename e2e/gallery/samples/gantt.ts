/*
 * Shows one project plan twice: with a title and rows of the usual height, then with low rows,
 * operations and hours. Dates count from the current day, so the bars stay around now.
 */
import type { Sample } from '../sample'

/**
 * Steps are whole days in UTC, and the cut keeps the date part: on the 10th, `day(8)` gives the
 * 18th.
 */
const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10)

/**
 * The project rows are written to span their children: project 10 starts at -12 and lasts 34 days,
 * up to day 22, where task 14 ends (8 + 14). Change them together. A `parent` has to be the id of
 * another row.
 */
const tasks = [
  { id: 10, name: '春季新品上市', begin: day(-12), days: 34, done: 45, kind: 'project', folded: '0' },
  { id: 11, parent: 10, name: '市场调研', begin: day(-12), days: 6, done: 100, owner: '孙悦' },
  { id: 12, parent: 10, name: '样品打样', begin: day(-6), days: 10, done: 60, owner: '张伟' },
  { id: 13, parent: 10, name: '包装设计 A&B', begin: day(-2), days: 8, done: 20, owner: '李娜' },
  { id: 14, parent: 10, name: '首批生产', begin: day(8), days: 14, done: 0, owner: '王强' },
  { id: 20, name: '仓库搬迁', begin: day(2), days: 16, done: 10, kind: 'project', folded: '1' },
  { id: 21, parent: 20, name: '货架安装', begin: day(2), days: 5, done: 30, owner: '赵敏' },
  { id: 22, parent: 20, name: '盘点与搬运', begin: day(7), days: 11, done: 0, colour: '#d9822b' },
  { id: 30, name: '年度审计', begin: day(5), days: 4, done: 0, colour: '#7a5ccf', owner: '孙悦' },
]

const options = {
  idfield: 'id',
  labelfield: 'name',
  startfield: 'begin',
  durationfield: 'days',
  percentfield: 'done',
  typefield: 'kind',
  parentfield: 'parent',
  collapsedfield: 'folded',
  colorfield: 'colour',
  colwidth: 20,
  rowheight: 30,
  maxheight: 500,
  items: [
    { id: 1, label: '编号', value: 'id', width: 50, align: 'center' },
    { id: 2, label: '任务', value: 'label', width: 190, expander: true },
    { id: 3, label: '负责人', value: 'owner', width: 70 },
  ],
}

const clickevent = 'console.info(data.label, column.label)'
const shared = {
  type: 'gantt',
  datasource: 'tasks',
  clickevent,
  addevent: clickevent,
  addchildrenevent: clickevent,
}

/**
 * The second `rowheight` counts because it follows the spread: 20 replaces 30.
 */
export const samples: Sample[] = [
  {
    config: {
      ...shared,
      key: 'g1',
      name: 'gantt_1',
      title: '项目进度',
      options: { ...options, displayheader: 1 },
    },
    remotedata: { tasks },
    width: 900,
  },
  {
    config: {
      ...shared,
      key: 'g2',
      name: 'gantt_2',
      title: '',
      options: { ...options, rowheight: 20, displayoperation: true, displayhour: true },
    },
    remotedata: { tasks },
    width: 900,
  },
]
