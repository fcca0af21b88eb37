/**
 * What the pieces of the drawing kit take. Settings are accepted as designers stored them: a number may be a text, and
 * for what is empty the kit has values of its own. Markup stands for nothing but itself unless a setting says so.
 */
type Stored = unknown

interface NamedValue {
  name: string
  value: number
}

/** What a ranking shows may be another text than the value that it sorts by. */
export interface RankedValue extends NamedValue {
  shown?: string
}

interface CanvasTextStyle {
  fontSize?: Stored
  fontWeight?: Stored
  fill?: Stored
}

export interface DigitalFlopSettings {
  number?: readonly number[]
  /** Each "{nt}" is replaced by the next number. */
  content?: Stored
  toFixed?: Stored
  /** "left", "center" or "right". */
  textAlign?: Stored
  rowGap?: Stored
  style?: CanvasTextStyle
}

export interface CapsuleSettings {
  data: readonly NamedValue[]
  unit?: Stored
  showValue?: boolean
}

interface Scrolling {
  /** Rows that are seen at once. */
  rowNum?: Stored
  /** Milliseconds between two steps. */
  waitTime?: Stored
  /** "single" or "page". */
  carousel?: Stored
}

export interface ScrollBoardSettings extends Scrolling {
  /** Markup. */
  header?: readonly string[]
  data: readonly (readonly string[])[]
  headerBGC?: Stored
  oddRowBGC?: Stored
  evenRowBGC?: Stored
  headerHeight?: Stored
  columnWidth?: readonly number[] | undefined
  align?: readonly string[]
}

/** Where a cell was clicked. */
export interface ClickedCell {
  rowIndex: number
  columnIndex: number
}

export interface ScrollRankingSettings extends Scrolling {
  data: readonly RankedValue[]
  unit?: Stored
}

export interface ActiveRingSettings {
  data: readonly NamedValue[]
  radius?: Stored
  activeRadius?: Stored
  lineWidth?: Stored
  /** Milliseconds for each entry. */
  activeTimeGap?: Stored
  digitalFlopStyle?: CanvasTextStyle
  showOriginValue?: boolean
}

export interface WaterPondSettings {
  /** Levels in percent. */
  data?: readonly number[]
  /** "rect", "roundRect" or "round". */
  shape?: Stored
  waveNum?: Stored
  waveHeight?: Stored
  waveOpacity?: Stored
  formatter?: Stored
}

export interface PercentPondSettings {
  value: number
  borderWidth?: Stored
  borderGap?: Stored
  borderRadius?: Stored
  lineDash?: readonly number[]
  textColor?: Stored
  localGradient?: boolean
  formatter?: Stored
}

/** A chart of the kit; gauges are what we use it for. Their angles are radians. */
export interface GaugeOption {
  series: readonly GaugeSettings[]
}

interface GaugeSettings {
  type: string
  data: readonly object[]
  min?: Stored
  max?: Stored
  radius?: Stored
  startAngle?: number
  endAngle?: number
  arcLineWidth?: Stored
  dataItemStyle?: object
  axisTick?: object
  axisLabel?: object
  pointer?: object
  details?: object
  backgroundArc?: object
}
