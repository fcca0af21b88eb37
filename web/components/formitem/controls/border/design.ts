/*
 * Describes the ornamental border to the designer: its starting settings, a lazily loaded preview
 * and the rows of its panel on big screens. The rows fall into three groups, for the frame, the
 * layout of the content and the picture behind it, and some show only when another setting calls
 * for them.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { is, on } from '@/components/designer/panel/conditions'
import { choosePicture } from '@/components/designer/panel/pictures'
import { buttons, number, onOff, select, type PanelRow } from '@/components/designer/panel/rows'
import { lazily } from '../lazily'

/**
 * Alignment has an effect only in a flex box, so both alignment rows wait for this switch.
 */
const isBox = on('boxlayout')

/**
 * The styles are generated: positions 0 to 12 become the numbers 1 to 13, after an empty value for
 * none. That range must agree with the limit in frameOf, which gives undefined for anything above
 * 13. The title row tests for 11 as number and as text, since the setting may be held as either.
 */
const rows: readonly PanelRow[] = [
  {
    label: '风格',
    path: 'bordertype',
    editor: select([
      ['', '无'],
      ...Array.from({ length: 13 }, (_, at) => [at + 1, `风格${at + 1}`] as const),
    ]),
  },
  { label: '最小高度', path: 'minheight' },
  { label: '标题', path: 'title', when: is('bordertype', 11, '11') },
  { label: '盒子布局', path: 'boxlayout', editor: onOff() },
  {
    label: '横向内容对齐方式',
    path: 'contentalign',
    editor: buttons(
      ['center', '居中'],
      ['flex-start', '居左'],
      ['flex-end', '居右'],
      ['space-between', '两侧伸展'],
      ['space-around', '两侧平分'],
    ),
    when: isBox,
  },
  {
    label: '纵向内容对齐方式',
    path: 'alignitems',
    editor: buttons(['center', '居中'], ['flex-start', '居上'], ['flex-end', '居下']),
    when: isBox,
  },
  { label: '内边距', path: 'borderpadding' },
  { label: '反转', path: 'reverse', editor: onOff() },
  { label: '背景图', path: 'bgimg', beside: choosePicture },
  { label: '背景图上边距', path: 'bgtop', placeholder: '默认 50%' },
  { label: '背景图左边距', path: 'bgleft', placeholder: '默认 50%' },
  { label: '背景图宽度', path: 'bgwidth', placeholder: '默认 100%' },
  { label: '背景图高度', path: 'bgheight', placeholder: '默认 100%' },
  {
    label: '背景图偏置(translate)',
    path: 'bgtranslate',
    placeholder: '默认 -50%,-50%',
    note: '百分比或者具体长宽 如 -10%,-10% 或者 -10px,-20px',
  },
  { label: '背景图旋转度数', path: 'bgrotate', editor: number(), placeholder: '默认值 0' },
  {
    label: '背景图透明度',
    path: 'opacity',
    editor: number({ min: 0, max: 1, step: 0.1 }),
    placeholder: '默认值 1',
  },
  { label: '自动旋转', path: 'autoroate', editor: onOff() },
  {
    label: '旋转周期',
    path: 'duration',
    editor: number(),
    placeholder: '默认值 20',
    when: on('autoroate'),
  },
]

/**
 * The picture's size and place have defaults, but with bgimg empty backgroundOf returns nothing
 * and they stay without effect.
 */
export const border = defineDesign({
  type: 'border',
  defaults: {
    title: '边框',
    bordertype: 1,
    text: '边框',
    reverse: false,
    fontcolor: '#fff',
    borderpadding: '15px',
    width: '100%',
    minheight: '100px',
    bgtop: '50%',
    bgleft: '50%',
    bgwidth: '100%',
    bgheight: '100%',
    bgtranslate: '-50%,-50%',
    bgimg: '',
    cols: [],
  },
  preview: { component: lazily(() => import('./BorderPreview.vue')) },
  rows: { screen: rows },
})
