/** The kit's button as classes for a native one, for pages with many of them. */
import 'element-plus/theme-chalk/el-button.css'
import { kitButtonLook, kitSize, sizeClass } from '../design-values'

interface ButtonLook {
  /** In the words of designs. */
  type?: unknown
  size?: unknown
  plain?: unknown
  round?: unknown
  circle?: unknown
  /** A text in the colour of its type. */
  isLink?: boolean
}

export function buttonClass({ type, size, plain, round, circle, isLink }: ButtonLook): (string | false)[] {
  const look = kitButtonLook(type)
  return [
    'el-button',
    look.type && `el-button--${look.type}`,
    kitSize(size) !== 'default' && `el-button--${kitSize(size)}`,
    sizeClass(size),
    Boolean(look.text || isLink) && 'is-link',
    Boolean(plain) && 'is-plain',
    Boolean(round) && 'is-round',
    Boolean(circle) && 'is-circle',
  ]
}
