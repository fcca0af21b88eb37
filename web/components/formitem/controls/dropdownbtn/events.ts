/*
 * Declares the async click scripts of the button and its menu.
 */
import type { EventScript } from '@/lib/scripts/events'

/**
 * One message serves both, with the control's name filled in.
 */
const fault = '挂载按钮[{name}]点击事件出错:'

export const dropdownButtonEvents: readonly EventScript[] = [
  { key: 'clickevent', click: true, method: 'btn_click', async: true, fault },
  // Of an entry of the menu.
  { key: 'clickevent1', click: true, method: 'btn_click1', params: ['item'], async: true, fault },
]
