import { addressPart } from '../../../../common/address-part'
import { server } from '../../../lib/server'
import type { ApprovalState } from '../approval'
import type { HostFeature } from '../host'

type Members = 'openFlowFile' | 'approveimgUrl' | 'getSignImgUrl' | 'getVeryColor'

const stateColours: Record<string, string> = { 通过: '#0bbd87', 驳回: 'red' }

/** What approvers left with their decisions. */
export const flowFiles: HostFeature<Pick<ApprovalState, Members>> = (host) => ({
  openFlowFile: (file) => host.showPreview(file),

  approveimgUrl({ name, fileid }) {
    const { baseUrl, edition } = server()
    return edition === 'framework'
      ? `${baseUrl}sysplat/dataget/files/${addressPart(name)}`
      : `${baseUrl}file/GetAttFile?fileid=${addressPart(fileid)}`
  },

  getSignImgUrl: (path) => `${server().baseUrl}sysplat/${path.replace("'", '')}`,

  getVeryColor: ({ cstate }) => stateColours[cstate] ?? '#ccc',
})
