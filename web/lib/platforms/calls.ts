/** What pages ask each platform to allow them. */
export const wechatCalls =
  `checkJsApi previewFile onMenuShareTimeline onMenuShareAppMessage onMenuShareQQ onMenuShareWeibo
  selectEnterpriseContact hideMenuItems showMenuItems hideAllNonBaseMenuItem showAllNonBaseMenuItem translateVoice
  startRecord stopRecord onRecordEnd playVoice pauseVoice stopVoice uploadVoice downloadVoice chooseImage previewImage
  uploadImage downloadImage getNetworkType openLocation getLocation hideOptionMenu showOptionMenu closeWindow
  scanQRCode chooseWXPay openProductSpecificView addCard chooseCard openCard`.split(/\s+/)

/**
 * Splitting at runs of white space lets the list break over indented lines. A blank just inside
 * either backtick would add an empty name.
 */
export const dingtalkCalls =
  `runtime.info biz.user.get biz.contact.choose biz.telephone.call device.geolocation.get
  biz.util.uploadImageFromCamera biz.util.uploadImage biz.ding.post`.split(/\s+/)

/**
 * These names are plain, without the dotted paths of the DingTalk list. A new one needs only white
 * space around it; a comma would become part of the name.
 */
export const feishuCalls =
  `getSystemInfo scanCode chooseImage previewImage getImageInfo compressImage chooseVideo chooseMedia getLocation
  openLocation chooseLocation vibrateShort vibrateLong makePhoneCall showToast hideToast showModal share`.split(
    /\s+/,
  )
