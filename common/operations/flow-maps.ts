import type { Stamped, Tried } from '../wire/stamp'
import { post } from './way'

export const flowMapOperations = {
  sysrun_computeflowmap: post<{ flowcode: string; vo: string; formid: string; key: string }>(),
  sysrun_getflowmap: post<{ flowcode: string; bshow?: string }>(),
  sysrun_getformbymodel: post<{ vo: string }>(),
  sysrun_getruleflow: post<{ flowcode: string }>(),
  sysrun_getvofields1: post<{ voucherno: string }>(),
  sysrun_saveflowmap: post<Stamped & Tried & { data: string; flowcode: string }>(),
  sysrun_saveruleflow: post<Stamped & Tried & { data: string; flowcode: string }>(),
  sysrun_testflowmap: post<{ flowcode: string }>(),
}
