import { defineDesign } from '@/components/designer/core/control-design'
import { placeholder } from '@/components/designer/canvas/placeholder'
import { eventsAt, nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import { onOff, type PanelRow, type EventRow } from '@/components/designer/panel/rows'

const rows: readonly PanelRow[] = [
  nameRow,
  { label: '宽度', path: 'width', placeholder: '默认 100%' },
  { label: '视频地址', path: 'videourl' },
  { label: '循环播放', path: 'repeat', editor: onOff() },
  { label: '隐藏进度条', path: 'hiddenprocess', editor: onOff() },
]

const events: readonly EventRow[] = [
  {
    key: 'readyvent',
    label: '播放准备完成事件',
    title: '播放准备完成,参数:player,config;player.currentTime(60) 设置播放进度(秒)',
  },
  { key: 'playevent', label: '开始播放事件', title: '开始播放,参数:config;' },
  {
    key: 'timeupdatevent',
    label: '播放进度事件',
    title: '播放进度,参数:player,config; player.cache_.duration 总时长',
  },
  {
    key: 'endevent',
    label: '播放完毕事件',
    title: '播放进度,参数:player,config ; player.cache_.duration 总时长',
  },
]

const progress =
  '播放进度,参数:player,config; player.cache_.duration 总时长、player.currentTime() 当前时间进度'

const portalEvents: readonly EventRow[] = [
  {
    key: 'readyvent',
    label: '播放准备完成事件',
    title:
      '播放准备完成,参数:player,config; player.cache_.duration 总时长、player.currentTime(60) 设置播放进度(秒)',
  },
  { key: 'timeupdatevent', label: '播放进度事件', title: progress },
  { key: 'endevent', label: '播放完毕事件', title: progress },
]

const screenEvents: readonly EventRow[] = [
  ...eventsAt(events, 'readyvent'),
  {
    key: 'playevent',
    label: '开始播放事件',
    title:
      '开始播放,参数:player,config;player.currentTime(60) 设置播放进度(秒)、player.cache_.duration 总时长',
  },
  ...eventsAt(events, 'timeupdatevent'),
  {
    key: 'endevent',
    label: '播放完毕事件',
    title: '播放完毕,参数:player,config; player.cache_.duration 总时长',
  },
]

export const video = defineDesign({
  type: 'video',
  defaults: {
    title: '视频播放',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    cols: [],
    options: {},
  },
  preview: { component: placeholder('视频播放器(只允许mp4格式)', { plain: true, sized: true }) },
  rows: { form: rows, portal: rowsAt(rows, 'name', 'width', 'hiddenprocess'), screen: rows },
  events: { form: events, portal: portalEvents, screen: screenEvents },
})
