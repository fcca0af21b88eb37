/*
 * Declares the two form controls, an upload and a signature pad, that go with an approval
 * decision.
 */
import type { ControlDescriptor } from '@common/design'

/**
 * The approval card finds unfinished uploads by this class before it sends anything.
 */
export const attachmentClass = 'zolva_approve_upload'

/** What an approver attaches to the decision. */
export const attachments: ControlDescriptor = {
  type: 'upload',
  name: 'upload_1685416686859',
  title: '附件',
  options: {
    classcode: attachmentClass,
    classname: '流程附件',
    multiple: true,
    listtype: 'default',
    width: 90,
    height: 90,
  },
}

export const signaturePad: ControlDescriptor = {
  type: 'esign',
  name: 'esign_zolvaapprove',
  title: '签名',
  btnsize: 'small',
  signwidth: '800px',
  signheight: '400px',
}
