import { defineControl, type ControlComponent } from '../control'

const nothing = (() => null) as unknown as ControlComponent

/** Inputs that big screens don't have: stored designs that hold one show its label. */
export const screenCaptions = ['upload', 'richtext', 'step'].map((type) =>
  defineControl({ type, framed: 'group', component: nothing }),
)
