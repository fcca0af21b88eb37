import type { ControlDescriptor } from '@common/design'
import { copyObject } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'

/** A palette's entry as it comes into a design: from here on its texts belong to the design, as the designer reads them. */
export const freshControl = (entry: ControlDescriptor): ControlDescriptor => inLanguage(copyObject(entry))
