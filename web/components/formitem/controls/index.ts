/** All types of controls that forms know. */
import { affix } from './affix'
import { amap } from './amap'
import { btngroup } from './btngroup'
import { button } from './button'
import { card } from './card'
import { cascader } from './cascader'
import { checkbox, checkboxgroup, radiogroup, switchControl } from './choice'
import { coder } from './coder'
import { collapse } from './collapse'
import { color } from './color'
import { comment } from './comment'
import { container } from './container'
import { date, datetime } from './date'
import { divider } from './divider'
import { doccompare } from './doccompare'
import { dropdownbtn } from './dropdownbtn'
import { esign } from './esign'
import { flowaprrove } from './flowaprrove'
import { flowurgent } from './flowurgent'
import { icon } from './icon'
import { iframe } from './iframe'
import { image } from './image'
import { label } from './label'
import { layout } from './layout'
import { link } from './link'
import { login } from './login'
import { number } from './number'
import { office } from './office'
import { pdfview } from './pdfview'
import { progress } from './progress'
import { qrcode } from './qrcode'
import { quickfilter } from './quickfilter'
import { rate } from './rate'
import { mystore, support, tagdata, viewcount } from './recordmarks'
import { refer } from './refer'
import { repeat } from './repeat'
import { richtext } from './richtext'
import { router } from './router'
import { searchbutton } from './searchbutton'
import { select } from './select'
import { slider } from './slider'
import { step } from './step'
import { table } from './table'
import { tabpanel } from './tabpanel'
import { tag } from './tag'
import { text, textarea } from './text'
import { time } from './time'
import { transfer } from './transfer'
import { tree } from './tree'
import { upload } from './upload'
import { usercomp } from './usercomp'
import { usertmp } from './usertmp'
import { view } from './view'
import { wpsdoc } from './wpsdoc'
import { zolvaheadertab } from './zolvaheadertab'

/**
 * The list is in alphabetical order of the imported names, which makes a missing or doubled entry
 * easy to spot. An import alone isn't enough: a new control has to be added here too. Some folders
 * give several entries, such as choice with checkbox, checkboxgroup, radiogroup and switchControl,
 * or recordmarks with mystore, support, tagdata and viewcount. The name switchControl avoids the
 * reserved word switch. For pictures, only the form version from the image folder stands here,
 * without those for parts, portal pages and screens.
 */
export const controls = [
  affix,
  amap,
  btngroup,
  button,
  card,
  cascader,
  checkbox,
  checkboxgroup,
  coder,
  collapse,
  color,
  comment,
  container,
  date,
  datetime,
  divider,
  doccompare,
  dropdownbtn,
  esign,
  flowaprrove,
  flowurgent,
  icon,
  iframe,
  image,
  label,
  layout,
  link,
  login,
  mystore,
  number,
  office,
  pdfview,
  progress,
  qrcode,
  quickfilter,
  radiogroup,
  rate,
  refer,
  repeat,
  richtext,
  router,
  searchbutton,
  select,
  slider,
  step,
  support,
  switchControl,
  table,
  tabpanel,
  tag,
  tagdata,
  text,
  textarea,
  time,
  transfer,
  tree,
  upload,
  usercomp,
  usertmp,
  view,
  viewcount,
  wpsdoc,
  zolvaheadertab,
]
