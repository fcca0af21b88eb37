import { cellDateText, dateOfDayNumber, type CellContent } from './cell-content'
import { halfWidth } from './half-width'
import { readTime } from './read-date'

/** Texts that a field keeps in one form, however they are typed. */
export interface TextForm {
  /** As records hold it, be it typed or from a sheet; nothing for what is none. */
  read(entered: CellContent): string | undefined
  /** What the user is told of that. */
  fault: string
}

const colourNames = new Set(
  `aliceblue antiquewhite aqua aquamarine azure beige bisque black blanchedalmond blue blueviolet brown burlywood
  cadetblue chartreuse chocolate coral cornflowerblue cornsilk crimson cyan darkblue darkcyan darkgoldenrod darkgray
  darkgreen darkgrey darkkhaki darkmagenta darkolivegreen darkorange darkorchid darkred darksalmon darkseagreen
  darkslateblue darkslategray darkslategrey darkturquoise darkviolet deeppink deepskyblue dimgray dimgrey dodgerblue
  firebrick floralwhite forestgreen fuchsia gainsboro ghostwhite gold goldenrod gray green greenyellow grey honeydew
  hotpink indianred indigo ivory khaki lavender lavenderblush lawngreen lemonchiffon lightblue lightcoral lightcyan
  lightgoldenrodyellow lightgray lightgreen lightgrey lightpink lightsalmon lightseagreen lightskyblue lightslategray
  lightslategrey lightsteelblue lightyellow lime limegreen linen magenta maroon mediumaquamarine mediumblue
  mediumorchid mediumpurple mediumseagreen mediumslateblue mediumspringgreen mediumturquoise mediumvioletred
  midnightblue mintcream mistyrose moccasin navajowhite navy oldlace olive olivedrab orange orangered orchid
  palegoldenrod palegreen paleturquoise palevioletred papayawhip peachpuff peru pink plum powderblue purple
  rebeccapurple red rosybrown royalblue saddlebrown salmon sandybrown seagreen seashell sienna silver skyblue slateblue
  slategray slategrey snow springgreen steelblue tan teal thistle tomato transparent turquoise violet wheat white
  whitesmoke yellow yellowgreen`.split(/\s+/),
)
const hexColour = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i
/** "rgb(255, 136, 0)", "hsl(32deg 100% 50% / 0.5)". */
const mixedColour =
  /^(?:rgba?|hsla?|hwb|(?:ok)?(?:lab|lch))\(\s*[+-]?[\d.]+(?:%|deg)?(?:(?:\s*[,/]\s*|\s+)[+-]?[\d.]+%?){2,3}\s*\)$/i

/** As style sheets know it, also where somebody left out its "#". */
function readColour(entered: CellContent): string | undefined {
  const text = halfWidth(String(entered))
    .trim()
    .replace(/^(?=[\da-f]{6}$)/i, '#')
  const isColour = hexColour.test(text) || mixedColour.test(text) || colourNames.has(text.toLowerCase())
  return isColour ? text : undefined
}

export const colourText: TextForm = { read: readColour, fault: '不是有效的颜色，请重新输入' }

/** Sheets keep a time of day as a part of the day. What names its day, too, comes from a field that holds both. */
function readClock(entered: CellContent): string | undefined {
  const isPart = typeof entered === 'number' && entered > 0 && entered < 1
  const moment = isPart ? dateOfDayNumber(entered) : entered
  const text = moment instanceof Date ? cellDateText(moment) : String(moment)
  return readTime(text.replace(/^\d+[-/.年]\d+[-/.月]\d+(?:日|[ T])\s*(?=\d)/, ''))
}

export const timeText: TextForm = { read: readClock, fault: '不是有效的时间，请重新输入' }
