/*
 * Shows one set of visits in a calendar by month, by week and along four resource timelines.
 * `moment` dates every visit from the day the module loads, so the rows stay near the current day.
 * The timeline samples lay `timeline` and a lower height over the shared `config`.
 */
import type { Sample } from '../sample'

/**
 * Read once, so that all rows count from the same day.
 */
const today = new Date()
/** A moment near today, so that every view has something to show. */
const moment = (day: number, time = '') => {
  // Day numbers past a month's end roll over: 31 January with `day` 2 gives 2 February.
  const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() + day)
  const parts = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  // `trim` drops the blank left by an empty `time`, leaving a date alone, as visit 3 has.
  return `${parts.map((part) => String(part).padStart(2, '0')).join('-')} ${time}`.trim()
}

/**
 * Visits 1 and 2 overlap from 10:00 to 10:30, visit 5 has no end, and `room` holds a `code` from
 * `rooms`, nested or not.
 */
const remotedata = {
  visits: [
    { id: 1, title: '拜访华东客户', from: moment(0, '09:00:00'), to: moment(0, '10:30:00'), room: 'r1' },
    {
      id: 2,
      title: '合同评审',
      from: moment(0, '10:00:00'),
      to: moment(0, '12:00:00'),
      room: 'r2',
      colour: '#17803d',
    },
    { id: 3, title: '年终盘点', from: moment(-1), to: moment(3), room: 'r3', colour: '#c05200' },
    {
      id: 4,
      title: '培训 <b>第二期</b>',
      from: moment(2, '14:00:00'),
      to: moment(2, '17:00:00'),
      room: 'r2',
    },
    { id: 5, title: '发版', from: moment(0, '15:00:00'), room: 'r1', colour: 'yellow' },
    { id: 6, title: '周会', from: moment(0, '16:00:00'), to: moment(0, '17:00:00'), room: 'r3' },
  ],
  rooms: [
    {
      code: 'f1',
      title: '一楼',
      seats: 30,
      rooms: [
        { code: 'r1', title: '长江会议室', seats: 12 },
        { code: 'r2', title: '黄河会议室', seats: 18 },
      ],
    },
    { code: 'r3', title: '仓库', seats: 8 },
  ],
}

const config = {
  type: 'calendar',
  name: 'calendar_1',
  height: 520,
  datasource: 'visits',
  idfield: 'id',
  titlefield: 'title',
  startfield: 'from',
  endfield: 'to',
  colorfield: 'colour',
  displayeventtime: true,
  monthview: 1,
  weekview: 1,
  dayview: 1,
  eventclickevent: 'this.msg(data.title)',
  periodchange: "this.msg(dstart + ' – ' + dend)",
}

/**
 * `childname` is the key under which floor f1 nests its rooms.
 */
const timeline = {
  resdatasource: 'rooms',
  labelfieldid: 'code',
  labelfieldid1: 'room',
  childname: 'rooms',
  expanded: true,
  areafields: [
    { field: 'title', title: '会议室' },
    { field: 'seats', title: '座位', width: '40px' },
  ],
}

export const samples: Sample[] = [
  { config: { ...config, key: 'c1', defview: 'dayGridMonth' }, remotedata, width: 640 },
  {
    config: { ...config, key: 'c2', defview: 'timeGridWeek', alloweventmove: true, alloweventresize: true },
    remotedata,
    width: 640,
  },
  ...['resourceTimeline', 'resourceTimelineWeek', 'resourceTimelineMonth', 'resourceTimelineYear'].map(
    (defview) => ({
      config: { ...config, ...timeline, key: defview, height: 260, defview },
      remotedata,
      width: 640,
    }),
  ),
]
