import type { ControlDesign, DesignerName } from '@/components/designer/core/control-design'
import { affix } from './controls/affix/design'
import { amap } from './controls/amap/design'
import { capsule, scrollranking, scrolltable } from './controls/boards/design'
import { border } from './controls/border/design'
import { btngroup } from './controls/btngroup/design'
import { button } from './controls/button/design'
import { calendar } from './controls/calendar/design'
import { card } from './controls/card/design'
import { cardblock } from './controls/cardblock/design'
import { cardmenu } from './controls/cardmenu/design'
import { carousel } from './controls/carousel/design'
import { cascader } from './controls/cascader/design'
import {
  barChart,
  funnelChart,
  gaugeChart,
  pieChart,
  radarChart,
  scatterChart,
  sunburstChart,
  treeChart,
} from './controls/chart/design'
import { checkbox, checkboxgroup, radio, radiogroup, switchControl } from './controls/choice/design'
import { clock, timer } from './controls/clock/design'
import { coder } from './controls/coder/design'
import { collapse } from './controls/collapse/design'
import { color } from './controls/color/design'
import { comment } from './controls/comment/design'
import { container } from './controls/container/design'
import { dataCards } from './controls/datacards/design'
import { datatext } from './controls/datatext/design'
import { date, datetime } from './controls/date/design'
import { decoration } from './controls/decoration/design'
import { digital } from './controls/digital/design'
import { divider } from './controls/divider/design'
import { doccompare } from './controls/doccompare/design'
import { dropdownbtn } from './controls/dropdownbtn/design'
import { esign } from './controls/esign/design'
import { flowaprrove } from './controls/flowaprrove/design'
import { flowurgent } from './controls/flowurgent/design'
import { gantt } from './controls/gantt/design'
import { circle, percent, percentguage, ring, water } from './controls/gauges/design'
import { icon } from './controls/icon/design'
import { iframe } from './controls/iframe/design'
import { image } from './controls/image/design'
import { imgmenu } from './controls/imgmenu/design'
import { label } from './controls/label/design'
import { layout } from './controls/layout/design'
import { license } from './controls/license/design'
import { link } from './controls/link/design'
import { login } from './controls/login/design'
import { map } from './controls/map/design'
import { marquee } from './controls/marquee/design'
import { menu } from './controls/menu/design'
import { number } from './controls/number/design'
import { office } from './controls/office/design'
import { orgrelation } from './controls/orgrelation/design'
import { pdfview } from './controls/pdfview/design'
import { portalpart } from './controls/portalpart/design'
import { progress } from './controls/progress/design'
import { qrcode } from './controls/qrcode/design'
import { quickfilter } from './controls/quickfilter/design'
import { rate } from './controls/rate/design'
import { mystore, support, tagdata, viewcount } from './controls/recordmarks/design'
import { refer } from './controls/refer/design'
import { richtext } from './controls/richtext/design'
import { router } from './controls/router/design'
import { searchbutton } from './controls/searchbutton/design'
import { select } from './controls/select/design'
import { slider } from './controls/slider/design'
import { statistic } from './controls/statistic/design'
import { step } from './controls/step/design'
import { table } from './controls/table/design'
import { tableview } from './controls/tableview/design'
import { tabpanel } from './controls/tabpanel/design'
import { tag } from './controls/tag/design'
import { text, textarea } from './controls/text/design'
import { time } from './controls/time/design'
import { timeline } from './controls/timeline/design'
import { transfer } from './controls/transfer/design'
import { tree } from './controls/tree/design'
import { upload } from './controls/upload/design'
import { usercomp } from './controls/usercomp/design'
import { usertmp } from './controls/usertmp/design'
import { video } from './controls/video/design'
import { view } from './controls/view/design'
import { wpsdoc } from './controls/wpsdoc/design'
import { zolvaboxmenu, zolvaboxmenu1 } from './controls/zolvaboxmenu/design'
import { zolvaheadertab } from './controls/zolvaheadertab/design'

/** What designers know of the types of controls: a line for each folder, and the type in the list. */
export const allDesigns: readonly ControlDesign[] = [
  affix,
  amap,
  capsule,
  scrollranking,
  scrolltable,
  border,
  btngroup,
  button,
  calendar,
  card,
  cardblock,
  cardmenu,
  carousel,
  cascader,
  pieChart,
  radarChart,
  scatterChart,
  gaugeChart,
  funnelChart,
  sunburstChart,
  treeChart,
  barChart,
  radio,
  radiogroup,
  checkbox,
  checkboxgroup,
  switchControl,
  clock,
  timer,
  coder,
  collapse,
  color,
  comment,
  container,
  ...dataCards,
  datatext,
  date,
  datetime,
  decoration,
  digital,
  divider,
  doccompare,
  dropdownbtn,
  esign,
  flowaprrove,
  flowurgent,
  gantt,
  percentguage,
  circle,
  ring,
  percent,
  water,
  icon,
  iframe,
  image,
  imgmenu,
  label,
  layout,
  license,
  link,
  login,
  map,
  marquee,
  menu,
  number,
  office,
  orgrelation,
  pdfview,
  portalpart,
  progress,
  qrcode,
  quickfilter,
  rate,
  tagdata,
  support,
  viewcount,
  mystore,
  refer,
  richtext,
  router,
  searchbutton,
  select,
  slider,
  statistic,
  step,
  table,
  tableview,
  tabpanel,
  tag,
  text,
  textarea,
  time,
  timeline,
  transfer,
  tree,
  upload,
  usercomp,
  usertmp,
  video,
  view,
  wpsdoc,
  zolvaboxmenu,
  zolvaboxmenu1,
  zolvaheadertab,
]

const byType = new Map(allDesigns.map((design) => [design.type, design]))

/** What one designer knows of a type. Without a design it shows as a field with its title. */
export function findDesign(type = '', designer: DesignerName = 'form'): ControlDesign | undefined {
  const design = byType.get(type)
  return design && { ...design, ...design.variants?.[designer] }
}
