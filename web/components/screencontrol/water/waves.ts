import type { CSSProperties } from 'vue'
import type { ControlDescriptor } from '@common/design'

const numberOr = (stored: unknown, standard: number) => {
  const number = Number.parseFloat(String(stored))
  return number >= 0 ? number : standard
}

/** One wave as wide as its picture, with the water below it. */
const wave =
  "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 10' preserveAspectRatio='none'>" +
  "<path d='M0 5C18 5 32 0 50 0S82 5 100 5V10H0Z'/></svg>"

/** Water up to a level in percent. It is one wave wider than the pond, so that it can flow by one. */
export function waveStyle(config: ControlDescriptor, stored: number): CSSProperties {
  const level = Math.min(Math.max(stored, 0), 100)
  const count = Math.max(Math.round(numberOr(config.wavenum, 3)), 1)
  // An empty pond holds no wave, and a full one has no room for any.
  const height = `min(${numberOr(config.waveheight, 40)}px, ${Math.min(level, 100 - level) * 2}cqh)`
  return {
    '--way': `${-100 / (count + 1)}%`,
    width: `${(100 * (count + 1)) / count}%`,
    height: `calc(${level}cqh + ${height} / 2)`,
    opacity: Math.min(numberOr(config.waveopacity, 0.4), 1),
    mask:
      `url("data:image/svg+xml,${encodeURIComponent(wave)}") 0 0 / ${100 / (count + 1)}% ${height} repeat-x, ` +
      `linear-gradient(#000 0 0) 0 100% / 100% calc(100% - ${height} + 1px) no-repeat`,
  }
}
