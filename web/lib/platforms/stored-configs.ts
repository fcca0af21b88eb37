/*
 * Keeps signatures in the store as one list, read back as JSON and searched by agent id. A missing
 * or empty entry counts as an empty list.
 */
import { store } from '../store'
import type { Signature } from '@common/wire/platform'

function storedConfigs(): Signature[] {
  return JSON.parse(store.get('ddconfig') || '[]')
}

export function getDdConfig(agentId: string): Signature | undefined {
  return storedConfigs().find((config) => config.agentId === agentId)
}

/** Keeps the first configuration of each agent. */
export function addDdConfig(config: Signature): void {
  if (!getDdConfig(config.agentId)) store.set('ddconfig', [...storedConfigs(), config])
}
