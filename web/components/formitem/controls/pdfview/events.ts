import type { EventScript } from '@/lib/scripts/events'

/** Runs before a PDF file is shown, and may put another one in its place. */
export const pdfEvents: readonly EventScript[] = [
  { key: 'showevent', method: 'showevent', params: ['config'], async: true },
]
