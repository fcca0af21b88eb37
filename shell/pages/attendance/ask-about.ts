/*
 * Asks the user to confirm a late or early check-in, in words chosen by its fault.
 */
import { askUser } from '@shell/kit/ask-user'
import type { Fault } from './shifts'

const questions: Record<Fault, string> = { 迟到: '确定要迟到打卡吗', 早退: '确定要早退打卡吗' }

export const askAbout = (fault: Fault): Promise<boolean> =>
  askUser(questions[fault], { title: '打卡提示', no: '关闭' })
