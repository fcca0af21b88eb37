/**
 * The icons of the client's own pages, in the line style of the menus' icons. The control kit's icons are one module,
 * which every page would load whole. Designs name theirs by class (`iconClass` in the kit's words).
 */
import { h, type FunctionalComponent } from 'vue'
import aLargeSmall from 'lucide-static/icons/a-large-small.svg?raw'
import archive from 'lucide-static/icons/archive.svg?raw'
import bell from 'lucide-static/icons/bell.svg?raw'
import building2 from 'lucide-static/icons/building-2.svg?raw'
import camera from 'lucide-static/icons/camera.svg?raw'
import chartColumn from 'lucide-static/icons/chart-column.svg?raw'
import chevronDown from 'lucide-static/icons/chevron-down.svg?raw'
import chevronLeft from 'lucide-static/icons/chevron-left.svg?raw'
import chevronRight from 'lucide-static/icons/chevron-right.svg?raw'
import chevronUp from 'lucide-static/icons/chevron-up.svg?raw'
import circleCheck from 'lucide-static/icons/circle-check.svg?raw'
import circleMinus from 'lucide-static/icons/circle-minus.svg?raw'
import circlePlus from 'lucide-static/icons/circle-plus.svg?raw'
import circleHelp from 'lucide-static/icons/circle-question-mark.svg?raw'
import clock from 'lucide-static/icons/clock.svg?raw'
import copy from 'lucide-static/icons/copy.svg?raw'
import download from 'lucide-static/icons/download.svg?raw'
import ellipsis from 'lucide-static/icons/ellipsis.svg?raw'
import eye from 'lucide-static/icons/eye.svg?raw'
import eyeOff from 'lucide-static/icons/eye-off.svg?raw'
import fileText from 'lucide-static/icons/file-text.svg?raw'
import folder from 'lucide-static/icons/folder.svg?raw'
import folderOpen from 'lucide-static/icons/folder-open.svg?raw'
import funnel from 'lucide-static/icons/funnel.svg?raw'
import history from 'lucide-static/icons/history.svg?raw'
import house from 'lucide-static/icons/house.svg?raw'
import keyRound from 'lucide-static/icons/key-round.svg?raw'
import layoutGrid from 'lucide-static/icons/layout-grid.svg?raw'
import listChecks from 'lucide-static/icons/list-checks.svg?raw'
import listIndentDecrease from 'lucide-static/icons/list-indent-decrease.svg?raw'
import listIndentIncrease from 'lucide-static/icons/list-indent-increase.svg?raw'
import listTree from 'lucide-static/icons/list-tree.svg?raw'
import lock from 'lucide-static/icons/lock.svg?raw'
import maximize from 'lucide-static/icons/maximize.svg?raw'
import menu from 'lucide-static/icons/menu.svg?raw'
import messageCircle from 'lucide-static/icons/message-circle.svg?raw'
import minus from 'lucide-static/icons/minus.svg?raw'
import monitor from 'lucide-static/icons/monitor.svg?raw'
import plus from 'lucide-static/icons/plus.svg?raw'
import refreshCw from 'lucide-static/icons/refresh-cw.svg?raw'
import search from 'lucide-static/icons/search.svg?raw'
import send from 'lucide-static/icons/send.svg?raw'
import settings from 'lucide-static/icons/settings.svg?raw'
import shirt from 'lucide-static/icons/shirt.svg?raw'
import smartphone from 'lucide-static/icons/smartphone.svg?raw'
import squarePen from 'lucide-static/icons/square-pen.svg?raw'
import stamp from 'lucide-static/icons/stamp.svg?raw'
import star from 'lucide-static/icons/star.svg?raw'
import triangleAlert from 'lucide-static/icons/triangle-alert.svg?raw'
import unfoldVertical from 'lucide-static/icons/unfold-vertical.svg?raw'
import user from 'lucide-static/icons/user.svg?raw'
import workflow from 'lucide-static/icons/workflow.svg?raw'
import x from 'lucide-static/icons/x.svg?raw'

/**
 * Stands in for the attributes of the file's own outer tag, which `drawn` cuts off. Lines take the
 * text colour of the place where the icon stands. There is no width or height among them, so the
 * size has to come from styles. The line width counts in units of the `viewBox`, and grows with
 * the drawing when a smaller `viewBox` is given.
 */
const look = {
  viewBox: '0 0 24 24',
  fill: 'none',
  stroke: 'currentColor',
  'stroke-width': 1.75,
  'stroke-linecap': 'round',
  'stroke-linejoin': 'round',
}

