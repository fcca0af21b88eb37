/**
 * What user scripts may call, under the names that they know. An operation added here blocks a public function of the
 * same name.
 */
export { serialize } from '@common/bridge'
export { codeOptions, codeOptions1 } from '@/kit/codebox/options'

export { loadAjaxData1 } from '../actions/data-sets'
export { doSp, editFlow } from '../actions/flow'
export { menuAuth, menuFav } from '../actions/menu'
export { exportUserDefExcel } from '../actions/spreadsheet'
export * from '../actions/table'

export { getPath, getUrlCode } from '../page/address'
export {
  callAppParent,
  callAppReferSet,
  closeAppWin,
  getFileSize,
  openAppWin,
  postAppMessage,
  showFile,
} from '../bridge'
export { decode, encode, encodeObj, getToken } from '../encoding'
export {
  bMobile,
  isIOS,
  mobileRowCss,
  mobiletype,
  screenHeight,
  screenSize,
  screenWidth,
  uploadtype,
} from '../environment'

export { exeCommandCopyText, selectRange } from '../format/clipboard'
export { colorNameToHex, hexToRgb } from '../format/colours'
export {
  dateAdd,
  dateDiff,
  getDate,
  getDateTime,
  getDateTime1,
  getTime,
  getTime1,
  get_Date,
  get_DateTime,
  isDate,
  stringToTime,
} from '../format/dates'
export { md5 as $md5 } from '../format/digest'
export { getFileType } from '../format/files'
export { setKeys, uuid } from '../format/keys'
export { unique } from '../format/lists'
export { getDateDes, getTimeDes } from '../format/near-dates'
export { doSum, formatMoney, formatNumber, upDigit } from '../format/numbers'
export { commonRules } from '../format/rules'
export {
  copyObject,
  getStr,
  isnull,
  isnull1,
  replaceAll,
  s2ab,
  stringFormat,
  urlEncode,
} from '../format/text'

export { loading, preViewImg } from '../messages'
export { calculateDistance, driveMap, getAddress, getLocation, getScan } from '../places'
export {
  addDdConfig,
  ddconfig,
  ddready,
  getDdConfig,
  getWxInfo,
  jsconfig,
  mobile,
  sendWxMsg,
} from '../platforms'

export { jsonp as $jsonp } from '../places/jsonp'
export { printElement as $print } from '../page/print'
export { formBody } from '../request/http'
export {
  getRemotData,
  getRemotDataAsync,
  getRemotDataByBody,
  getSysRemotData,
  getSysRemotDataAsync,
  getSysUrl,
  refreshCache,
} from '../request/script-forms'
export { transport as $http } from '../request/transport'
export { baseUrl, getServerType, isProduc, ServerType } from '../server'
export { cancelLogin, checkLogin, checkOnLine, login } from '../session'
export { store as $store } from '../store'
export { getLang, getLangData } from '../translation'
export { watermark } from '../page/watermark'
export { confirm, error, info, msg, notify, suc } from './messages'
