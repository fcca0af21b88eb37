import type { RGOptions } from 'relation-graph-vue3'
import { isOn, type ControlDescriptor } from '@common/design'
import { inPixels } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

export type GraphOptions = RGOptions

/** A setting that is there counts for the component, even an undefined one, and its lines would have no colour. */
const given = <Options extends object>(options: Options): Options =>
  Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined)) as Options

/** What the design says of a graph's look, in the words of the component that draws it. */
export function graphOptions(config: ControlDescriptor): GraphOptions {
  /** What is no number is left to the component. */
  const number = (setting: string) => inPixels(config[setting])
  const text = (setting: string) => textOf(config[setting]) || undefined
  return given<RGOptions>({
    debug: false,
    downloadImageFileName: config.name,
    defaultFocusRootNode: false,
    reLayoutWhenExpandedOrCollapsed: isOn(config.autorefresh),
    allowShowMiniToolBar: !isOn(config.hidtoolbar),
    allowSwitchJunctionPoint: true,
    isMoveByParentNode: true,
    defaultNodeWidth: number('nodewidth'),
    defaultNodeHeight: number('nodeheight'),
    defaultNodeShape: number('nodeshape') as RGOptions['defaultNodeShape'],
    defaultNodeFontColor: text('fontcolor'),
    defaultNodeBorderWidth: 0,
    defaultNodeColor: text('nodecolor'),
    defaultLineColor: text('linecolor'),
    defaultLineFontColor: 'var(--text-soft)',
    defaultLineWidth: number('linewidth'),
    defaultLineShape: number('lineshape') as RGOptions['defaultLineShape'],
    defaultJunctionPoint: text('funpoint') as RGOptions['defaultJunctionPoint'],
    defaultExpandHolderPosition: text('holderpos') as RGOptions['defaultExpandHolderPosition'],
    defaultLineMarker: {
      markerWidth: 12,
      markerHeight: 12,
      refX: 6,
      refY: 6,
      data: 'M2,2 L10,6 L2,10 L6,6 L2,2',
    },
    layouts: [
      {
        label: '树',
        layoutName: text('layoutname') ?? 'tree',
        from: text('from'),
        min_per_width: number('minwidth'),
        max_per_width: number('maxwidth'),
        min_per_height: number('minheight'),
        max_per_height: number('maxheight'),
        // Closer together than usual, so that a graph of some twenty nodes can be read without zooming.
        force_node_repulsion: 0.5,
        force_line_elastic: 2,
      },
    ],
  })
}
