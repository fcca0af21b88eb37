/*
 * Turns the settings of a sign-in form into styles and picture paths, with a default where a
 * setting is blank. Both functions work from the descriptor alone and keep no state.
 */
import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'

/** A sign-in form as designers describe it. */
export interface LoginDescriptor extends ControlDescriptor {
  logintype?: 'inner' | 'outer' | 'all' | ''
  /** Runs after the sign-in, with `logininfo`. */
  clickevent?: string
  slogonvisible?: boolean
  lefttitle?: string
  lefttitle1?: string
  slogonpadding?: string
  loginmargin?: string
  flexalign?: 'flex-start' | 'flex-end' | 'center' | ''
  bgimg?: string
  bgcolor?: string
  autoflex?: boolean
  logoimg?: string
  logowidth?: string
  logoheight?: string
}

/** Deployments keep the pictures of their sign-in forms here. */
const picture = (name: string) => 'img/loginbg/' + encodeURI(name)

/**
 * A picture rules out the colour: with `bgimg` 'a b.png' the image is img/loginbg/a%20b.png, and
 * `bgcolor` is left out even when set.
 */
export function areaStyle({ bgimg, bgcolor, autoflex, flexalign }: LoginDescriptor): CSSProperties {
  return {
    ...(bgimg ? { backgroundImage: `url("${picture(bgimg)}")` } : { backgroundColor: bgcolor || '' }),
    ...(autoflex && { flex: '1' }),
    justifyContent: flexalign || 'center',
  }
}

/**
 * Width and height fall back separately, so a logo with only a width of its own still gets 40px of
 * height.
 */
export function logoOf({ logoimg, logowidth, logoheight }: LoginDescriptor) {
  return {
    src: logoimg ? picture(logoimg) : 'img/logo1.png',
    style: { width: withUnit(logowidth) || '160px', height: withUnit(logoheight) || '40px' },
  }
}
