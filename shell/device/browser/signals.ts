/*
 * Beeps through Web Audio, with an 880 Hz tone that fades over 0.4 seconds, and vibrates where the
 * browser can.
 */
import type { Signals } from '../types'

export const signals: Signals = {
  async playSound() {
    const context = new AudioContext()
    const tone = context.createOscillator()
    const volume = context.createGain()
    volume.gain.setValueAtTime(0.2, context.currentTime)
    // An exponential ramp can't reach 0, so it ends just above, when the tone stops.
    volume.gain.exponentialRampToValueAtTime(0.001, context.currentTime + 0.4)
    tone.frequency.value = 880
    tone.connect(volume).connect(context.destination)
    tone.onended = () => void context.close()
    tone.start()
    tone.stop(context.currentTime + 0.4)
  },
  vibrate(milliseconds) {
    navigator.vibrate?.(milliseconds)
  },
}
