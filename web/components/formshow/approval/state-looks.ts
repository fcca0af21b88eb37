import type { Component } from 'vue'
import { CircleCheck, CircleMinus, Clock, Warning } from '@/kit/icons'
import type { ApprovalRecord } from '@/components/host/approval'
import { isOutdated } from '@/components/host/approval/views'

export interface StateLook {
  tone: 'good' | 'bad' | 'odd' | 'calm'
  icon: Component
}

const looks: Record<string, StateLook> = {
  通过: { tone: 'good', icon: CircleCheck },
  驳回: { tone: 'bad', icon: CircleMinus },
  退回: { tone: 'odd', icon: Warning },
}

/** How a step's state looks; whatever else servers write is a step that waits. */
export function stateLook(step: ApprovalRecord): StateLook {
  const look = looks[step.cstate] ?? { tone: 'calm', icon: Clock }
  return isOutdated(step) ? { ...look, tone: 'calm' } : look
}
