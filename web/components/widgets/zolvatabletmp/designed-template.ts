import { TemplateView } from '@/kit/templates'
import LateCron from './LateCron.vue'

/** A template that a designer wrote. Beside the controls of the kit it may name what pages are built from. */
export const DesignedTemplate = Object.assign({}, TemplateView, { components: { Cron: LateCron } })
