/*
 * Gives a form's host all it needs for the approval of its record. Six parts are made for the same
 * host and merged into one set of members; they share their state through that host, so what one
 * part reads or changes is seen by the others. The interface describes the merged whole, while
 * each part gives only some of it. What is added here turns steps and files into colours, icons
 * and addresses for the page.
 */
import type { ApprovalStep, ApprovalTaskInfo, FlowNote, FlowVersion } from '@common/wire/approval'
import { baseUrl } from '@/lib/server'
import { batchApproval } from './approval/batch'
import { handingOver } from './approval/handing-over'
import { approvalRecords } from './approval/records'
import { submitting } from './approval/submitting'
import { approvalTask } from './approval/task'
import { urging } from './approval/urging'
import type { StoredFile } from './drafts'
import type { FormFeature, Provided } from './host'
import { previewAddress } from './previews'

/** A step with its attachments. */
export interface ApprovalRecord extends ApprovalStep {
  /**
   * Read from the text in cfiles; an empty list when that text cannot be parsed.
   */
  filelist?: StoredFile[]
}

export type UrgencyLevel = 'l' | 'm' | 'h'

/** The record's way through its approval flow. */
export interface ApprovalState {
  /**
   * The steps and the notices together; verydata and noticedata each pick their share from it.
   */
  approvedata: ApprovalRecord[]
  flowlogdata: FlowNote[]
  /** Why some of the approval's records did not come. */
  approvalFault: string
  flowlogvisible: boolean
  historyflow: FlowVersion[]
  /**
   * The version whose steps historyflowdata shows; empty when the record has no version.
   */
  hisversion: string
  historyflowdata: ApprovalRecord[]
  approvevoucherid: string
  approveediting: boolean
  /**
   * True while a submission is under way, which keeps a second press from sending another. It ends
   * after a failure too.
   */
  commiting: boolean
  urgingshow: boolean
  urginfo: { memo: string; urgtype: UrgencyLevel; data?: ApprovalRecord }
  handovershow: boolean
  handoverinfo: { memo: string; data?: ApprovalRecord }
  /**
   * Belongs to the task's detailid and is emptied when another one comes.
   */
  signdata_approve: string
  spvisible: boolean
  /**
   * "0" rejects and "1" agrees. It goes back to "1" whenever the window closes.
   */
  batchapprovetype: string
  batchapprovememo: string
  /** What the decision is about. */
  readonly batchtitles: readonly string[]
  flowvisible: boolean
  flowviewflag: string

  readonly verydata: ApprovalRecord[]
  readonly noticedata: ApprovalRecord[]
  readonly approvimgcol: boolean
  readonly haveApproveData: boolean
  /** The page places the approval card itself. */
  readonly sysapproveshow: boolean
  /**
   * Needs both a task that lets the user decide and a record still in approval, so it can end
   * without a new task.
   */
  readonly isapproving: boolean
  readonly approveedit: boolean

  /**
   * True submits the record, false takes it back; only submitting checks the required fields.
   */
  commitVoucher(submit: boolean, onDone?: () => void): Promise<void>
  commitVoucher1(
    vo: string,
    formid: string,
    key: string,
    submit: boolean,
    urgent: string,
    onDone?: () => void,
  ): Promise<void>
  verifyVoucher(audit: boolean): Promise<void>
  getApproveData(): Promise<void>
  getHistoryFlow(): Promise<void>
  getHisFlowData(version: string): Promise<void>
  setApproveInfo(info?: ApprovalTaskInfo | null): void
  setApproveFieldVisible(): void
  setapproveHeadEditable(editable: boolean): void
  showFlow(): void
  sendUrging(record: ApprovalRecord): void
  saveUrging(): Promise<void>
  sendHandOver(record: ApprovalRecord): void
  saveHandOver(people: readonly Pick<ApprovalRecord, 'copercode' | 'copername'>[]): Promise<void>
  statechange(): void
  doSp1(): Promise<void>
  spClose(): void
  openFlowFile(file: StoredFile): void
  approveimgUrl(file: StoredFile): string
  getSignImgUrl(path: string): string
  getVeryColor(record: ApprovalRecord): string
  /** The style classes of the icon of a step's state, for templates. */
  getApproveIcon(state: string): string
}

/** What the features of an approval each give of it. */
export type ApprovalPart = Partial<Provided<ApprovalState>>

const stateColours: Record<string, string> = { 通过: '#0bbd87', 驳回: 'red' }

const stateIcons: Record<string, string> = {
  通过: 'el-icon-success approvegreen',
  驳回: 'el-icon-remove approvered',
  退回: 'el-icon-warning approvered1',
}

/**
 * Of two parts with a member of the same name the later one would win, so their names must differ.
 */
export const approval: FormFeature<ApprovalState> = (host) => ({
  ...approvalRecords(host),
  ...approvalTask(host),
  ...submitting(host),
  ...urging(host),
  ...handingOver(host),
  ...batchApproval(host),
  // Looked up when a file is opened, so the feature that gives showPreview may join the host after
  // this one.
  openFlowFile: (file) => host.showPreview(file),
  approveimgUrl: previewAddress,
  getSignImgUrl: (path) => `${baseUrl()}sysplat/${path.replace("'", '')}`,
  // A state without a colour of its own, such as 退回 or an empty one, is grey.
  getVeryColor: ({ cstate }) => stateColours[cstate] ?? '#ccc',
  getApproveIcon: (state) => stateIcons[state] ?? 'el-icon-time',
})
