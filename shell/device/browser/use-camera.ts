import { onBeforeUnmount, onMounted, ref, shallowRef, type Ref } from 'vue'
import './camera.css'
import { getLang } from './language'

/** Shows the camera in a video element until the view closes, and the phone's back key closes the view. */
export function useCamera(video: Readonly<Ref<HTMLVideoElement | null>>, close: () => void) {
  /** There once the picture moves. */
  const track = shallowRef<MediaStreamTrack>()
  /** Why there is no picture. */
  const fault = ref('')
  let stream: MediaStream | undefined
  let isOver = false
  const stop = () => stream?.getTracks().forEach((each) => each.stop())

  async function start(): Promise<void> {
    if (!isSecureContext) throw new Error(getLang('浏览器只在 https 地址下开放相机'))
    const wanted = { facingMode: 'environment', width: { ideal: 1920 } }
    stream = await navigator.mediaDevices.getUserMedia({ video: wanted }).catch((error: DOMException) => {
      const isForbidden = error.name === 'NotAllowedError'
      throw new Error(isForbidden ? getLang('请在浏览器的网站设置中允许使用相机') : getLang('没有可用的相机'))
    })
    if (isOver || !video.value) return stop()
    video.value.srcObject = stream
    await video.value.play()
    track.value = stream.getVideoTracks()[0]
  }

  onMounted(() => {
    addEventListener('popstate', close)
    start().catch((error: Error) => (fault.value = error.message))
  })
  onBeforeUnmount(() => {
    isOver = true
    removeEventListener('popstate', close)
    stop()
  })
  return { track, fault }
}
