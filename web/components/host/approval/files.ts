/*
 * Supplies the approval display with previews, picture and signature addresses, and a colour for
 * each decision.
 */
import { baseUrl } from '@/lib/server'
import type { ApprovalPart } from '../approval'
import type { FormHost } from '../host'
import { previewAddress } from '../previews'

const stateColours: Record<string, string> = { 通过: '#0bbd87', 驳回: 'red' }

/** What approvers left with their decisions. */
export const flowFiles = (host: FormHost) =>
  ({
    openFlowFile: (file) => host.showPreview(file),
    approveimgUrl: previewAddress,
    getSignImgUrl: (path) => `${baseUrl()}sysplat/${path.replace("'", '')}`,
    // A state without an entry, such as 审批中, gets the grey #ccc.
    getVeryColor: ({ cstate }) => stateColours[cstate] ?? '#ccc',
  }) satisfies ApprovalPart
