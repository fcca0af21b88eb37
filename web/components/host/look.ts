import { computed, type StyleValue } from 'vue'
import { childLists, isOn, walkControls, type ControlDescriptor } from '@common/design'
import { themeColour, withUnit } from '@/kit/design-values'
import { bMobile } from '@/lib/environment'
import type { HostFeature } from './host'

export interface Look {
  readonly ismobile: boolean
  /** Of the form element. */
  readonly formStyle: StyleValue
  /** Of the scrolling area in it. */
  readonly formstyle1: StyleValue
  readonly formClass: string
  readonly labelPosition: string
  /** The size word for controls without a size of their own; nothing where the design names none. */
  readonly controlSize: unknown
  readonly dialogCloseName: string
  /** A phone's bar of buttons is to be shown. */
  readonly fixedshow: boolean
  /** The bar's controls, empty while it is not shown. */
  readonly fixedControls: ControlDescriptor[]
  showFixedView(show: boolean): void
}

export const look: HostFeature<Look> = (host) => {
  const { globalinfo } = window
  // A designer in a narrow window still draws the desktop's form.
  const ismobile = computed(() => !host.design && bMobile())

  const setting = (name: string, otherwise = '') => String(host.controls.form[name] ?? '') || otherwise

  const formStyle = computed(() => {
    const { formstyle, formstyle_mobile: phoneStyle } = globalinfo
    if (!ismobile.value)
      return {
        backgroundColor: setting('bgcolor', themeColour(formstyle.bgcolor)),
        padding: withUnit(setting('margin', formstyle.margin)),
      }
    return {
      backgroundColor: setting('bgcolor', themeColour((phoneStyle ?? formstyle).bgcolor)),
      ...(phoneStyle && { padding: withUnit(setting('margin1', phoneStyle.margin)) }),
      height: '100%',
      ...(host.fixedshow && { display: 'flex', flexDirection: 'column' as const }),
    }
  })

  const formstyle1 = computed(() => {
    const { formstyle, formstyle_mobile: phoneStyle } = globalinfo
    const inner =
      ismobile.value && phoneStyle
        ? { padding: withUnit(setting('padding1', phoneStyle.padding)) }
        : {
            background: setting('forebgcolor', themeColour(formstyle.forecolor)),
            padding: withUnit(setting('padding', formstyle.padding)),
          }
    return {
      ...inner,
      ...(ismobile.value && { borderRadius: '10px' }),
      ...(host.fixedshow ? { flex: 1, minHeight: 0 } : { height: '100%' }),
    }
  })

  const bar = computed(() =>
    ismobile.value
      ? [...walkControls(host.controls.list)].filter(({ type, mobilepos }) => type === 'view' && mobilepos)
      : [],
  )
  const fixedshow = computed(() => {
    const [first] = bar.value
    if (!first) return false
    const controls = first.cols ?? []
    // It hides with its buttons; one that holds other controls alone has nothing to hide with.
    const hasButtons = [...walkControls(controls)].some(({ type }) => type === 'button')
    return isOn(first.notautohidden) || hasUsableButton(controls) || (controls.length > 0 && !hasButtons)
  })

  return {
    ismobile,
    formStyle,
    formstyle1,
    formClass: computed(() => {
      const { cssname = 'form_pc', mobilestyle } = host.controls.form
      return ismobile.value && mobilestyle !== 'same' ? 'form_mobile' : String(cssname ?? '')
    }),
    labelPosition: computed(() =>
      ismobile.value ? setting('labelPosition1', 'left') : setting('labelPosition'),
    ),
    controlSize: computed(() => host.controls.form[ismobile.value ? 'uiSize1' : 'uiSize']),
    dialogCloseName: computed(() => {
      const { closeposition, closeposition_mobile } = globalinfo.dialog ?? {}
      return (ismobile.value ? closeposition_mobile : closeposition) === 'left' ? 'zolva_dialog_left' : ''
    }),
    fixedshow,
    fixedControls: computed(() => (fixedshow.value ? bar.value : [])),
    // The bar follows its buttons by itself; scripts still ask for it.
    showFixedView: () => undefined,
  }
}

const isHidden = ({ visible }: ControlDescriptor) => visible === 0 || visible === '0' || visible === false

function hasUsableButton(controls: readonly ControlDescriptor[]): boolean {
  const [only, second] = controls
  if (only && !second && (isHidden(only) || isOn(only.mobilehidden))) return false
  return controls.some((control) => {
    const isUsable =
      control.type === 'button' &&
      !isOn(control.mobilehidden) &&
      (isHidden(control) || !isOn(control.disabled))
    return isUsable || childLists(control).some(hasUsableButton)
  })
}
