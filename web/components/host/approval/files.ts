import { baseUrl } from '@/lib/server'
import type { ApprovalState } from '../approval'
import type { FormFeature } from '../host'
import { previewAddress } from '../previews'

type Members = 'openFlowFile' | 'approveimgUrl' | 'getSignImgUrl' | 'getVeryColor'

const stateColours: Record<string, string> = { 通过: '#0bbd87', 驳回: 'red' }

/** What approvers left with their decisions. */
export const flowFiles: FormFeature<Pick<ApprovalState, Members>> = (host) => ({
  openFlowFile: (file) => host.showPreview(file),
  approveimgUrl: previewAddress,
  getSignImgUrl: (path) => `${baseUrl()}sysplat/${path.replace("'", '')}`,
  getVeryColor: ({ cstate }) => stateColours[cstate] ?? '#ccc',
})