/**
 * Makes a component of an SVG file's text. The text is cut once, when the module loads, and each
 * rendering puts the same string into a new element. `more` is spread after `look` and so wins
 * over it, while `innerHTML` comes last and can't be replaced. The text becomes markup as it
 * stands, so pass nothing but pictures that are built in. The component declares no props: Vue
 * then hands on class, style and listeners to the element, but no other attributes, such as
 * `width`.
 */
export function drawn(picture: string, more: object = {}): FunctionalComponent {
  // Two cuts, which is why the pattern needs its `g`: everything up to the end of the opening tag,
  // with any comment before it, and the closing tag with the space behind it. What stays are the
  // shapes inside. The first part is greedy and reaches to the last opening `svg` tag, so a
  // picture with another one nested in it would lose what stands before that. A text without such
  // tags is merely trimmed.
  const innerHTML = picture.replace(/^[^]*<svg[^>]*>|<\/svg>\s*$/g, '').trim()
  // eslint-disable-next-line no-restricted-syntax -- a picture of the client's own
  return () => h('svg', { ...look, ...more, innerHTML })
}

/** For pictures that leave much room around them, and stand where there is little. */
const closer = { viewBox: '2 2 20 20' }

export const Archive = drawn(archive)
/**
 * `closer` shows the inner 20 of 24 units in the same space, so shapes and lines come out 1.2
 * times as large: at a width of 24 pixels, a line of 1.75 becomes 2.1. It has to be declared above
 * these calls, which run as the module loads.
 */
export const ArrowDown = drawn(chevronDown, closer)
export const ArrowLeft = drawn(chevronLeft, closer)
export const ArrowRight = drawn(chevronRight, closer)
export const ArrowUp = drawn(chevronUp, closer)
export const Bell = drawn(bell)
export const Camera = drawn(camera)
export const Chart = drawn(chartColumn)
export const ChatDotRound = drawn(messageCircle)
export const Checklist = drawn(listChecks)
export const CircleCheck = drawn(circleCheck, closer)
export const CircleMinus = drawn(circleMinus, closer)
export const CirclePlus = drawn(circlePlus, closer)
export const Clock = drawn(clock, closer)
export const Close = drawn(x, closer)
export const Copy = drawn(copy, closer)
/**
 * Browsers have a type of this name, as they have for `History` and `Lock`. A module that imports
 * one of these icons under its own name no longer reaches that type by it.
 */
export const Document = drawn(fileText)
export const Download = drawn(download, closer)
export const Edit = drawn(squarePen)
export const Filter = drawn(funnel)
export const Flow = drawn(workflow)
/**
 * The counterpart of `UnfoldMenu`: the same list with the arrow turned round, so the two can take
 * each other's place on one button.
 */
export const FoldMenu = drawn(listIndentDecrease)
export const Folder = drawn(folder)
export const FolderOpened = drawn(folderOpen)
export const FontSize = drawn(aLargeSmall)
export const FullScreen = drawn(maximize, closer)
export const Functions = drawn(layoutGrid)
export const Groups = drawn(listTree)
export const Hide = drawn(eyeOff)
/**
 * The small `history` is the imported picture, which hides the browser's global of that name
 * throughout this module.
 */
export const History = drawn(history)
export const House = drawn(house)
export const Iphone = drawn(smartphone)
export const Key = drawn(keyRound)
export const Lock = drawn(lock)
export const MenuLines = drawn(menu)
export const Minus = drawn(minus, closer)
export const More = drawn(ellipsis)
export const Monitor = drawn(monitor)
export const OfficeBuilding = drawn(building2)
export const Plus = drawn(plus, closer)
export const Promotion = drawn(send)
export const Question = drawn(circleHelp)
export const Refresh = drawn(refreshCw)
export const Search = drawn(search)
export const Setting = drawn(settings)
export const Stamp = drawn(stamp)
export const Star = drawn(star)
export const Theme = drawn(shirt)
export const Unfold = drawn(unfoldVertical)
export const UnfoldMenu = drawn(listIndentIncrease)
export const User = drawn(user)
export const View = drawn(eye)
export const Warning = drawn(triangleAlert, closer)
/**
 * The same outline as `Star`, with `fill` overriding the `none` in `look`. Switching between the
 * two changes the inside and leaves the edge where it is.
 */
export const StarFilled = drawn(star, { fill: 'currentColor' })
