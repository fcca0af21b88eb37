import type { Component } from 'vue'
import { CircleCheck, CircleMinus, Clock, Warning } from '@/kit/icons'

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
export function stateLook(state: string): StateLook {
  return looks[state] ?? { tone: 'calm', icon: Clock }
}
