import { lateView } from '@/components/host/late-view'
import type { ControlComponent } from '../control'

/** A control that few forms have; see `lateView`. */
export const lazily: (load: () => Promise<{ default: ControlComponent }>) => ControlComponent = lateView
