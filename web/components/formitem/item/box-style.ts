import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '../../../../common/design'
import { isBlank, optionsOf, textOf } from './item'

/** The style of an item's outer box as far as its design says anything. Later rules win. */
export function boxStyle(config: ControlDescriptor, isPhone: boolean): CSSProperties {
  const { type, autoflex, autoheight, display, valign, position } = config
  const options = optionsOf(config)
  const width = textOf(config.width) || textOf(options.width)
  const height = textOf(config.height)
  const style: CSSProperties = {
    margin: textOf((isPhone && config.margin1) || config.margin),
    verticalAlign: textOf(valign),
    display: textOf(display),
    height: height === '0' ? '' : height,
  }
  if (autoflex || autoheight) style.flexDirection = 'inherit'
  if (autoflex) Object.assign(style, { display: 'flex', flex: '1', width: width ? '' : '100%' })
  else if (type === 'divider' && options.direction === 'vertical') style.display = 'inline-block'

  if (type === 'layout' || type === 'view') style.margin = ''
  if (type === 'card') Object.assign(style, declarations(textOf(config.cardstyle)))
  if (type === 'login' || (type === 'tabpanel' && autoheight && !isPhone)) {
    Object.assign(style, { height: '100%', width: '100%' })
  }
  if (isPhone && (config.flowshow || (type === 'table' && config.mobiletype === 'template')))
    style.height = 'auto'
  if (type === 'router') style.height = height || '100%'
  if (position) {
    style.position = textOf(position) as CSSProperties['position']
    for (const side of ['left', 'right', 'top'] as const) {
      if (!isBlank(config[side])) style[side] = textOf(config[side])
    }
  }
  if (type === 'iframe') style.overflow = 'hidden'
  if (type === 'table') style.height = autoflex || height === '100%' ? '100%' : 'auto'
  if (type === 'affix') {
    const side = textOf(config.offsettype) || 'top'
    const offset = `${textOf(config.offsettop)}px`
    Object.assign(style, { position: 'sticky', [side]: offset, background: 'var(--page)', zIndex: 10 })
  }
  // Its height is the editor's, which has its label beside it.
  if (config.mobilepos || type === 'coder') style.height = ''
  if (isPhone && config.autowidth) style.width = '100%'
  if (type === 'tree') style.height = '100%'
  if (type === 'view' && (isPhone ? config.mobiledistype !== '' : config.mobiledistypepc))
    style.height = 'auto'
  return Object.fromEntries(Object.entries(style).filter(([, value]) => !isBlank(value)))
}

/** Pairs as in "color:red;margin:0"; what is no pair is left out. */
function declarations(text: string): Record<string, string> {
  const pairs = text.split(';').map((part) => part.split(':'))
  return Object.fromEntries(
    pairs.filter((pair) => pair.length === 2).map(([name = '', value = '']) => [name.trim(), value.trim()]),
  )
}
