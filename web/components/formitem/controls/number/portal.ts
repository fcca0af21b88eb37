/*
 * Gives portal pages the usual number rule with both limits passed through pageBound, worked out
 * again at each read of the rule.
 */
import { pageBound } from '@/components/host/portal/input-defaults'
import { withMembers } from '../../variant'
import { numberMembers } from './members'
import { number } from '.'

export const portalNumber = withMembers(number, (item) => {
  const usual = numberMembers(item)
  return {
    get rule() {
      const { min, max, ...rule } = usual.rule
      return { ...rule, min: pageBound(min), max: pageBound(max) }
    },
  }
})
