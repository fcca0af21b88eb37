/*
 * Gives labels the button's click script, on the condition that options.blink makes them links.
 */
import type { ControlDescriptor } from '@common/design'
import type { EventScript } from '@/lib/scripts/events'
import { clickScript } from '../button/events'

const isLink = ({ options }: ControlDescriptor) => Boolean(options?.blink)

export const labelEvents: readonly EventScript[] = [{ ...clickScript, when: isLink }]
